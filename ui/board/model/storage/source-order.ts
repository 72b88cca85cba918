/*
 * Keeps Storage in the order of the footage: sections as on the board, then files as in the
 * project, then by start. One comparison serves both clips and remembered ids, because an id can
 * be split back into its file and start. Restoring first assigns clips to the sections of their
 * files, then rebuilds the remembered order from the result, and at last compares both with the
 * session to see whether anything changed.
 */
import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../../common/films/review.ts';
import { isSameList } from '../../../shared/is-same-list.ts';
import type { BoardFiles } from '../board-source.ts';
import type { SectionCluster } from '../section-clusters.ts';
import { storageClipId } from './clip.ts';
import { storageReturnOrder } from './session.ts';

/** Storage as the footage was filmed: by file in the project's order, and by start in each. */

type Spot = Pick<StorageClip, 'file' | 'start_in_file'>;

export const bySource = (files: BoardFiles): ((one: Spot, other: Spot) => number) => {
  const places = new Map([...files.values()].map(({ path }, place) => [path, place]));
  // Files that the project does not know share the place after all others, so their paths decide
  // between them.
  const placeOf = ({ file }: Spot) => places.get(file) ?? places.size;
  return (one, other) =>
    placeOf(one) - placeOf(other) ||
    Number(one.file > other.file) - Number(one.file < other.file) ||
    one.start_in_file - other.start_in_file;
};

const spotOf = (id: string): Spot => {
  const at = id.lastIndexOf('@');
  return { file: id.slice(0, at), start_in_file: Number(id.slice(at + 1)) };
};

export const sectionsByPath = (clusters: SectionCluster[]): Map<string, string> =>
  new Map(clusters.flatMap(({ id, files }) => files.map(({ path }) => [path, id])));

/** Every clip in the section of its file, the remembered places too. */
export const restoreStorageOrder = (
  session: StorageSession,
  files: BoardFiles,
  clusters: SectionCluster[],
): StorageSession => {
  const compare = bySource(files);
  const homes = sectionsByPath(clusters);
  const places = new Map(clusters.map(({ id }, place) => [id, place]));
  const placeOf = ({ sectionId = '' }: StorageClip) => places.get(sectionId) ?? places.size;
  const batch = session.batch
    .map((clip) => {
      // The section of the file wins over the one the clip carries, which stays only when no
      // cluster has the file. An unchanged clip remains the same object, and itemOf relies on that
      // to find its last item.
      const sectionId = homes.get(clip.file) ?? clip.sectionId;
      return sectionId === clip.sectionId ? clip : { ...clip, sectionId };
    })
    .sort((one, other) => placeOf(one) - placeOf(other) || compare(one, other));

  const here = new Set(batch.map(storageClipId));
  const returnOrder: Record<string, string[]> = {};
  // The remembered lists may still hold a clip under its former section. Its id is taken out of
  // all of them first and then added to its present section, so it is not listed twice.
  for (const [section, ids] of Object.entries(storageReturnOrder(session)))
    returnOrder[section] = ids.filter((id) => !here.has(id));
  for (const clip of batch) {
    const section = clip.sectionId ?? '';
    returnOrder[section] ??= [];
    returnOrder[section].push(storageClipId(clip));
  }
  for (const [section, ids] of Object.entries(returnOrder))
    returnOrder[section] = ids
      .map((id) => ({ id, ...spotOf(id) }))
      .sort(compare)
      .map(({ id }) => id);

  // Picked clips are replaced by those of the new batch, so that they carry the same section; one
  // that the batch lacks is dropped.
  const byId = new Map(batch.map((clip) => [storageClipId(clip), clip]));
  const restored = {
    ...session,
    batch,
    returnOrder,
    picked: session.picked.flatMap((clip) => byId.get(storageClipId(clip)) ?? []),
  };
  // Returning the given session when batch and order are the same lets a caller see by identity
  // that nothing moved.
  const isKept =
    isSameList(batch, session.batch) &&
    Object.entries(returnOrder).every(([id, ids]) => isSameList(ids, session.returnOrder?.[id]));
  return isKept ? session : restored;
};
