import { access } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import type { OpenResult } from '../../common/bridge/media.ts';
import { isFootageName } from '../../common/media/footage-name.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { customerDeliveryPath } from '../deliveries/customer-delivery.ts';
import { isWholeMedia } from '../files/whole-media.ts';
import { relinkProjectMedia } from '../projects/project-media-relink.ts';
import { createSlots } from '../tools/slots.ts';
import { createMediaChunkReader } from './chunk-reader.ts';
import { isServeSafePath, mediaUrl } from './serve-safe.ts';

/** An unplugged drive is no error for a page: whatever cannot be read is null. */
const orNull = <T>(reading: Promise<T>): Promise<T | null> => reading.catch(() => null);

/**
 * A drive that sleeps or lies across a network holds up only some of the threads that read files, and
 * who asks for a film or two does not wait for all clips of a wedding.
 */
const [forFew, forMany] = [createSlots(1), createSlots(1)];
const FEW = 20;

const isReadable = (path: string): Promise<boolean> =>
  new Promise((resolve) => access(path, (error) => resolve(!error)));

/** Of what was made in `made`, half a file is none: whoever asks makes it again. */
const lookIn =
  (made: string) =>
  (paths: unknown[]): Promise<boolean[]> => {
    const inSlot = paths.length > FEW ? forMany : forFew;
    const isThere = async (path: unknown): Promise<boolean> => {
      if (typeof path !== 'string' || path === '' || path.includes('\0')) return false;
      return inSlot(() => (path.startsWith(made + sep) ? isWholeMedia(path) : isReadable(path)));
    };
    return Promise.all(paths.map(isThere));
  };

const readJson = async (path: string): Promise<unknown> => {
  const isJson = typeof path === 'string' && extname(path).toLowerCase() === '.json';
  return isJson ? JSON.parse(await readFile(path, 'utf8')) : null;
};

const NOT_OPENED = "Couldn't open this file.";

const show = async (app: Application, path: string): Promise<OpenResult> => {
  try {
    const file = path && resolve(path);
    if (!file || !app.mainWindow() || !(await isReadable(file)))
      return { ok: false, error: 'Connect the drive with the original files.' };
    if ((await app.desktop.quickLook(file)) || !(await app.desktop.openPath(file)))
      return { ok: true };
  } catch {}
  return { ok: false, error: NOT_OPENED };
};

export const fileAccessChannels: Feature = (app) => {
  const exist = lookIn(app.folders.userData);
  const readMediaChunk = createMediaChunkReader({ isSafePath: isServeSafePath });
  const open = async (path: string): Promise<void> => {
    await app.desktop.openPath(path);
  };
  return {
    'read-file-chunk': (_caller, request) => readMediaChunk(request),
    'stat-file': async (_caller, path) => {
      const isMedia = isServeSafePath(path) || isFootageName(path);
      const found = isMedia && (await orNull(stat(path)));
      return found ? { size: found.size, mtimeMs: found.mtimeMs } : null;
    },
    'get-file-stats': async (_caller, path) => {
      const found = await orNull(stat(path));
      return { size: found?.size ?? 0, exists: found !== null };
    },
    'resolve-media-paths': async (_caller, paths) => {
      const areTexts = Array.isArray(paths) && paths.every((path) => typeof path === 'string');
      if (!areTexts) return [];
      const found = relinkProjectMedia(paths);
      const there = await exist(found);
      return found.map((path, place) => ({ path, exists: there[place] === true }));
    },
    'check-files-exist': async (_caller, { paths }) => (Array.isArray(paths) ? exist(paths) : []),
    'path-to-file-url': (_caller, path) => mediaUrl(path),
    'open-folder': (_caller, path) => open(path),
    'open-file': async (_caller, path) => {
      if (await app.desktop.openPath(path)) throw new Error(NOT_OPENED);
    },
    'reveal-file': async (_caller, path) => {
      const exportRoot = join(app.folders.userData, 'exports');
      await app.desktop.revealPath(await customerDeliveryPath(String(path), exportRoot));
    },
    'quick-look': (_caller, path) => show(app, path),
    'read-json-file': (_caller, path) => orNull(readJson(path)),
    'read-audio-file': async (_caller, path) => {
      const song = relinkProjectMedia(path);
      return isServeSafePath(song) ? orNull(readFile(song)) : null;
    },
  };
};
