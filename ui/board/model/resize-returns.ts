import type { BoardEdits, ResizeReturn } from '../../../common/films/board-edits.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';

/** Which shots a section lost when it got shorter, and which come back when it grows again. */

type Returns = NonNullable<BoardEdits['resizeReturns']>;

const SAME_TIME = 0.001;

const withoutIds = (returns: ResizeReturn[], ids: ReadonlySet<string>): ResizeReturn[] =>
  returns.filter(({ id }) => !ids.has(id));

/** The first `headCount` of them were cut off at the section's start, the others at its end. */
export const placeResizeReturns = (
  returns: Returns = {},
  sectionId: string,
  lost: ResizeReturn[],
  headCount: number,
): Returns => {
  const ids = new Set(lost.map(({ id }) => id));
  const { head = [], tail = [] } = returns[sectionId] ?? {};
  return {
    ...returns,
    [sectionId]: {
      head: [...withoutIds(head, ids), ...lost.slice(0, headCount)],
      tail: [...lost.slice(headCount), ...withoutIds(tail, ids)],
    },
  };
};

export const dropResizeReturns = (
  returns: Returns,
  sectionId: string,
  ids: ReadonlySet<string>,
): Returns => {
  const { head = [], tail = [] } = returns[sectionId] ?? {};
  return {
    ...returns,
    [sectionId]: { head: withoutIds(head, ids), tail: withoutIds(tail, ids) },
  };
};

interface Growth {
  /** The section's cuts now. */
  slots: ContractSlot[];
  missing: number;
  /** Clips that are in Storage. */
  available: ReadonlySet<string>;
}

export type SidedReturn = ResizeReturn & { side: 'head' | 'tail' };

/** Those whose old place in the music belongs to the section again. */
export const resizeReturnsToRestore = (
  returns: Returns,
  sectionId: string,
  { slots, missing, available }: Growth,
): SidedReturn[] => {
  const from = slots[0]?.start ?? 0;
  const to = slots.at(-1)?.end ?? 0;
  const fits = ({ id, start, end }: ResizeReturn) =>
    available.has(id) && end > from + SAME_TIME && start < to - SAME_TIME;
  const { head = [], tail = [] } = returns[sectionId] ?? {};
  const first = missing > 0 ? head.filter(fits).slice(-missing) : [];
  const last = tail.filter(fits).slice(0, missing - first.length);
  return [
    ...first.map((back) => ({ ...back, side: 'head' as const })),
    ...last.map((back) => ({ ...back, side: 'tail' as const })),
  ];
};
