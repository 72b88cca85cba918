/*
 * Decides by how many degrees a source or a single shot is turned. reviewRotations gathers the
 * review's values by name, sourceRotation looks a file up there after the row's own value and
 * before the file's, and shotRotation puts the shot's own setting ahead of them all. Null passes
 * the question on, while a 0 set for the shot, the row or in the review is an answer and ends the
 * search.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import { baseName } from '../../shared/base-name.ts';
import type { BoardFile } from './board-source.ts';
import { shotSettingsKey } from './shot-settings.ts';

/** Degrees from 0 to 359; null leaves a source as its camera held it. */

export const normalizeRotation = (degrees: unknown): number | null => {
  // Number turns null and an empty string into 0, which would make an answer out of no setting.
  if (degrees === null || degrees === undefined || degrees === '') return null;
  const turned = Number(degrees) % 360;
  // A remainder keeps its sign, so -90 becomes 270; the second % 360 brings 90 + 360 back to 90.
  return Number.isFinite(turned) ? (turned + 360) % 360 : null;
};

export const roundRotation = (degrees: unknown): number | null => {
  const turned = normalizeRotation(degrees);
  // 359.6 rounds to 360, which has to become 0.
  return turned === null ? null : Math.round(turned) % 360;
};

/** What the review says of its sources, by their names. */
export type SourceRotations = ReadonlyMap<string, number>;

export const reviewRotations = (review: Review | null): SourceRotations => {
  const ofSources = (review?.sources ?? []).map(({ file, path, rotation }): [string, unknown] => [
    file || baseName(path ?? ''),
    rotation,
  ]);
  const rotations = new Map<string, number>();
  // Later entries win, so review.rotations overrides what a source says; a value that is no number
  // leaves the earlier one in place.
  for (const [name, degrees] of [...ofSources, ...Object.entries(review?.rotations ?? {})]) {
    const rotation = roundRotation(degrees);
    if (rotation !== null) rotations.set(name, rotation);
  }
  return rotations;
};

const quarterTurn = (degrees: unknown): number | null =>
  degrees === 90 || degrees === 180 || degrees === 270 ? degrees : null;

type Source = Pick<BoardFile, 'path' | 'name' | 'cloudName' | 'rotation'>;

export const sourceRotation = (
  rotations: SourceRotations,
  { path, name, cloudName, rotation }: Source,
  row?: BoardRow,
): number | null =>
  roundRotation(row?.rotation) ??
  [path, cloudName, name, baseName(path)]
    .map((known) => rotations.get(known))
    .find((known) => known !== undefined) ??
  quarterTurn(rotation);

export const shotRotation = (
  { shotRotations }: Pick<BoardEdits, 'shotRotations'>,
  rotations: SourceRotations,
  file: Source,
  row?: BoardRow,
): number | null => {
  const key = shotSettingsKey(file, row);
  // Not rounded, unlike the values of a source, so a shot keeps fractions of a degree.
  const own = key === null ? null : normalizeRotation(shotRotations?.[key]);
  return own ?? sourceRotation(rotations, file, row);
};
