import { open } from 'node:fs/promises';
import type { Bytes } from '../../common/bridge/media.ts';
import { createSlots } from '../tools/slots.ts';

export interface ChunkRequest {
  filePath: string;
  offset: number;
  size: number;
}

export interface ChunkFile {
  read(
    buffer: Bytes,
    offset: number,
    length: number,
    position: number,
  ): Promise<{ bytesRead: number }>;
  close(): Promise<void>;
}

export interface ChunkReaderOptions {
  isSafePath: (path: unknown) => path is string;
  io?: { open: (path: string) => Promise<ChunkFile> };
  concurrency?: number;
}

const MAX_CHUNK = 64 * 1024 * 1024;

/**
 * Reads pieces of media for the pages, a few at a time, so that slow storage never fills the memory
 * with buffers. Every read has its own handle: a page that moves on closes nobody else's.
 */
export const createMediaChunkReader = ({
  isSafePath,
  io = { open: (path) => open(path, 'r') },
  concurrency = 4,
}: ChunkReaderOptions) => {
  const inSlot = createSlots(concurrency);

  const read = async ({ filePath, offset, size }: ChunkRequest): Promise<Bytes | null> => {
    let file: ChunkFile | undefined;
    try {
      const length = Math.min(Math.max(Number(size) || 0, 0), MAX_CHUNK);
      file = await io.open(filePath);
      const buffer = Buffer.allocUnsafeSlow(length);
      const { bytesRead } = await file.read(buffer, 0, length, Number(offset) || 0);
      return buffer.subarray(0, bytesRead);
    } catch {
      return null;
    } finally {
      await file?.close().catch(() => {});
    }
  };

  return async (request: ChunkRequest): Promise<Bytes | null> =>
    isSafePath(request?.filePath) ? inSlot(() => read(request)) : null;
};
