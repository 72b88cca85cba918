/*
 * Turns a choice of extra shots into shots with files and lengths in whole frames, and refuses a
 * choice that breaks the rules. The service's choice names candidates by index and is resolved
 * against their list; the user's arrangement already holds its shots and is checked against the
 * files themselves. Overlays keep an offset within their speech until the layout is known, and
 * only then get their time in the film. Anything invalid throws, so no part of a choice is dropped
 * silently.
 */
import { isAbsolute } from 'node:path';
import type {
  Breath,
  BrollCandidate,
  BrollSelection,
  CoverShot,
  DocumentaryPlan,
  SpeechOverlay,
} from '../../common/films/documentary.ts';
import { probe } from '../media/probe-recording.ts';
import { type DocumentaryLayout, SAME_TIME } from './documentary-layout.ts';

/** The shots between the speeches and over them. */
export interface Broll {
  breaths: Breath[];
  overlays: SpeechOverlay[];
}

/** Seconds that a length told by the service may be too long. */
const ROUNDED = 0.001;
/** What keeps whole frames whole. */
const TINY = 1e-9;

interface Opening {
  plan: DocumentaryPlan;
  fps: number;
}

/**
 * Fewer places than breaths means that two of them follow the same clip.
 */
const placesOf = (breaths: Breath[]): number => new Set(breaths.map((one) => one.afterClip)).size;

/** The service's choice among the candidates. */
export const resolveBroll = (
  selection: BrollSelection | undefined,
  candidates: BrollCandidate[],
  { plan: { clips, types = ['Interviews'] }, fps }: Opening,
): Broll => {
  if (!Array.isArray(selection?.breaths)) throw new Error('Documentary transitions are not ready');
  const { breaths: chosen, overlays = [] } = selection;
  // A plan without types counts as interviews only, so it takes no overlays.
  if (overlays.length > 0 && !types.some((type) => type !== 'Interviews'))
    throw new Error('Interview coverage requires verified rescue evidence');

  const breaths = chosen.map(({ afterClip, shots }): Breath => {
    // Only gaps between two clips count: with three clips, 0 and 1 are valid, while 2 would come
    // after the last.
    const isBetween = Number.isInteger(afterClip) && afterClip >= 0 && afterClip < clips.length - 1;
    if (!isBetween || !(shots.length >= 3 && shots.length <= 5))
      throw new Error('Invalid transition');
    const isRepeated = new Set(shots.map(({ candidate }) => candidate)).size < shots.length;
    const resolved = shots.map(({ candidate, duration }) => {
      const shot = candidates[candidate];
      if (isRepeated || !shot || !(duration > 0 && duration <= shot.dur + ROUNDED))
        throw new Error('Invalid transition shot');
      // Rounds the wish to whole frames, but never past the last whole frame of the candidate:
      // 1.99 seconds at 25 fps would round to 50 frames, yet only 49 fit, so the shot lasts 1.96
      // seconds.
      const frames = Math.min(Math.floor(shot.dur * fps + TINY), Math.round(duration * fps));
      return { ...shot, dur: frames / fps };
    });
    return { afterClip, shots: resolved };
  });
  if (placesOf(breaths) < breaths.length) throw new Error('Invalid transition');

  // An overlay may not show a candidate that a transition or an earlier overlay already shows.
  const used = new Set(chosen.flatMap(({ shots }) => shots.map(({ candidate }) => candidate)));
  return {
    breaths,
    overlays: overlays.map(({ clip: speechIndex, candidate, offset, duration }) => {
      const shot = candidates[candidate];
      if (!shot || used.has(candidate) || !(duration <= shot.dur + ROUNDED))
        throw new Error('Invalid speech coverage');
      used.add(candidate);
      // Rounded down, so that it never outlasts what was asked; a length below one frame becomes
      // 0, which placeOverlays refuses.
      return { ...shot, speechIndex, offset, dur: Math.floor(duration * fps + TINY) / fps };
    }),
  };
};

const assertPlayable = async (shots: CoverShot[], fps: number): Promise<void> => {
  const isShot = ({ file, start, dur, speed = 1 }: CoverShot) =>
    isAbsolute(file) &&
    start >= 0 &&
    dur > 0 &&
    Number.isFinite(start + dur) &&
    [0.5, 1].includes(speed);
  if (!shots.every(isShot)) throw new Error('Invalid documentary shot');
  // Each file is probed once, however many shots come from it.
  const files = [...new Set(shots.map(({ file }) => file))];
  const lengths = new Map(
    await Promise.all(files.map(async (file) => [file, (await probe(file)).duration] as const)),
  );
  // The length counts in the film, so a shot of 4 seconds at half speed uses 2 seconds of its
  // file. One frame past the end is tolerated.
  const isInside = ({ file, start, dur, speed = 1 }: CoverShot) =>
    start + dur * speed <= (lengths.get(file) ?? 0) + 1 / fps + TINY;
  if (!shots.every(isInside)) throw new Error('Outside shot range');
};

/** The user's own arrangement, which may also begin and end the film. */
export const checkBroll = async (
  { breaths, overlays }: Broll,
  { plan: { clips }, fps }: Opening,
): Promise<Broll> => {
  // Here -1 stands before the first clip and the last index after the final one, so the film may
  // open or close with shots.
  const isPlaced = ({ afterClip, shots }: Breath) =>
    Number.isInteger(afterClip) && afterClip >= -1 && afterClip < clips.length && shots.length > 0;
  if (!breaths.every(isPlaced) || placesOf(breaths) < breaths.length)
    throw new Error('Invalid documentary breath');
  await assertPlayable([...breaths.flatMap(({ shots }) => shots), ...overlays], fps);
  return { breaths, overlays };
};

/** Gives each overlay its time over its speech, of which it leaves the first frame free. */
export const placeOverlays = (
  overlays: SpeechOverlay[],
  { speech }: DocumentaryLayout,
  fps: number,
): SpeechOverlay[] => {
  // The end of the overlay before. Sorting by speech and offset makes this one value enough to
  // find an overlap.
  let free = 0;
  return overlays
    .toSorted(
      (a, b) => (a.speechIndex ?? 0) - (b.speechIndex ?? 0) || (a.offset ?? 0) - (b.offset ?? 0),
    )
    .map((overlay) => {
      const { speechIndex, offset = 0, dur } = overlay;
      const spoken = speech.filter(({ clipIndex }) => clipIndex === speechIndex);
      // A speech that is not in the layout gives NaN, which fails the comparisons below and so
      // throws.
      const start = spoken[0]?.at.tlStart ?? Number.NaN;
      const end = spoken.at(-1)?.at.tlEnd ?? Number.NaN;
      // Moves up to the next whole frame: an offset of 0.01 seconds at 25 fps becomes 0.04. An
      // offset of 0 stays on the speech's start and is refused.
      const at = start + Math.ceil(offset * fps - TINY) / fps;
      const isFree = at > start && at >= free - SAME_TIME && at + dur <= end + ROUNDED;
      if (!isFree || !(dur > 0)) throw new Error('Invalid speech coverage');
      free = at + dur;
      return { ...overlay, at };
    });
};
