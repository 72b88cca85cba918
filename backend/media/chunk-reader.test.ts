/*
 * Checks the chunk reader against a fake disk whose reads stay pending until the test ends them.
 * The disk logs opened paths and counts open handles, which shows when a slot is taken or freed.
 * Every close fails, so the chunks that still arrive prove that such a failure does not reach the
 * caller.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type ChunkFile, createMediaChunkReader } from './chunk-reader.ts';
import { isServeSafePath } from './serve-safe.ts';

/** Files whose reads end when the test says so. */
const slowDisk = () => {
  const opened: string[] = [];
  const reads: { length: number; finish: () => void }[] = [];
  let handles = 0;
  const open = async (path: string): Promise<ChunkFile> => {
    if (path.includes('gone')) throw new Error('No such file');
    opened.push(path);
    handles++;
    return {
      read: (_buffer, _offset, length) =>
        new Promise((resolve) => {
          reads.push({ length, finish: () => resolve({ bytesRead: Math.min(length, 3) }) });
        }),
      close: async () => {
        handles--;
        throw new Error('Closing failed');
      },
    };
  };
  return { open, opened, reads, handles: () => handles };
};

test('four reads run at a time; the next begins when one has ended', async () => {
  const disk = slowDisk();
  const read = createMediaChunkReader({ isSafePath: isServeSafePath, io: disk });
  const clips = ['1', '2', '3', '4', 'gone', '5'].map((name) =>
    read({ filePath: `/card/${name}.MOV`, offset: 0, size: 100_000_000 }),
  );
  // Refused before it asks for a slot, so it answers although all four are taken.
  expect(await read({ filePath: '/card/notes.txt', offset: 0, size: 9 })).toBeNull();
  await setImmediate();
  expect(disk.opened).toHaveLength(4);
  expect(disk.reads[0]?.length).toBe(64 * 1024 * 1024);
  disk.reads[2]?.finish();
  expect(await clips[2]).toHaveLength(3);
  await setImmediate();
  // Clip 3 freed a slot; "gone" failed to open and passed the slot on. Handles: 4 - 1 + 1 = 4.
  expect(disk.opened.at(-1)).toBe('/card/5.MOV');
  expect(disk.handles()).toBe(4);
  for (const { finish } of disk.reads) finish();
  expect((await Promise.all(clips)).filter((chunk) => chunk === null)).toHaveLength(1);
  expect(disk.handles()).toBe(0);
});
