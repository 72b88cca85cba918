import { rounded } from '../../../work/numbers.ts';
import { exchangeAll } from './exchanging.ts';
import { cutAt, footageOf, type Grant, type Round, sectionOf, setCut, sourceOf } from './round.ts';

/**
 * The music keeps its cuts. A shot becomes longer by going on through the one next to it, and shorter
 * again when something else is shown there.
 */

/** Whether a shot goes on where the one before it ends, so that both are seen as one. */
const goesOn = (round: Round, place: number): boolean => {
  const [before, cut] = [round.cuts[place - 1], round.cuts[place]];
  return (
    before !== undefined &&
    cut?.file === before.file &&
    Math.abs(before.start + footageOf(before) - cut.start) < 0.02
  );
};

/** Shows a shot at the place beside it, too; false where its clip is too short or that one must stay. */
const spread = (round: Round, place: number, beside: number): boolean => {
  const [cut, other] = [cutAt(round, place), round.cuts[beside]];
  const source = sourceOf(round, cut);
  if (!other || !source || round.kept.has(beside) || other.liveAudio) return false;
  if (other.speed !== cut.speed || sectionOf(round, other) !== sectionOf(round, cut)) return false;
  const room = source.watched.duration - footageOf(cut) - footageOf(other);
  if (room < 0) return false;
  const first = Math.min(place, beside);
  const wanted = beside < place ? cut.start - footageOf(other) : cut.start;
  const start = rounded(Math.max(0, Math.min(wanted, room - 0.001)));
  const { file, rotation } = cut;
  setCut(round, first, { file, rotation, start });
  setCut(round, first + 1, {
    ...{ file, rotation },
    start: rounded(start + footageOf(cutAt(round, first))),
  });
  return true;
};

/** Of a whole section or film every other shot takes in the next one. */
export const lengthen = (round: Round, places: number[], isNamed: boolean): Grant => {
  const used = new Set<number>(isNamed ? places : []);
  let done = 0;
  for (const place of places) {
    if (round.kept.has(place) || cutAt(round, place).liveAudio) continue;
    if (!isNamed && used.has(place)) continue;
    const beside = [place + 1, place - 1].find(
      (other) => !used.has(other) && spread(round, place, other),
    );
    if (beside === undefined) continue;
    used.add(place).add(beside);
    done += 1;
  }
  const isMet = isNamed ? done === places.length : done > 0;
  return {
    done,
    reason: isMet
      ? ''
      : 'Cuts follow the music: a longer shot also takes the place beside it. Here a clip was too short for that, or the shot beside it stays.',
  };
};

export const shorten = (round: Round, places: number[]): Grant => {
  const long = places
    .flatMap((place) => [place, place + 1])
    .filter((place) => goesOn(round, place));
  return long.length > 0
    ? exchangeAll(round, [...new Set(long)])
    : { done: 0, reason: 'Each shot lasts for one cut of the music already, and those stay.' };
};
