import { type FileHandle, open } from 'node:fs/promises';

const MAX_PAYLOAD = 2 * 1024 * 1024;
const MAX_PAYLOADS = 4 * 1024 * 1024;
const MAX_BOXES = 10_000;
const MAX_DEPTH = 4;

const startTag = (text: string, name: string): string => {
  const start = text.search(new RegExp(`<${name}\\b`));
  const end = text.indexOf('>', start);
  return start < 0 || end < 0 ? '' : text.slice(start, end);
};

const attribute = (tag: string, name: string): string =>
  new RegExp(`\\b${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)?.slice(1).join('') ?? '';

const rate = (text: string): number => Number(/^(\d+(?:\.\d+)?)p$/.exec(text)?.[1] ?? 0);

/** Whether a camera's own words say that it recorded faster than the clip plays. */
export const slowMotionFromMetadata = (text: string, playbackRate: number): boolean => {
  const frame = startTag(text, 'VideoFrame');
  const mode = attribute(startTag(text, 'RecordingMode'), 'type');
  const capture = rate(attribute(frame, 'captureFps'));
  const format = rate(attribute(frame, 'formatFps'));
  return (
    mode === 'slowAndQuickMotion' &&
    Number.isFinite(playbackRate) &&
    playbackRate > 0 &&
    format > 0 &&
    Math.abs(format - playbackRate) < 0.1 &&
    capture > format * 1.05
  );
};

interface Walk {
  file: FileHandle;
  playbackRate: number;
  boxes: number;
  payloads: number;
}

interface Box {
  type: string;
  content: number;
  end: number;
}

const readWhole = async (
  file: FileHandle,
  position: number,
  length: number,
): Promise<Buffer | null> => {
  const bytes = Buffer.alloc(length);
  const { bytesRead } = await file.read(bytes, 0, length, position);
  return bytesRead === length ? bytes : null;
};

/** Null for what is no box inside the given range. */
const readBox = async (file: FileHandle, start: number, end: number): Promise<Box | null> => {
  const header = await readWhole(file, start, 8);
  if (!header) return null;
  let size = header.readUInt32BE(0) || end - start;
  let content = start + 8;
  if (size === 1) {
    const large = await readWhole(file, content, 8);
    if (!large) return null;
    size = Number(large.readBigUInt64BE(0));
    content += 8;
  }
  const boxEnd = start + size;
  if (!Number.isSafeInteger(size) || boxEnd < content || boxEnd > end) return null;
  return { type: header.toString('latin1', 4, 8), content, end: boxEnd };
};

const saysSlow = async (walk: Walk, { content, end }: Box): Promise<boolean> => {
  const length = end - content;
  if (length > MAX_PAYLOAD || walk.payloads + length > MAX_PAYLOADS) return false;
  walk.payloads += length;
  const payload = await readWhole(walk.file, content, length);
  return payload !== null && slowMotionFromMetadata(payload.toString('utf8'), walk.playbackRate);
};

const search = async (walk: Walk, start: number, end: number, depth: number): Promise<boolean> => {
  if (depth > MAX_DEPTH) return false;
  for (let position = start; position < end; ) {
    const box = await readBox(walk.file, position, end);
    walk.boxes++;
    if (!box || walk.boxes > MAX_BOXES) return false;
    const { type, content } = box;
    if (type === 'moov' || type === 'udta') {
      if (await search(walk, content, box.end, depth + 1)) return true;
    } else if (type === 'meta' || type === 'uuid' || type === 'xml ') {
      if (await saysSlow(walk, box)) return true;
    }
    position = box.end;
  }
  return false;
};

/** Reads a camera file's metadata only, never its pictures; false whenever it cannot tell. */
export const probeInCameraSlow = async (path: string, playbackRate: number): Promise<boolean> => {
  if (!(playbackRate > 0 && playbackRate < 50)) return false;
  let file: FileHandle | undefined;
  try {
    file = await open(path);
    const { size } = await file.stat();
    return await search({ file, playbackRate, boxes: 0, payloads: 0 }, 0, size, 0);
  } catch {
    return false;
  } finally {
    await file?.close().catch(() => {});
  }
};
