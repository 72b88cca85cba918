import { open } from 'node:fs/promises';
import type { ReadPiece } from '../../common/media/mp4-boxes.ts';

/** Small pieces lie close together: one read brings several. */
const READ_AHEAD = 4096;

/** A damaged file may seem to hold millions of pieces. */
const MOST_PIECES = 10_000;

/** Reads here and there in a file, never much of it. Rejects when the file cannot be opened. */
export const withPieces = async <T>(
  path: string,
  use: (read: ReadPiece, size: number) => Promise<T>,
): Promise<T> => {
  const file = await open(path);
  let ahead = { offset: 0, bytes: Buffer.alloc(0) };
  let pieces = 0;
  const read: ReadPiece = async (offset, length) => {
    if (++pieces > MOST_PIECES) return null;
    if (offset < ahead.offset || offset + length > ahead.offset + ahead.bytes.length) {
      const bytes = Buffer.alloc(Math.max(length, READ_AHEAD));
      const { bytesRead } = await file.read(bytes, 0, bytes.length, offset);
      ahead = { offset, bytes: bytes.subarray(0, bytesRead) };
    }
    const start = offset - ahead.offset;
    return ahead.bytes.subarray(start, start + length);
  };
  try {
    return await use(read, (await file.stat()).size);
  } finally {
    await file.close();
  }
};
