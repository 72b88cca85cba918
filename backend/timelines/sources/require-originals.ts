import { basename } from 'node:path';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import { findSource } from '../../renders/sources.ts';

/** All files that a film's cuts and songs name. */
export const originalsOf = (clips: EditorClip[], songs: EditorSongLane[] = []): string[] =>
  [...clips.map(({ file }) => file), ...songs.map(({ path }) => path)].filter(Boolean);

/**
 * Editors compare a file with what a timeline says of its format and timecode: written while the drive
 * is away, it would not find its files when that is back.
 */
export const requireOriginals = async (files: string[]): Promise<void> => {
  for (const file of new Set(files))
    await findSource(file).catch(() => {
      throw new Error(
        `Cannot read original media: ${basename(file)}. Reconnect the source and export again.`,
      );
    });
};
