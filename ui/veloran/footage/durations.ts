import { desktopBridge } from '../../bridge.ts';

/** Progress moves on after as many. */
const READ_AT_ONCE = 48;

/** Seconds by path; a file that cannot be read has none. */
export const readDurations = async (
  paths: string[],
  onRead: (count: number) => void = () => {},
  isWanted: () => boolean = () => true,
): Promise<Record<string, number>> => {
  const durations: Record<string, number> = {};
  for (let at = 0; at < paths.length && isWanted(); at += READ_AT_ONCE) {
    const part = paths.slice(at, at + READ_AT_ONCE);
    const read = await desktopBridge()
      ?.probeDurations(part)
      .catch(() => null);
    Object.assign(durations, read?.durationsByPath);
    if (isWanted()) onRead(at + part.length);
  }
  return durations;
};
