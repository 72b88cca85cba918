import { grant } from './granting.ts';
import type { Cut, Grant, Round } from './round.ts';
import type { Meaning } from './shots-meant.ts';
import { readWishes, type Wish } from './wishes.ts';

/** What takes a shot's place in the round. */
export type Change = { slot: number; file: string; start: number; rotation: number | null };

export type WishResult = {
  id: string;
  /** In the editor's own words. */
  request: string;
  status: 'applied' | 'not_applied';
  reason: string;
};

export type Revision = { changes: Change[]; results: WishResult[] };

const changesOf = ({ before, cuts }: Round): Change[] =>
  cuts.flatMap(({ file, start, rotation }, slot) => {
    const old = before[slot] as Cut;
    return file === old.file && start === old.start && rotation === old.rotation
      ? []
      : [{ slot, file, start, rotation: rotation ?? null }];
  });

/** A wish that could be met in part has two results: one tells of the rest. */
const statusesOf = ({ done, reason }: Grant): Pick<WishResult, 'status' | 'reason'>[] => [
  ...(done > 0 ? [{ status: 'applied' as const, reason: '' }] : []),
  ...(done === 0 || reason !== '' ? [{ status: 'not_applied' as const, reason }] : []),
];

/**
 * What is named stays, whatever else is wished. A section that is praised, and a shot of which something
 * is said that nobody understood, stay unless a wish names the very shot.
 */
const placesToKeep = (wishes: Wish[]): number[] => {
  const placesOf = (has: (wish: Wish) => boolean): number[] =>
    wishes.flatMap((wish) => ('places' in wish && has(wish) ? (wish.places ?? []) : []));
  const isNamed = (wish: Wish) => !('isNamed' in wish) || wish.isNamed;
  const changed = new Set(
    placesOf((wish) => wish.kind !== 'keep' && wish.kind !== 'refused' && isNamed(wish)),
  );
  return [
    ...placesOf((wish) => wish.kind === 'keep' && isNamed(wish)),
    ...placesOf(
      (wish) => wish.kind === 'refused' || (wish.kind === 'keep' && !isNamed(wish)),
    ).filter((place) => !changed.has(place)),
  ];
};

/** Finds which way up a shot is, in clockwise degrees. */
export type FindUpright = (cut: Cut) => Promise<number | undefined>;

/** Changes the round as the notes say, and tells for each wish whether that was possible. */
export const revise = async (
  notes: string,
  meaning: Meaning,
  findUpright: FindUpright,
): Promise<Revision> => {
  const { round } = meaning;
  const wishes = readWishes(notes, meaning);
  if (wishes.length === 0)
    wishes.push({
      request: 'Attached pictures',
      kind: 'refused',
      reason: 'Write what is to change in the shots that they show.',
    });
  for (const wish of wishes) {
    if (wish.kind !== 'turn' || wish.degrees !== undefined) continue;
    for (const place of wish.places) {
      const degrees = await findUpright(round.before[place] as Cut);
      if (degrees !== undefined) round.upright.set(place, degrees);
    }
  }
  // No other wish may touch what stays, or bring back what goes.
  for (const place of placesToKeep(wishes)) round.kept.add(place);
  for (const wish of wishes)
    if (wish.kind === 'without') for (const file of wish.files) round.unwanted.add(file);
  for (const wish of wishes)
    if (wish.kind === 'another')
      for (const place of wish.places)
        if (!round.kept.has(place)) round.sentAway.push(round.before[place] as Cut);
  const granted = wishes.map((wish): [Wish, Grant] => [wish, grant(round, wish)]);
  const changes = changesOf(round);
  const results = granted.flatMap(([wish, outcome]) =>
    statusesOf(
      wish.kind === 'keep' && changes.length === 0
        ? { done: 0, reason: 'Nothing else was changed.' }
        : outcome,
    ).map((status) => ({ request: wish.request, ...status })),
  );
  return {
    changes,
    results: results.map((result, place) => ({ id: `wish-${place + 1}`, ...result })),
  };
};
