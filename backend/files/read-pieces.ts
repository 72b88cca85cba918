import { type FileHandle, open } from 'node:fs/promises';
import type { ReadPiece } from '../../common/media/mp4-boxes.ts';
import { LOST_AFTER_MS } from '../tools/run-ffmpeg.ts';

/** Small pieces lie close together: one read brings several. */
const READ_AHEAD = 4096;

/** A damaged file may seem to hold millions of pieces. */
const MOST_PIECES = 10_000;

/** A drive that went away may never answer: whoever waits in line behind this one would wait for ever. */
const inTime = async <T>(answer: Promise<T>): Promise<T> => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const lost = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error('The drive does not answer.')), LOST_AFTER_MS);
  });
  return Promise.race([answer, lost]).finally(() => clearTimeout(timer));
};

const openInTime = (path: string): Promise<FileHandle> => {
  const opening = open(path);
  return inTime(opening).catch((error) => {
    opening.then(
      (late) => late.close(),
      () => {},
    );
    throw error;
  });
};

/** Reads here and there in a file, never much of it. Rejects when the file cannot be opened. */
export const withPieces = async <T>(
  path: string,
  use: (read: ReadPiece, size: number) => Promise<T>,
): Promise<T> => {
  const file = await openInTime(path);
  let ahead = { offset: 0, bytes: Buffer.alloc(0) };
  let pieces = 0;
  const read: ReadPiece = async (offset, length) => {
    if (++pieces > MOST_PIECES) return null;
    if (offset < ahead.offset || offset + length > ahead.offset + ahead.bytes.length) {
      const bytes = Buffer.alloc(Math.max(length, READ_AHEAD));
      const { bytesRead } = await inTime(file.read(bytes, 0, bytes.length, offset));
      ahead = { offset, bytes: bytes.subarray(0, bytesRead) };
    }
    const start = offset - ahead.offset;
    return ahead.bytes.subarray(start, start + length);
  };
  try {
    const answer = await use(read, (await inTime(file.stat())).size);
    await file.close();
    return answer;
  } catch (error) {
    // It waits for the reads that were given up.
    void file.close().catch(() => {});
    throw error;
  }
};
