/*
 * Turns a request's address into a local path, refuses with 403 what isServeSafePath does not
 * pass, and reports an existing file to `touch` before answering. The extension then picks one of
 * two ways: sound gets strict range parsing and a handle read piece by piece, while other files
 * get lenient parsing and a read stream that the request's abort signal destroys. Both answer 206
 * to a range, 200 without one and 416 when the range yields nothing. An error before the answer is
 * ready becomes 404.
 */
import { createReadStream } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { Readable } from 'node:stream';
import type { SchemeHandler, SchemeRequest, SchemeResponse } from '../../shell/server.ts';
import { AUDIO_MIME, extensionOf, isServeSafePath } from './serve-safe.ts';

/** Answers `media://` addresses from the files they name, by byte ranges. */

const VIDEO_MIME: Readonly<Record<string, string>> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  mxf: 'application/mxf',
};

const AUDIO_PIECE = 65_536;

/**
 * Both ends are inclusive, as in HTTP and in createReadStream, so the length is end - start + 1.
 */
interface Range {
  start: number;
  end: number;
}

const leadingNumber = (text: string): number => Number.parseInt(text, 10) || 0;

/** Reads what players send, also sloppily; null: nothing of the file lies in it. */
const readVideoRange = (header: string, size: number): Range | null => {
  // A header without "bytes=" leaves both parts empty, which selects the whole file.
  const [, after = ''] = /bytes=(.*)/s.exec(header) ?? [];
  // For "0-10,20-30" the second part is "10,20", from which parseInt takes 10: only the first
  // range counts.
  const [first = '', second = ''] = after.split('-');
  const last = size - 1;
  let start = Math.max(0, leadingNumber(first));
  let end = last;
  // Without a first number the second counts from the end: "-65536" of 200,000 bytes starts at
  // 134,464. "-0" starts at the size itself and so ends as null.
  if (first === '' && second !== '') start = Math.max(0, size - Math.max(0, leadingNumber(second)));
  else if (second !== '') end = Math.min(Number.parseInt(second, 10), last);
  return start >= size || !Number.isFinite(end) || end < start ? null : { start, end };
};

/** One exact range only; null: it is malformed or nothing of the file lies in it. */
const readAudioRange = (header: string, size: number): Range | null => {
  // No match leaves both parts empty, so malformed headers and a bare "bytes=-" are refused
  // together.
  const [, first = '', second = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (first === '' && second === '') return null;
  const start = first === '' ? Math.max(0, size - Number(second)) : Number(first);
  const end = first !== '' && second !== '' ? Number(second) : size - 1;
  // Digits too many for an exact number would give a wrong position or length.
  if (!Number.isSafeInteger(start) || !Number.isSafeInteger(end)) return null;
  return start >= size || end < start ? null : { start, end: Math.min(end, size - 1) };
};

/** Reads only as the player asks, and ends only with it: seeking abandons requests all the time. */
async function* pieces(handle: FileHandle, { start, end }: Range): AsyncGenerator<Buffer> {
  for (let position = start; position <= end; ) {
    const piece = Buffer.allocUnsafe(Math.min(AUDIO_PIECE, end - position + 1));
    const { bytesRead } = await handle.read(piece, 0, piece.length, position);
    // The file became shorter after its size was taken. Without the error the loop would never
    // advance, and the promised Content-Length cannot be met any more.
    if (bytesRead === 0) throw new Error('Incomplete audio read');
    position += bytesRead;
    // A read may fill only part of the buffer, whose remainder is uninitialised memory and must
    // not be sent.
    yield piece.subarray(0, bytesRead);
  }
}

export const audioResponse = async (
  file: string,
  request: SchemeRequest,
  type: string,
): Promise<SchemeResponse> => {
  const { size } = await stat(file);
  const headers: Record<string, string> = { 'Content-Type': type, 'Accept-Ranges': 'bytes' };
  const asked = request.headers.range;
  let range: Range = { start: 0, end: size - 1 };
  if (asked !== undefined) {
    const found = readAudioRange(asked, size);
    if (!found) return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` } };
    range = found;
    headers['Content-Range'] = `bytes ${range.start}-${range.end}/${size}`;
  }
  // An empty file has the range 0 to -1, which gives 0.
  headers['Content-Length'] = String(Math.max(0, range.end - range.start + 1));
  const status = asked === undefined ? 200 : 206;
  // Returns before the file is opened, so there is no handle to close.
  if (request.method === 'HEAD' || size === 0) return { status, headers };
  const handle = await open(file);
  // A generator that never started runs no `finally` block, so the stream's close event has to
  // close the handle.
  const body = Readable.from(pieces(handle, range), { objectMode: false });
  // Also that of a player which gave up before it read anything.
  body.once('close', () => handle.close().catch(() => {}));
  return { status, headers, body };
};

const videoResponse = async (
  file: string,
  size: number,
  request: SchemeRequest,
): Promise<SchemeResponse> => {
  const headers: Record<string, string> = {
    'Accept-Ranges': 'bytes',
    'Content-Type': VIDEO_MIME[extensionOf(file)] ?? 'application/octet-stream',
  };
  const asked = request.headers.range;
  const range = asked === undefined ? { start: 0, end: size - 1 } : readVideoRange(asked, size);
  if (!range) return { status: 416, headers: { 'Content-Range': `bytes */${size}` } };
  headers['Content-Length'] = String(range.end - range.start + 1);
  if (asked !== undefined) headers['Content-Range'] = `bytes ${range.start}-${range.end}/${size}`;
  const status = asked === undefined ? 200 : 206;
  if (size === 0) return { status, headers };
  const body = createReadStream(file, { ...range, highWaterMark: 4 * AUDIO_PIECE });
  request.signal.addEventListener('abort', () => body.destroy(), { once: true });
  return { status, headers, body };
};

const localPath = (url: string): string => {
  const path = decodeURIComponent(new URL(url).pathname);
  if (process.platform !== 'win32') return resolve(path);
  // The path of an address starts with a slash even before a drive: "/C:/a/b.mp4" becomes
  // "C:\a\b.mp4".
  return resolve(path.replace(/^\//, '').replaceAll('/', '\\'));
};

/** `touch` learns of every file that was served. */
export const createMediaScheme =
  (touch: (file: string) => void): SchemeHandler =>
  async (request) => {
    try {
      const file = localPath(request.url);
      // Checked on the resolved path and before `stat`, so a refused name gets 403 whether or not
      // the file exists.
      if (!isServeSafePath(file)) return { status: 403, body: 'Forbidden' };
      const { size } = await stat(file);
      touch(file);
      const extension = extensionOf(file);
      // An mp4 goes the video way whatever the audio table holds for it.
      const audioType = extension === 'mp4' ? undefined : AUDIO_MIME[extension];
      return audioType
        ? await audioResponse(file, request, audioType)
        : await videoResponse(file, size, request);
    } catch {
      return { status: 404, body: 'Not found' };
    }
  };
