import { existsSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { copySongsBeside, type SoundRange } from './songs-beside.ts';

const lane = (file: string, srcIn: number, seconds: number, speed?: number) => ({
  ...{ file, srcIn, speed, tlStart: 100, tlEnd: 100 + seconds, name: 'kept' },
});

test('each stretch of a sound file is written once, under a name of its own', async () => {
  const written: [target: string, range: SoundRange][] = [];
  const folders: string[] = [];
  const lanes = [
    lane('/a/2-song.mp3', 0, 10),
    lane('/film/C0001.MP4', 4, 10),
    lane('/b/Song.mp3', 5, 4),
    lane('/b/Song.mp3', 5, 4),
    lane('/b/Song.mp3', 6, 4, 1.5),
  ];
  const beside = await copySongsBeside(lanes, '/out', {
    mkdir: async (folder) => folders.push(folder),
    convert: async (_source, target, range) => written.push([target, range]),
  });
  expect(folders).toEqual(['/out']);
  expect(written).toEqual([
    ['/out/2-song.wav', { start: 0, length: 10 }],
    // "2-Song.wav" would be the first file on a disk that takes small letters for capitals.
    ['/out/3-Song.wav', { start: 5, length: 4 }],
    ['/out/4-Song.wav', { start: 6, length: 6 }],
  ]);
  expect(beside.map(({ file, srcIn }) => [file, srcIn])).toEqual([
    ['/out/2-song.wav', 0],
    ['/film/C0001.MP4', 4],
    ['/out/3-Song.wav', 0],
    ['/out/3-Song.wav', 0],
    ['/out/4-Song.wav', 0],
  ]);
  expect(beside[4]).toMatchObject({ tlStart: 100, tlEnd: 104, speed: 1.5, name: 'kept' });
});

test('copied as it is, a file serves all its lanes', async () => {
  const copies: string[][] = [];
  const lanes = [lane('/a/song.mp3', 0, 10), lane('/a/song.mp3', 30, 4)];
  const beside = await copySongsBeside(lanes, '/out', {
    mkdir: async () => {},
    copy: async (...paths) => copies.push(paths),
  });
  expect(copies).toEqual([['/a/song.mp3', '/out/song.mp3']]);
  expect(beside.map(({ file, srcIn }) => [file, srcIn])).toEqual([
    ['/out/song.mp3', 0],
    ['/out/song.mp3', 30],
  ]);
});

test('sound that cannot be written whole leaves nothing', async () => {
  const folder = join(tmpdir(), `tovix-sounds-${process.pid}`);
  const convert = async (source: string, target: string) => {
    if (source === '/gone.mp3') throw new Error('Reconnect the source.');
    writeFileSync(target, 'sound');
  };
  const lanes = [lane('/a/song.mp3', 0, 10), lane('/gone.mp3', 0, 4)];
  await expect(copySongsBeside(lanes, folder, { convert })).rejects.toThrow('Reconnect');
  expect(existsSync(folder)).toBe(false);
});
