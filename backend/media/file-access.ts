/*
 * Answers the pages' questions about files on drives that may be slow, asleep or unplugged:
 * whether they are there, whether they are still the film's own, and what they hold. Looks for
 * many paths go through `lookIn`, which takes a line per request, checks each path and compares it
 * with what the project noted of its source. The channels then shape the result, and most turn a
 * failed read into null or "not there" instead of an error. The comparison and the thumbnail cache
 * are set up once per application and shared by its channels.
 */
import { readFile } from 'node:fs/promises';
import { dirname, extname, join, resolve, sep } from 'node:path';
import type { OpenResult, ResolvedPath } from '../../common/bridge/media.ts';
import { isFootageName } from '../../common/media/footage-name.ts';
import type { SourceFile, SourceMark } from '../../common/media/source.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { customerDeliveryPath } from '../deliveries/customer-delivery.ts';
import { isWholeMedia } from '../files/whole-media.ts';
import { relinkProjectMedia } from '../projects/project-media-relink.ts';
import { createDriveLines, inDriveLine, lookAtFile, statFile } from '../tools/drive-lines.ts';
import { createMediaChunkReader } from './chunk-reader.ts';
import { newVersionsOf } from './new-versions.ts';
import { isServeSafePath, mediaUrl } from './serve-safe.ts';
import { type CompareSource, createSourceLook } from './source-look.ts';
import { picturedSize, type ThumbnailCache, thumbnailCacheOf } from './thumbnail-cache.ts';

/** An unplugged drive is no error for a page: whatever cannot be read is null. */
const orNull = <T>(reading: Promise<T>): Promise<T | null> => reading.catch(() => null);

type Found = Omit<ResolvedPath, 'path'>;

/** Who asks for a film or two does not wait for all clips of a wedding. */
const forMany = createDriveLines(1);
/**
 * Up to 20 paths use the common line; from 21 on a request goes to the line for many.
 */
const FEW = 20;

/** A file that changed a moment ago may still be copied. */
const SETTLED_MS = 5000;

const NOT_THERE = { exists: false };
/**
 * Something lies at this path, or was pictured there, but it is not the film's clip, so it counts
 * as missing.
 */
const OTHER = { exists: false, isOther: true } as const;

interface Look {
  compare: CompareSource;
  pictures: ThumbnailCache;
}

/** Its pictures would show another clip that lay in its place before the drive went away. */
const isPicturedOther = async (
  source: SourceFile,
  { compare, pictures }: Look,
): Promise<boolean> => {
  const size = await picturedSize(source.path, pictures);
  // Only a clear false counts. Without a pictured size, or when the comparison fails, the clip is
  // simply away.
  return size !== null && (await compare(source, size).catch(() => null)) === false;
};

/** Of what was made in `made`, half a file is none: whoever asks makes it again. */
const lookIn =
  (made: string, look: Look) =>
  async (paths: unknown[], marks: (SourceMark | null)[] = []): Promise<Found[]> => {
    const inLine = paths.length > FEW ? forMany : inDriveLine;
    const find = async (path: unknown, place: number): Promise<Found> => {
      // Paths come from pages and may be anything. A NUL character can be in no file name, so such
      // a path is answered without touching a drive.
      if (typeof path !== 'string' || path === '' || path.includes('\0')) return NOT_THERE;
      // The separator keeps a neighbour out: with `made` as "/data/app", "/data/app2/a.mp4" is not
      // taken for one of ours. Marks play no part for these files.
      if (path.startsWith(made + sep))
        return { exists: await inLine(path, () => isWholeMedia(path)) };
      const found = await orNull(inLine(path, () => statFile(path)));
      const mark = marks[place];
      if (!mark) return { exists: found !== null };
      const source = { ...mark, path };
      // The file is away, so its pictures are the only witness left.
      if (!found) return (await isPicturedOther(source, look)) ? OTHER : NOT_THERE;
      const { size, mtimeMs } = found;
      // True is the same source, false another one, and null leaves it open, as after a failed
      // look. Only false hides the file.
      const isSame = await look.compare(source, size).catch(() => null);
      if (isSame === false) return OTHER;
      // One whose length was noted, and cannot be read now, may be another one.
      const isOwn = isSame ?? !mark.duration;
      // A camera's clock may be ahead.
      const isSettled = Math.abs(Date.now() - mtimeMs) > SETTLED_MS;
      // A size is handed out just once, for a mark without one. Say the mark is {} and the file
      // has 10 bytes, unchanged for a minute: unless the comparison says otherwise, the answer
      // carries bytes: 10. With a noted duration and a null comparison it does not, since a wrong
      // size would then stand as the film's own.
      const isToNote = !mark.bytes && size > 0 && isOwn && isSettled;
      return { exists: true, ...(isToNote && { bytes: size }) };
    };
    // Results keep the order of the paths, which callers rely on to match them by index.
    return Promise.all(paths.map(find));
  };

