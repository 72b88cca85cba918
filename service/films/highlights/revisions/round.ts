import { chooseMoment, isShort, type Moment, type Source } from '../../../footage/moments.ts';
import { rate } from '../../../footage/watching.ts';
import { rounded } from '../../../work/numbers.ts';

/** One shot of a round, in the film's order. */
export type Cut = {
  /** As the job calls the source. */
  file: string;
  /** Seconds into the source. */
  start: number;
  /** Seconds on the screen. */
  dur: number;
  speed: number;
  sectionId: string;
  /** Carries sound of its own: only a wish for this very shot exchanges it. */
  liveAudio: boolean;
  /** Clockwise degrees; null as it was filmed. Of a shot in a round nobody tells the service. */
  rotation?: number | null;
};

export type SectionName = { id: string; label: string };

/** A round while it is revised: `cuts` change, all else stays. */
export type Round = {
  before: Cut[];
  cuts: Cut[];
  /** As long as they are: whether a shot is slowed down is the round's to say. */
  sources: Source[];
  /** Files with frames enough for half speed. */
  fast: Set<string>;
  sections: SectionName[];
  /** Every source of the job, whether or not it could be watched. */
  files: string[];
  /** Not to be seen any more. */
  unwanted: Set<string>;
  /** Shots that were to go, now or in an earlier revision of the film. */
  sentAway: Cut[];
  /** Shots that stay as they are. */
  kept: Set<number>;
  /** Clockwise degrees that make people stand, for shots that were looked at for it. */
  upright: Map<number, number>;
};

/** How many of the shots it is about a wish could change, and why not the others. */
export type Grant = { done: number; reason: string };

export const cutAt = (round: Round, place: number): Cut => round.cuts[place] as Cut;

export const footageOf = ({ dur, speed }: Cut): number => dur * speed;

export const sourceOf = ({ sources }: Round, { file }: Cut): Source | undefined =>
  sources.find((source) => source.file === file);

/** A shot may show another part of the day than its place belongs to, since an earlier revision. */
export const sectionOf = (round: Round, cut: Cut): string =>
  sourceOf(round, cut)?.section || cut.sectionId;

const momentOf = (round: Round, cut: Cut): Moment[] => {
  const source = sourceOf(round, cut);
  if (!source) return [];
  const end = cut.start + footageOf(cut);
  return [{ ...rate(source.watched, cut.start, end), source, start: cut.start, end }];
};

/** The best moment for a place that neither the old nor the new round shows. */
const findOther = (round: Round, cut: Cut, section: string): Moment | undefined => {
  const isSlow = cut.speed < 1 && round.fast.has(cut.file);
  // A short clip is one moment: any other part of it would bring the same shot back.
  const wasSentAway = (source: Source) =>
    isShort(source) && round.sentAway.some(({ file }) => file === source.file);
  const fitting = round.sources.filter(
    (source) =>
      source.section === section &&
      !round.unwanted.has(source.file) &&
      !wasSentAway(source) &&
      // At half speed a source of few frames stutters.
      (!isSlow || round.fast.has(source.file)),
  );
  const known = [...round.before, ...round.cuts, ...round.sentAway];
  const shown = known.flatMap((seen) => momentOf(round, seen));
  const choice = chooseMoment(fitting, footageOf(cut), shown);
  return choice?.uses === 0 ? choice.moment : undefined;
};

export const setCut = (round: Round, place: number, change: Partial<Cut>): void => {
  round.cuts[place] = { ...cutAt(round, place), ...change };
};

/** Shows something else at a place; false when nothing is left to show. */
export const exchange = (round: Round, place: number, section?: string): boolean => {
  const cut = cutAt(round, place);
  const other = findOther(round, cut, section ?? sectionOf(round, cut));
  if (!other) return false;
  const spare = other.end - other.start - footageOf(cut);
  const start = rounded(other.start + Math.max(0, spare) / 2);
  setCut(round, place, { file: other.source.file, start, rotation: null });
  return true;
};
