import type { SourceRate, StartTimecode } from '../../../common/films/export-media.ts';

const TIMECODE = /^(\d+):(\d\d):(\d\d)([:;.])(\d+)$/;

/**
 * The place of a timecode such as "10:20:30;15" on its file's own clock. Cameras of 50 or 60 frames
 * a second may count in half as many.
 */
export const parseTimecode = (
  text: string,
  counted: SourceRate,
  file: SourceRate = counted,
): StartTimecode | undefined => {
  const [, hours, minutes, seconds, separator, frames] = TIMECODE.exec(text.trim()) ?? [];
  if (!separator) return undefined;
  const isDropFrame = separator !== ':';
  const minute = Number(hours) * 60 + Number(minutes);
  const skippedEachMinute = isDropFrame ? Math.round(counted.timebase / 15) : 0;
  const skipped = skippedEachMinute * (minute - Math.floor(minute / 10));
  const frame = (minute * 60 + Number(seconds)) * counted.timebase + Number(frames) - skipped;
  return { frame: Math.round((frame * file.timebase) / counted.timebase), isDropFrame };
};
