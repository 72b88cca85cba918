import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../../common/films/review.ts';
import { storageClipId } from './clip.ts';

/** Storage remembers the place of each clip that leaves it, for when it comes back. */

export const EMPTY_BROLL_SESSION: Readonly<StorageSession> = {
  offered: [],
  batch: [],
  picked: [],
  sourcePaths: [],
};

/** The sections of the clips that are elsewhere, with those that a next batch has no more. */
export const brollReturnSections = (
  { batch, returnSections = {} }: StorageSession,
  next: StorageClip[],
): Record<string, string> => {
  const here = new Set(next.map(storageClipId));
  const left = batch.flatMap((clip): [string, string][] => {
    const id = storageClipId(clip);
    return clip.sectionId && !here.has(id) ? [[id, clip.sectionId]] : [];
  });
  return left.length === 0 ? returnSections : { ...returnSections, ...Object.fromEntries(left) };
};

export const brollReturnSection = (
  { batch, returnSections, returnOrder }: StorageSession,
  clip: StorageClip,
  sectionId?: string,
): string | undefined => {
  const id = storageClipId(clip);
  const stored = batch.find((other) => storageClipId(other) === id);
  const known = sectionId ?? (stored?.sectionId || returnSections?.[id]);
  if (known) return known;
  const listed = Object.entries(returnOrder ?? {}).filter(([, ids]) => ids.includes(id));
  return listed.length === 1 ? listed[0]?.[0] : clip.sectionId;
};

/** The saved order with the clips of the section that are in Storage as they lie there now. */
const withBatch = (saved: string[], batch: string[]): string[] => {
  let inOrder = 0;
  for (const id of saved) if (id === batch[inOrder]) inOrder++;
  if (inOrder === batch.length) return saved;

  const here = new Set(batch);
  const listed = new Set(saved);
  const known = batch.filter((id) => listed.has(id));
  const inTurn = known.values();
  const order = saved.map((id) => (here.has(id) ? (inTurn.next().value ?? id) : id));
  // New ones come before the next known one, and the last of them after the last known one.
  const before = new Map<string, string[]>();
  let fresh: string[] = [];
  for (const id of batch)
    if (!listed.has(id)) fresh.push(id);
    else if (fresh.length > 0) {
      before.set(id, fresh);
      fresh = [];
    }
  if (known.length === 0) return [...order, ...fresh];
  const last = known.at(-1);
  return order.flatMap((id) => [...(before.get(id) ?? []), id, ...(id === last ? fresh : [])]);
};

/** By section, the clips that are elsewhere among them. */
export const storageReturnOrder = ({
  batch,
  returnOrder,
}: StorageSession): Record<string, string[]> => {
  const sections: Record<string, string[]> = {};
  for (const clip of batch) {
    const { sectionId = '' } = clip;
    sections[sectionId] ??= [];
    sections[sectionId].push(storageClipId(clip));
  }
  const order = { ...returnOrder };
  for (const [section, ids] of Object.entries(sections))
    order[section] = withBatch(order[section] ?? [], ids);
  return order;
};
