/*
 * Answers the pages' requests to pick files and folders, and to list a folder. Each picking
 * channel passes one of the fixed dialog settings to the application's open dialog and shapes the
 * answer: a list, a single path or null, or files and folders apart. Only `select-folder` also
 * adds to the approved footage folders.
 */
import type { Dirent } from 'node:fs';
import { readdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ListingEntry, MediaPick } from '../../common/bridge/media.ts';
import { FOOTAGE_ENDINGS, isFootageName } from '../../common/media/footage-name.ts';
import type { FileFilter, OpenDialog } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';

/**
 * Real paths of the footage folders that the user chose since the start. A local analysis runs only
 * on these, never on a folder that a page made up.
 */
export const approvedFootageFolders = new Set<string>();

const ALL: FileFilter = { name: 'All', extensions: ['*'] };
const FOLDERS = { files: false, folders: true };
const FILES = { files: true, folders: false };

const dialogs = {
  footageFolder: { title: 'Select folder with wedding footage', ...FOLDERS, many: false },
  footageFolders: { title: 'Select folders with footage', ...FOLDERS, many: true },
  media: {
    title: 'Add footage — pick files, a folder, or several folders',
    message: 'Choose files or folders',
    files: true,
    folders: true,
    many: true,
  },
  outputFolder: {
    title: 'Select output folder (contains lumbrae_highlights.mp4 and clips/)',
    ...FOLDERS,
    many: false,
  },
  song: {
    title: 'Select song file',
    ...FILES,
    many: false,
    filters: [{ name: 'Audio', extensions: ['mp3', 'wav', 'm4a'] }, ALL],
  },
  videos: {
    title: 'Add videos to timeline',
    ...FILES,
    many: true,
    filters: [{ name: 'Video', extensions: FOOTAGE_ENDINGS }, ALL],
  },
  sounds: {
    title: 'Add audio to timeline',
    ...FILES,
    many: true,
    filters: [{ name: 'Audio', extensions: ['mp3', 'wav', 'm4a', 'aac', 'ogg'] }, ALL],
  },
} satisfies Record<string, OpenDialog>;

/**
 * Null means that the path could not be looked at, which is different from false, a path that is
 * there but is no folder.
 */
const isFolder = async (path: string): Promise<boolean | null> => {
  try {
    return (await stat(path)).isDirectory();
  } catch {
    return null;
  }
};

/**
 * Compares with false on purpose: a path that gave null would otherwise count as a file. Both
 * lists keep the order of the pick.
 */
const sortPicked = async (paths: string[]): Promise<MediaPick> => {
  const folders = await Promise.all(paths.map(isFolder));
  return {
    files: paths.filter((_path, index) => folders[index] === false),
    dirs: paths.filter((_path, index) => folders[index]),
  };
};

/**
 * Hidden folders are left out, but a hidden clip such as ".B.mov" is listed; only the "._"
 * companions are dropped, as their endings look like footage. Links are neither kind and fall out
 * as well.
 */
const isListed = (entry: Dirent): boolean => {
  if (entry.isDirectory()) return !entry.name.startsWith('.');
  // macOS writes a "._" companion beside each file on foreign volumes.
  return entry.isFile() && !entry.name.startsWith('._') && isFootageName(entry.name);
};

/**
 * Goes one level deep. A folder that is gone or cannot be read gives an empty list, just like one
 * without footage.
 */
const listDirectory = async (folder: string): Promise<ListingEntry[]> => {
  try {
    const entries = await readdir(folder, { withFileTypes: true });
    return entries.filter(isListed).map((entry) => ({
      name: entry.name,
      path: join(folder, entry.name),
      isDirectory: entry.isDirectory(),
    }));
  } catch {
    return [];
  }
};

export const dialogChannels: Feature = (app) => {
  // A cancelled dialog gives null, which becomes an empty list here; `one` then turns that list
  // back into null.
  const many = async (dialog: OpenDialog) => (await app.dialogs.open(dialog)) ?? [];
  const one = async (dialog: OpenDialog) => (await many(dialog))[0] ?? null;
  return {
    'select-folder': async () => {
      const chosen = await one(dialogs.footageFolder);
      if (chosen === null) return null;
      // Throws when the folder has vanished since it was picked, before anything is approved. The
      // page gets the real path too, so what it sends back later matches the approved entry even
      // if a link was picked.
      const folder = await realpath(chosen);
      approvedFootageFolders.add(folder);
      return folder;
    },
    'select-folders': () => many(dialogs.footageFolders),
    'select-media': async () => sortPicked(await many(dialogs.media)),
    'select-output-folder': () => one(dialogs.outputFolder),
    'select-file': () => one(dialogs.song),
    'select-video-files': () => many(dialogs.videos),
    'select-audio-files': () => many(dialogs.sounds),
    'list-directory': (_caller, folder) => listDirectory(folder),
  };
};
