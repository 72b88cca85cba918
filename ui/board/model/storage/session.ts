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

export const brollReturnSections = ({
  batch,
  returnSections = {},
}: StorageSession): Record<string, string> => {
  const moved = batch.flatMap((clip): [string, string][] => {
    const id = storageClipId(clip);
    return clip.sectionId && returnSections[id] !== clip.sectionId ? [[id, clip.sectionId]] : [];
  });
  return moved.length === 0 ? returnSections : { ...returnSections, ...Object.fromEntries(moved) };
};

export const brollReturnSection = (
  session: StorageSession,
  clip: StorageClip,
  sectionId?: string,
): string | undefined => {
  const id = storageClipId(clip);
  const known = sectionId ?? brollReturnSections(session)[id];
  if (known) return known;
  const listed = Object.entries(session.returnOrder ?? {}).filter(([, ids]) => ids.includes(id));
  return listed.length === 1 ? listed[0]?.[0] : clip.sectionId;
};

/** The saved order with the clips of the section that are in Storage as they lie there now. */
const withBatch = (saved: string[], batch: string[]): string[] => {
  const here = new Set(batch);
  const listed = new Set(saved);
  const known = batch.filter((id) => listed.has(id)).values();
  const order = saved.map((id) => (here.has(id) ? (known.next().value ?? id) : id));
  batch.forEach((id, index) => {
    if (listed.has(id)) return;
    const next = batch.slice(index + 1).find((other) => listed.has(other));
    const last = batch[index - 1];
    if (next) order.splice(order.indexOf(next), 0, id);
    else order.splice(last ? order.indexOf(last) + 1 : order.length, 0, id);
    listed.add(id);
  });
  return order;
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
