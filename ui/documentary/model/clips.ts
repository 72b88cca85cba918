import type { DocumentaryPlan, SpeechClip, TimeSpan } from '../../../common/films/documentary.ts';

type Played = Pick<SpeechClip, 'start' | 'end'> & { ranges?: TimeSpan[] };

/** What is played of a clip. */
export const clipRanges = ({ ranges, start, end }: Played): TimeSpan[] =>
  (ranges?.length ? ranges : [{ start: start ?? Number.NaN, end: end ?? Number.NaN }]).filter(
    (range) =>
      Number.isFinite(range.start) && Number.isFinite(range.end) && range.end > range.start,
  );

export const clipSpeechDuration = (clip: Played): number =>
  clipRanges(clip).reduce((total, { start, end }) => total + end - start, 0);

const CLOSE = 0.001;

/** Where playing goes on: null inside a range, "end" after the last one. */
export const nextRangeStart = (ranges: TimeSpan[], time: number): number | 'end' | null => {
  for (const { start, end } of ranges) {
    if (time < start - CLOSE) return start;
    if (time < end - CLOSE) return null;
  }
  return 'end';
};

/** Clips of an earlier version told only what is played of them. */
export const clipsWithBounds = (
  plan: DocumentaryPlan | null | undefined,
): (SpeechClip & { id: string })[] =>
  (plan?.clips ?? []).map((clip) => ({
    ...clip,
    id: clip.id ?? JSON.stringify([clip.path, clip.start, clip.end, clip.ranges]),
    start: clip.start ?? clip.ranges?.[0]?.start,
    end: clip.end ?? clip.ranges?.at(-1)?.end,
  }));

/** Which clip it is, whatever was changed on it. */
export const documentaryClipKey = (clip: SpeechClip): string =>
  clip.id ?? JSON.stringify([clip.path, clipRanges(clip)]);

/** Clips with equal signatures play the same speech. */
export const documentaryClipSignature = (clip: SpeechClip | null | undefined): string =>
  JSON.stringify([clip?.path, clip?.audioPath, clip?.text, clip ? clipRanges(clip) : []]);
