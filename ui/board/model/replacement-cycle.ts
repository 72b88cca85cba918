import type { ReplacementCycle } from '../../../common/films/board-edits.ts';

/** The order in which a shot is clicked through its alternatives; it stays while they come and go. */

export interface CycleStep<Candidate> {
  /** Null when there is no other than the shot itself. */
  candidate: Candidate | null;
  cycle: ReplacementCycle;
}

interface Choice<Candidate> {
  /** Of the clip that is shown. */
  currentId: string;
  reserves: Candidate[];
  /** They come after all reserves. */
  shelf?: Candidate[];
  previous?: ReplacementCycle;
  /** How many steps on; negative goes back. */
  direction?: number;
}

export const nextReplacementCandidate = <Candidate extends { id: string }>({
  currentId,
  reserves,
  shelf = [],
  previous,
  direction = 1,
}: Choice<Candidate>): CycleStep<Candidate> => {
  const candidates = new Map([...reserves, ...shelf].map((candidate) => [candidate.id, candidate]));
  candidates.delete(currentId);
  const isValid = (id: string) => id === currentId || candidates.has(id);
  const order = [...new Set(previous?.order ?? [])].filter(isValid);
  if (!order.includes(currentId)) order.unshift(currentId);
  const shelfIds = new Set([...(previous?.shelfIds ?? []), ...shelf.map(({ id }) => id)]);

  const known = new Set(order);
  const arrived = (list: Candidate[]) =>
    list.map(({ id }) => id).filter((id) => candidates.has(id) && !known.has(id));
  const firstShelf = order.findIndex((id) => shelfIds.has(id));
  order.splice(firstShelf < 0 ? order.length : firstShelf, 0, ...new Set(arrived(reserves)));
  for (const id of order) known.add(id);
  order.push(...new Set(arrived(shelf)));

  const step = Math.trunc(Number.isFinite(direction) ? direction : 1);
  const place = (order.indexOf(currentId) + step) % order.length;
  const next = order.at(place) ?? currentId;
  return {
    candidate: candidates.get(next) ?? null,
    cycle: { order, shelfIds: [...shelfIds].filter(isValid) },
  };
};
