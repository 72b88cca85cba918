import type { SourceRate, StartTimecode } from '../../../common/films/export-media.ts';

const TIMECODE = /^(\d+):(\d\d):(\d\d)([:;.])(\d+)$/;

/** Numbers that a drop-frame timecode leaves out, but in every tenth minute. */
const skippedEachMinute = ({ timebase }: Pick<SourceRate, 'timebase'>): number =>
  Math.round(timebase / 15);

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
  // At other rates the numbers keep up with the clock by themselves.
  const isDropFrame = separator !== ':' && counted.timebase % 30 === 0;
  const minute = Number(hours) * 60 + Number(minutes);
  const skipped = isDropFrame ? skippedEachMinute(counted) * (minute - Math.floor(minute / 10)) : 0;
  const frame = (minute * 60 + Number(seconds)) * counted.timebase + Number(frames) - skipped;
  return { frame: Math.round((frame * file.timebase) / counted.timebase), isDropFrame };
};

/** The same as a camera shows it, on its file's own clock. */
export const timecodeText = (
  { frame, isDropFrame }: StartTimecode,
  rate: Pick<SourceRate, 'timebase'>,
): string => {
  const { timebase } = rate;
  const skipped = isDropFrame ? skippedEachMinute(rate) : 0;
  const shortMinute = timebase * 60 - skipped;
  const tenMinutes = shortMinute * 10 + skipped;
  // The first of ten minutes is a whole one.
  const minutes = Math.max(0, Math.floor(((frame % tenMinutes) - skipped) / shortMinute));
  const number = frame + skipped * (Math.floor(frame / tenMinutes) * 9 + minutes);
  const seconds = Math.floor(number / timebase);
  const [hh, mm, ss, ff] = [
    Math.floor(seconds / 3600),
    Math.floor(seconds / 60) % 60,
    seconds % 60,
    number % timebase,
  ].map((part) => String(part).padStart(2, '0'));
  return `${hh}:${mm}:${ss}${isDropFrame ? ';' : ':'}${ff}`;
};
