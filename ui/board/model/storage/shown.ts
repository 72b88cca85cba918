import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { Review, StorageClip } from '../../../../common/films/review.ts';
import { DEFAULT_SECTIONS } from '../../../film/model/default-sections.ts';
import { sectionColor } from '../../../film/model/sections.ts';
import type { BoardSurroundings } from '../board-pieces.ts';
import type { SectionCluster } from '../section-clusters.ts';
import { storageClipId } from './clip.ts';
import { mergeStorageClips, type StorageItem, type StorageItems, storageFiles } from './items.ts';
import type { UsedSpans } from './used-spans.ts';

/** Storage as its panel shows it: all that it has, and of that what its user looks at. */

export interface StorageStock {
  /** The review offered its clips: nothing has to be extracted. */
  isReady: boolean;
  /** Clips are shown, and not the files that they come from. */
  hasClips: boolean;
  /** Until the footage of all offered clips is there and measured. */
  isWaiting: boolean;
  /** Both can be seen, since clips were extracted. */
  hasBoth: boolean;
  sections: SectionCluster[];
  items: StorageItems;
}

export interface StorageLook {
  /** The section whose clips are shown; null: the first one. */
  section: string | null;
  /** Chosen among whole files; which clips are chosen is kept with the film. */
  files: string[];
  /** Clips of other files are hidden: these were the last to be extracted. */
  onlyFiles: ReadonlySet<string> | null;
  showsUsed: boolean;
}

export interface ShownStorage extends Omit<StorageStock, 'sections' | 'items'> {
  sections: { cluster: SectionCluster; count: number }[];
  current: SectionCluster | undefined;
  items: StorageItem[];
  selected: ReadonlySet<string>;
  /** Where the selected clips are, when the shown section has none of them. */
  selectedIn: SectionCluster[];
}

const isReadyWith = (review: Review | null, { readyOptions }: StorageSession): boolean =>
  Boolean(readyOptions) || Array.isArray(review?.storage_candidates);

/** Clips outlive their section, and can go into what is there in its place. */
const formerSections = (clusters: SectionCluster[], items: StorageItems): SectionCluster[] => {
  const known = new Set(clusters.map(({ id }) => id));
  return [...items.keys()]
    .filter((id) => id && !known.has(id))
    .map((id, index) => ({
      id,
      label: DEFAULT_SECTIONS.find((section) => section.id === id)?.name ?? id,
      color: sectionColor(id, clusters.length + index),
      files: [],
      emptyByAssignment: false,
    }));
};

export const stockStorage = (
  board: BoardSurroundings,
  session: StorageSession,
  used: UsedSpans,
): StorageStock => {
  const { view, batch, sourcePaths, readyOptions } = session;
  const isReady = isReadyWith(board.review, session);
  const hasClips = isReady || view === 'clips' || (view !== 'files' && batch.length > 0);
  const items = hasClips
    ? mergeStorageClips(board, session, used, !isReady)
    : storageFiles(board, session, used);
  return {
    ...{ isReady, hasClips, items },
    sections: [...board.clusters, ...formerSections(board.clusters, items)],
    isWaiting: isReady && !readyOptions,
    hasBoth: !isReady && (hasClips || sourcePaths.length > 0),
  };
};

/** `picked` holds also clips that cannot be taken now. */
export const showStorage = (
  { sections, items, ...stock }: StorageStock,
  picked: StorageClip[],
  { section, files, onlyFiles, showsUsed }: StorageLook,
): ShownStorage => {
  const { isReady, hasClips } = stock;
  const listed = (id: string): StorageItem[] => {
    const own = items.get(id) ?? [];
    return hasClips && onlyFiles ? own.filter(({ file }) => onlyFiles.has(file.path)) : own;
  };
  const chosen = new Set(hasClips ? picked.map(storageClipId) : files);
  const selected = new Set<string>();
  const homes = new Set<string>();
  for (const own of chosen.size > 0 ? items.keys() : [])
    for (const { id, isFree } of listed(own))
      if (isFree && chosen.has(id)) {
        selected.add(id);
        homes.add(own);
      }

  const countOf = (id: string): number => {
    const own = listed(id);
    if (!hasClips) return own.filter((item) => selected.has(item.id)).length;
    return isReady ? own.filter(({ isFree }) => isFree).length : own.length;
  };
  const current = sections.find(({ id }) => id === section) ?? sections[0];
  const isInSight = homes.has(current?.id ?? '');
  return {
    ...stock,
    ...{ current, selected },
    selectedIn: isInSight ? [] : sections.filter(({ id }) => homes.has(id)),
    sections: sections.map((cluster) => ({ cluster, count: countOf(cluster.id) })),
    items: listed(current?.id ?? '').filter(({ isFree }) => isFree || (showsUsed && !isReady)),
  };
};
