import type { BoardRow, StorageClip } from '../../../common/films/review.ts';
import { type BoardFile, type BoardSource, fileOfRow } from './board-source.ts';
import type { FilmEntry } from './film-entries.ts';
import { type SourceRotations, shotRotation } from './rotation.ts';
import { rowSettingsKey, shotSettingsKey } from './shot-settings.ts';
import { shotTiming } from './shot-timing.ts';

/** Which stretch of which source a tile shows. */
export interface ShotPicture {
  path: string;
  name: string;
  rotation: number | null;
  /** Seconds of the source. */
  start: number;
  span: number;
  /** Where its colours are stored; without it, it is shown as it was filmed. */
  settingsKey?: string | null;
}

/** The frame that stands for a shot. */
export const middleOf = ({ start, span }: Pick<ShotPicture, 'start' | 'span'>): number =>
  Math.round((start + span / 2) * 1000) / 1000;

/** A source that the project lacks has its name and no path. */
export const sourceOfRow = ({ files }: BoardSource, row: BoardRow): BoardFile => {
  const name = row.file ?? '';
  return fileOfRow(files, row) ?? { path: '', name, cloudName: name };
};

type Film = { source: BoardSource; rotations: SourceRotations };

export const rowPicture = (
  { source, rotations }: Film,
  row: BoardRow,
  stretch: Pick<ShotPicture, 'start' | 'span'>,
): ShotPicture => {
  const file = sourceOfRow(source, row);
  return {
    path: file.sourceUnavailable ? '' : file.path,
    name: file.name,
    rotation: shotRotation(source.edits, rotations, file, row),
    ...stretch,
  };
};

/** A clip of Storage as the shot that it would be, or without one a whole source. */
export const clipRow = (file: BoardFile, clip: StorageClip | null): BoardRow => {
  if (!clip) return { file: file.cloudName, rotationKey: shotSettingsKey(file) ?? undefined };
  const { source_fps, in_camera_slow } = clip;
  return { file: file.cloudName, storageClip: clip, source_fps, in_camera_slow };
};

export const clipPicture = (film: Film, file: BoardFile, clip: StorageClip | null): ShotPicture =>
  rowPicture(film, clipRow(file, clip), {
    start: clip?.start_in_file ?? 0,
    span: clip?.duration ?? file.duration ?? 0,
  });

/** What the film plays of a shot, its speed included. */
export const cutPicture = (film: Film, shot: FilmEntry): ShotPicture => {
  const { start, speed } = shotTiming(film.source, shot, { lenient: true });
  const picture = rowPicture(film, shot.rawRow, { start, span: shot.duration * speed });
  return { ...picture, settingsKey: rowSettingsKey(film.source, shot.rawRow) };
};