/** No size is noted in a folder where another card's files lie: those that nobody knows may be its, too. */
const withoutDoubts = (found: ResolvedPath[]): ResolvedPath[] => {
  // If C1 in a folder is another clip, C2 beside it still exists but loses its `bytes`; files in
  // other folders keep theirs.
  const doubted = new Set(found.flatMap(({ path, isOther }) => (isOther ? dirname(path) : [])));
  return doubted.size === 0
    ? found
    : found.map(({ bytes, ...file }) =>
        bytes && !doubted.has(dirname(file.path)) ? { ...file, bytes } : file,
      );
};

const readJson = async (path: string): Promise<unknown> => {
  // The ending decides before anything is read. Broken JSON throws, and the channel turns that
  // into null.
  const isJson = typeof path === 'string' && extname(path).toLowerCase() === '.json';
  return isJson ? JSON.parse(await readFile(path, 'utf8')) : null;
};

const NOT_OPENED = "Couldn't open this file.";

const show = async (app: Application, path: string): Promise<OpenResult> => {
  try {
    // An empty path must stay empty: `resolve` would make it the working directory, which exists.
    const file = path && resolve(path);
    if (!file || !app.mainWindow() || !(await orNull(lookAtFile(file))))
      return { ok: false, error: 'Connect the drive with the original files.' };
    // The system's quick look comes first, and another program only if that declines. `openPath`
    // gives an empty text on success and a message on failure, hence the negation.
    if ((await app.desktop.quickLook(file)) || !(await app.desktop.openPath(file)))
      return { ok: true };
  } catch {}
  return { ok: false, error: NOT_OPENED };
};

export const fileAccessChannels: Feature = (app) => {
  const compare = createSourceLook(app);
  const find = lookIn(app.folders.userData, { compare, pictures: thumbnailCacheOf(app) });
  const readMediaChunk = createMediaChunkReader({ isSafePath: isServeSafePath });
  const open = async (path: string): Promise<void> => {
    await app.desktop.openPath(path);
  };
  return {
    'read-file-chunk': (_caller, request) => readMediaChunk(request),
    'stat-file': async (_caller, path) => {
      const isMedia = isServeSafePath(path) || isFootageName(path);
      const found = isMedia && (await orNull(lookAtFile(path)));
      return found ? { size: found.size, mtimeMs: found.mtimeMs } : null;
    },
    'get-file-stats': async (_caller, path) => {
      const found = await orNull(lookAtFile(path));
      return { size: found?.size ?? 0, exists: found !== null };
    },
    'resolve-media-paths': async (_caller, paths, marks) => {
      // One entry that is no text empties the whole answer, whereas `check-files-exist` answers
      // false for just that entry.
      const areTexts = Array.isArray(paths) && paths.every((path) => typeof path === 'string');
      if (!areTexts) return [];
      const places = relinkProjectMedia(paths);
      const found = await find(places, marks);
      // The path returned is the relinked one, which may differ from the path asked for.
      return withoutDoubts(places.map((path, place) => ({ path, ...(found[place] ?? NOT_THERE) })));
    },
    'check-files-exist': async (_caller, { paths, marks }) => {
      const found = Array.isArray(paths) ? await find(paths, marks) : [];
      return found.map(({ exists }) => exists);
    },
    'compare-sources': (_caller, files) =>
      Promise.all(files.map((file) => compare(file).catch(() => null))),
    'take-new-versions': (_caller, files) => newVersionsOf(app).take(files),
    'path-to-file-url': (_caller, path) => mediaUrl(path),
    'open-folder': (_caller, path) => open(path),
    'open-file': async (_caller, path) => {
      // A failure comes back as a text rather than an error, so it has to be thrown for the page
      // to notice.
      if (await app.desktop.openPath(path)) throw new Error(NOT_OPENED);
    },
    'reveal-file': async (_caller, path) => {
      const exportRoot = join(app.folders.userData, 'exports');
      await app.desktop.revealPath(await customerDeliveryPath(String(path), exportRoot));
    },
    'quick-look': (_caller, path) => show(app, path),
    'read-json-file': (_caller, path) => orNull(readJson(path)),
    'read-audio-file': async (_caller, path) => {
      // Relinked before the check, so that the path checked is the very one that is read.
      const song = relinkProjectMedia(path);
      return isServeSafePath(song) ? orNull(readFile(song)) : null;
    },
  };
};
