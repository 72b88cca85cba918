import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { StorageClip } from '../../../../common/films/review.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import type { BoardSurroundings } from '../board-pieces.ts';
import { type BoardFile, filesByPath } from '../board-source.ts';
import { storageClipId, storageClipRange } from './clip.ts';
import { extractStorageClips, scoreCurveForFile } from './extract.ts';
import { momentSpan } from './fill.ts';
import { bySource, sectionsByPath } from './source-order.ts';
import {
  fitCutIntoStorageClip,
  isShortFilmSource,
  spansByFile,
  type UsedSpan,
  type UsedSpans,
} from './used-spans.ts';

/** What the Storage panel shows, section by section. */

export interface StorageItem {
  /** Of its clip, or the path of a whole file. */
  id: string;
  file: BoardFile;
  clip: StorageClip | null;
  /** The section that shows it now, in the film or beside it. */
  usedIn: string | null;
  /** The clip can be taken. */
  isFree: boolean;
}

/** In the order in which they are shown. */
export type StorageItems = ReadonlyMap<string, StorageItem[]>;

const add = (items: Map<string, StorageItem[]>, section: string, item: StorageItem): void => {
  const own = items.get(section);
  if (own) own.push(item);
  else items.set(section, [item]);
};

/** What the board uses of a source, as clips of their own. */
const usedClip = (
  { start, end, sectionId }: UsedSpan,
  file: BoardFile,
  { review }: BoardSurroundings,
): StorageClip => {
  const from = Math.max(0, start);
  const length = file.duration || end;
  return {
    file: file.path,
    name: file.name,
    start_in_file: from,
    duration: Math.min(momentSpan(review), end - from, length - from),
    sourceDuration: length,
    rangeStart: start,
    rangeEnd: end,
    sectionId,
  };
};

/** A clip that nothing happened to is the same item after every edit. */
const lastItems = new WeakMap<StorageClip, StorageItem>();

const itemOf = (clip: StorageClip, file: BoardFile, used: UsedSpans): StorageItem => {
  const isFree = fitCutIntoStorageClip(clip, clip.duration, used) !== null;
  const last = lastItems.get(clip);
  if (last?.file === file && last.isFree === isFree) return last;
  const item = { id: storageClipId(clip), file, clip, usedIn: null, isFree };
  lastItems.set(clip, item);
  return item;
};

/** The clips of Storage; on request also what the board uses of their sources, among them. */
export const mergeStorageClips = (
  board: BoardSurroundings,
  { batch, sourcePaths }: Pick<StorageSession, 'batch' | 'sourcePaths'>,
  used: UsedSpans,
  withUsed: boolean,
): StorageItems => {
  const files = filesByPath(board.files);
  const items = new Map<string, StorageItem[]>();
  for (const clip of batch) {
    const file = files.get(clip.file);
    if (!file) continue;
    add(items, normalizeSectionId(clip.sectionId), itemOf(clip, file, used));
  }
  if (!withUsed) return items;

  const ids = new Set(batch.map(storageClipId));
  const homes = sectionsByPath(board.clusters);
  const compare = bySource(board.files);
  for (const path of new Set([...sourcePaths, ...batch.map(({ file }) => file)])) {
    const file = files.get(path);
    for (const span of file ? (used.get(path) ?? []) : []) {
      const clip = file && usedClip(span, file, board);
      const id = clip ? storageClipId(clip) : '';
      if (!clip || span.previousRound || !(clip.duration > 0) || ids.has(id)) continue;
      ids.add(id);
      const section = homes.get(path) ?? span.sectionId;
      const own = items.get(section) ?? [];
      const next = own.findIndex((item) => item.clip && compare(item.clip, clip) > 0);
      const item = { id, file, clip, usedIn: span.sectionId, isFree: false };
      items.set(section, own.toSpliced(next < 0 ? own.length : next, 0, item));
    }
  }
  return items;
};

/** The footage itself, where the review offers no clips; free is what clips can be taken from. */
export const storageFiles = (
  board: BoardSurroundings,
  { batch }: Pick<StorageSession, 'batch'>,
  used: UsedSpans,
): StorageItems => {
  const { review, clusters } = board;
  const stored = new Set(batch.map(({ file }) => file));
  const taken = withStored(used, batch);
  const items = new Map<string, StorageItem[]>();
  for (const { id: section, files } of clusters)
    for (const file of files) {
      const { path, duration } = file;
      const isUnmeasured = !duration && !used.has(path) && scoreCurveForFile(review, file) !== null;
      const isShort = isShortFilmSource(path, duration, used);
      const isFree =
        !isShort &&
        (stored.has(path) || isUnmeasured || extractStorageClips(file, review, taken).length > 0);
      const usedIn = isShort ? (used.get(path)?.[0]?.sectionId ?? section) : null;
      add(items, section, { id: path, file, clip: null, usedIn, isFree });
    }
  return items;
};

/** What is extracted is no clip that Storage has already. */
export const withStored = (used: UsedSpans, batch: StorageClip[]): UsedSpans =>
  spansByFile([
    ...[...used.values()].flat(),
    ...batch.map((clip) => ({
      ...storageClipRange(clip),
      sectionId: clip.sectionId ?? '',
      previousRound: false,
    })),
  ]);
