import type { TrainingShot } from '../../../common/bridge/training.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { boardRowKey, rankOf } from './board-rows.ts';
import { type BoardFiles, fileOfRow } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';

/** A shot that is not good beside one that the editor kept: what the service learns from. */
export interface ShotFeedbackPair {
  bad: TrainingShot;
  good: TrainingShot;
}

/** The moment that a mark belongs to: what the board makes of clips gets used ranks again. */
export const shotFeedbackKey = (row: BoardRow, marks: ReadonlySet<string>): string => {
  const byRank = `rank:${rankOf(row)}`;
  // Earlier versions marked the service's own shots so, and taught it under these names.
  if (rankOf(row) > 0 && marks.has(byRank)) return byRank;
  const { file, start } = row;
  return `shot:${file && Number.isFinite(start) ? `${file}@${start?.toFixed(3)}` : boardRowKey(row)}`;
};

interface Parts {
  row: BoardRow;
  sectionId: string;
  /** The proposal's shot in whose place the good one is best. */
  targetPrimaryRank: number;
  entries: FilmEntry[];
  files: BoardFiles;
  marks: ReadonlySet<string>;
}

const trainingShot = (files: BoardFiles, row: BoardRow): TrainingShot | null => {
  const file = fileOfRow(files, row)?.path;
  const { start } = row;
  return file && Number.isFinite(start) ? { file, start: Math.max(0, Number(start)) } : null;
};

/** Null when the section has no other shot that was kept. */
export const buildShotFeedbackPair = (parts: Parts): ShotFeedbackPair | null => {
  const { row, targetPrimaryRank, entries, files, marks } = parts;
  const section = normalizeSectionId(parts.sectionId);
  const name = boardRowKey(row);
  const own = entries.find((entry) => entry.name === name);
  const rank = rankOf(row);
  const distance = ({ slotIndex, currentRank }: FilmEntry): number => {
    if (own) return Math.abs(slotIndex - own.slotIndex);
    return Number.isFinite(rank) ? Math.abs(currentRank - rank) : slotIndex;
  };
  const [good] = entries
    .filter(
      (entry) =>
        !entry.excluded &&
        entry.sectionId === section &&
        entry.name !== name &&
        !marks.has(shotFeedbackKey(entry.rawRow, marks)),
    )
    .toSorted(
      (a, b) =>
        Number(b.primaryRank === targetPrimaryRank) - Number(a.primaryRank === targetPrimaryRank) ||
        distance(a) - distance(b),
    );
  const clips = [row, good?.rawRow].map((shot) => shot && trainingShot(files, shot));
  const [bad, kept] = clips;
  return bad && kept ? { bad, good: kept } : null;
};
