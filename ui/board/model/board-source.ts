import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import type { KnownRates } from '../../film/model/frame-rate-gate.ts';
import { baseName } from '../../shared/base-name.ts';

/** A clip under the name by which the review calls it. */
export type BoardFile = FootageFile & { cloudName: string };

/** By their names in the cloud job, in the project's order. */
export type BoardFiles = ReadonlyMap<string, BoardFile>;

/** All that the film on the board follows from. */
export interface BoardSource {
  review: Review | null;
  edits: BoardEdits;
  files: BoardFiles;
  rates: KnownRates;
}

export const filesByCloudName = (files: BoardFile[]): BoardFiles =>
  new Map(files.map((file) => [file.cloudName, file]));

export const filesByPath = (files: BoardFiles): Map<string, BoardFile> =>
  new Map([...files.values()].map((file) => [file.path, file]));

export const fileOfRow = (files: BoardFiles, row: BoardRow): BoardFile | undefined => {
  // A stored one may be null.
  const file = row.file ?? '';
  return files.get(file) ?? files.get(baseName(file));
};
