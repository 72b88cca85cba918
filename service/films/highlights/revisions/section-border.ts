/*
 * Changes how much of a round belongs to a section. `moveBorder` lets a section grow or shrink one
 * shot at a time where it meets another, while `leaveOutSection` goes through its shots and fills
 * them from other sections. Both work on `round.cuts` through `exchange`, pass over kept shots and
 * those with live sound, and report in a `Grant` how many they changed.
 */
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { cutAt, exchange, type Grant, type Round, sectionOf } from './round.ts';
import type { Wish } from './wishes.ts';

/** Places where one section borders on another, nearest to the border first. */
const borderOf = (
  round: Round,
  from: (section: string) => boolean,
  to: (section: string) => boolean,
) => {
  // Goes by the section of the clip a shot shows now, so the borders follow what was exchanged
  // before.
  const sections = round.cuts.map((cut) => sectionOf(round, cut));
  return sections.flatMap((section, place) => {
    const neighbour = [sections[place - 1], sections[place + 1]].find(
      (other) => other !== undefined && to(other),
    );
    return from(section) && neighbour !== undefined ? [{ place, neighbour }] : [];
  });
};

const USUAL_SHARE = 1 / 3;

/** A section grows and shrinks at its borders, so that the day keeps its order. */
export const moveBorder = (round: Round, wish: Extract<Wish, { kind: 'more' | 'less' }>): Grant => {
  const id = normalizeSectionId(wish.section);
  const countOf = (section: string) =>
    round.cuts.filter((cut) => sectionOf(round, cut) === section).length;
  if (countOf(id) === 0) return { done: 0, reason: `This round shows nothing of ${wish.label}.` };
  // Without a number, a third is meant but at least one: 6 shots give 2, 3 give 1, and a single
  // shot gives 1 although a third of it rounds to 0.
  const wanted = wish.shots ?? Math.max(1, Math.round(countOf(id) * USUAL_SHARE));
  const isIt = (section: string) => section === id;
  const isOther = (section: string) => section !== id;
  const grows = wish.kind === 'more';

  let done = 0;
  const tried = new Set<number>();
  // The border is looked up anew each time, because an exchange moves it. Every pass adds a place
  // to `tried`, so the loop ends even when nothing can be exchanged.
  while (done < wanted) {
    // To grow, a shot of another section beside this one is given this section's footage. To
    // shrink, a shot of this section takes footage from its neighbour's section. Places in the
    // largest section come first.
    const border = (grows ? borderOf(round, isOther, isIt) : borderOf(round, isIt, isOther))
      .filter(({ place }) => !tried.has(place) && !round.kept.has(place))
      .filter(({ place }) => !cutAt(round, place).liveAudio)
      // Every section keeps a shot.
      .filter(({ place }) => countOf(sectionOf(round, cutAt(round, place))) > 1)
      .sort(
        (a, b) =>
          countOf(sectionOf(round, cutAt(round, b.place))) -
          countOf(sectionOf(round, cutAt(round, a.place))),
      )[0];
    if (!border) break;
    tried.add(border.place);
    if (exchange(round, border.place, border.neighbour)) done += 1;
  }
  if (done === wanted) return { done, reason: '' };
  const reason = grows
    ? `There is no more unused footage of ${wish.label}, or no room beside it.`
    : `Nothing beside ${wish.label} can take its place.`;
  return { done, reason };
};

/** Shows other parts of the day in place of a section, the one beside it first. */
export const leaveOutSection = (
  round: Round,
  { section, label }: Extract<Wish, { kind: 'none' }>,
): Grant => {
  const id = normalizeSectionId(section);
  // Read once before anything changes, so distances are measured in the round as it was.
  const shown = round.cuts.map((cut) => sectionOf(round, cut));
  const places = [...shown.keys()].filter((place) => shown[place] === id);
  let done = 0;
  for (const place of places) {
    if (round.kept.has(place) || cutAt(round, place).liveAudio) continue;
    // The distance to the nearest shot of a section. With outdoor at places 0 to 2 and party at 3
    // to 5, place 4 is 2 away from outdoor.
    const away = (other: string) =>
      Math.min(...shown.flatMap((own, at) => (own === other ? Math.abs(at - place) : [])));
    const others = [...new Set(shown)]
      .filter((other) => other !== id)
      .sort((a, b) => away(a) - away(b));
    // Stops at the first section that still has something to show, so farther ones are tried only
    // when nearer ones have nothing.
    if (others.some((other) => exchange(round, place, other))) done += 1;
  }
  if (places.length === 0) return { done: 0, reason: `This round shows nothing of ${label}.` };
  // Shots passed over count as not met, so a single kept one is enough for a reason to be given.
  const isMet = done === places.length;
  return { done, reason: isMet ? '' : `Nothing else is left to show in place of ${label}.` };
};
