const KEPT_LINE = 4096;

/**
 * Reads what FFmpeg writes with `-progress` and answers the seconds it has encoded, each time that
 * they have risen.
 */
export const readProgress = (
  onSeconds: (seconds: number) => void,
): ((chunk: Buffer | string) => void) => {
  let unfinished = '';
  let furthest = 0;
  return (chunk) => {
    const lines = (unfinished + chunk).split(/\r?\n/);
    unfinished = (lines.pop() ?? '').slice(-KEPT_LINE);
    for (const line of lines) {
      // Both names carry microseconds; older versions only write the second.
      const seconds = Number(/^out_time_[um]s=(\d+)$/.exec(line)?.[1]) / 1e6;
      if (!(seconds > furthest)) continue;
      furthest = seconds;
      onSeconds(seconds);
    }
  };
};
