import { type Rating, rate, type Watched } from './watching.ts';

export type Source = {
  file: string;
  section: string;
  watched: Watched;
  /** Shot fast enough to be shown at half speed. */
  slows: boolean;
  /** Names the group of sources that show the same thing; empty when there is none. */
  alike: string;
};

export type Moment = Rating & { source: Source; start: number; end: number };

/** Shorter stretches show nothing; shorter cuts take the middle of such a moment. */
export const MOMENT_SECONDS = 2;
const LONG_SOURCE = 30;
export const VERY_LONG_SOURCE = 600;
/** How much better a moment must be to be worth seeing the same source, or its like, again. */
const REPETITION = 0.1;
/** And beside its like: another camera's view of the same is better than the same clip once more. */
const SAME_SOURCE = 0.5;

/** A short source is one moment, of which any part may be shown; a longer one holds many. */
export const isShort = ({ watched }: Source): boolean => watched.duration < LONG_SOURCE;

export const momentStep = ({ watched }: Source): number =>
  watched.duration < VERY_LONG_SOURCE ? 5 : 10;

/** How much of the source a shot of this length takes. */
export const footageFor = ({ slows }: Source, length: number): number =>
  Math.max(MOMENT_SECONDS, slows && length > MOMENT_SECONDS ? length / 2 : length);

export const areAlike = (a: Source, b: Source): boolean =>
  a === b || (a.alike !== '' && a.alike === b.alike);

export type Choice = {
  moment: Moment;
  /** How often some of it is seen already. */
  uses: number;
};

/** The best stretch of a source, before all one that was not seen yet. */
const bestStretch = (source: Source, length: number, taken: Moment[]): Choice | undefined => {
  const used = taken.filter((moment) => moment.source === source);
  const needed = footageFor(source, length);
  const step = isShort(source) ? 0.5 : momentStep(source);
  let best: Choice | undefined;
  for (let start = 0; start + needed <= source.watched.duration; start += step) {
    const end = start + needed;
    const uses = used.filter((moment) => moment.start < end && start < moment.end).length;
    if (best && uses > best.uses) continue;
    const rating = rate(source.watched, start, end);
    if (!best || uses < best.uses || rating.score > best.moment.score)
      best = { moment: { ...rating, source, start, end }, uses };
  }
  return best;
};

/** The moment for one more shot beside those that are taken: never one again while another is left. */
export const chooseMoment = (
  sources: Source[],
  length: number,
  taken: Moment[],
): Choice | undefined => {
  const worthOf = ({ moment: { score, faceless, source } }: Choice) => {
    const alike = taken.filter((other) => areAlike(other.source, source));
    const same = alike.filter((other) => other.source === source);
    const worth = alike.length > 0 ? faceless : score;
    return worth - REPETITION * alike.length - SAME_SOURCE * same.length;
  };
  let best: Choice | undefined;
  for (const source of sources) {
    const choice = bestStretch(source, length, taken);
    if (!choice || (best && choice.uses > best.uses)) continue;
    if (!best || choice.uses < best.uses || worthOf(choice) > worthOf(best)) best = choice;
  }
  return best;
};
