import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';

/** All files that a film's cuts and songs name. */
export const originalsOf = (clips: EditorClip[], songs: EditorSongLane[] = []): string[] =>
  [...clips.map(({ file }) => file), ...songs.map(({ path }) => path)].filter(Boolean);

/**
 * Editors compare a file with what a timeline says of its format and timecode: written while the drive
 * is away, it would not find its files when that is back.
 */
export const requireOriginals = (files: string[]): void => {
  const gone = files.find((file) => !existsSync(file));
  if (gone === undefined) return;
  throw new Error(
    `Cannot read original media: ${basename(gone)}. Reconnect the source and export again.`,
  );
};
