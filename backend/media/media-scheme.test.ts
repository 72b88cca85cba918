/*
 * Calls the scheme handler directly on files in a temporary folder and compares status, headers
 * and bytes with the known content. Films and songs are tried with the same kinds of range because
 * they are parsed by different rules: a film forgives malformed ranges that a song refuses with
 * 416. The last test counts open file descriptors to see that abandoned songs are closed.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createMediaScheme } from './media-scheme.ts';
import { mediaUrl } from './serve-safe.ts';

/**
 * The space and the # have to survive the way into an address and back to a path.
 */
const folder = mkdtempSync(join(tmpdir(), 'media scheme #'));
afterAll(() => removeFolder(folder));

/**
 * The pattern repeats every 251 bytes, which does not divide 65,536, so a piece read one step too
 * early or late would not match.
 */
const content = Buffer.from(Array.from({ length: 200_000 }, (_, index) => index % 251));
for (const name of ['film.MP4', 'song.mp3', 'secret.env', '.mp4'])
  writeFileSync(join(folder, name), content);
writeFileSync(join(folder, 'empty.mp3'), '');

const used: string[] = [];
const serve = createMediaScheme((file) => used.push(file));
const get = async (name: string, range?: string, method = 'GET') => {
  const { status, headers, body } = await serve({
    url: mediaUrl(join(folder, name)),
    method,
    headers: range === undefined ? {} : { range },
    signal: new AbortController().signal,
  });
  const bytes = body && typeof body !== 'string' ? await buffer(body as Readable) : null;
  return { status, headers, bytes };
};

// The last 65,536 of 200,000 bytes start at 134,464. Of several ranges a film gets the first, and
// an unknown unit gets the whole film, still with status 206.
test.each([
  // A player looks for the film's index at its end.
  ['film.MP4', 'bytes=-65536', 206, 134_464, 199_999],
  ['film.MP4', 'bytes=0-', 206, 0, 199_999],
  ['film.MP4', 'bytes=199990-300000', 206, 199_990, 199_999],
  ['film.MP4', 'bytes=0-10,20-30', 206, 0, 10],
  ['film.MP4', 'items=3', 206, 0, 199_999],
  ['song.mp3', 'bytes=70000-', 206, 70_000, 199_999],
  ['song.mp3', 'bytes=-5', 206, 199_995, 199_999],
] as const)('%s answers %s', async (name, range, status, start, end) => {
  const answer = await get(name, range);
  expect(answer.status).toBe(status);
  expect(answer.headers?.['Content-Range']).toBe(`bytes ${start}-${end}/200000`);
  expect(answer.bytes?.equals(content.subarray(start, end + 1))).toBe(true);
});

test.each([
  ['film.MP4', 'bytes=5-2'],
  ['film.MP4', 'bytes=-0'],
  ['film.MP4', 'bytes=200000-'],
  ['song.mp3', 'bytes=-0'],
  ['song.mp3', 'bytes=0-10,20-30'],
  ['song.mp3', 'items=3'],
  ['song.mp3', 'bytes=-'],
  ['empty.mp3', 'bytes=0-'],
])('%s has nothing for %s', async (name, range) => {
  const answer = await get(name, range);
  expect(answer.status).toBe(416);
  expect(answer.headers?.['Content-Range']).toMatch(/^bytes \*\/\d+$/);
});

test('whole files, headers alone, and what is never served', async () => {
  expect((await get('song.mp3')).bytes?.equals(content)).toBe(true);
  expect(await get('song.mp3', undefined, 'HEAD')).toMatchObject({ status: 200, bytes: null });
  expect(await get('empty.mp3')).toMatchObject({ status: 200, bytes: null });
  expect((await get('secret.env')).status).toBe(403);
  expect((await get('.mp4')).status).toBe(403);
  expect((await get('gone.mov')).status).toBe(404);
  expect((await get('gone.txt')).status).toBe(403);
  expect(used).toContain(join(folder, 'film.MP4'));
});

test('players that give up at once leave no song open', async () => {
  // Lists the descriptors this process holds open, so it needs a system that has /dev/fd.
  const openFiles = () => readdirSync('/dev/fd').length;
  const before = openFiles();
  for (let player = 0; player < 20; player++) {
    const { body } = await serve({
      url: mediaUrl(join(folder, 'song.mp3')),
      method: 'GET',
      headers: {},
      signal: AbortSignal.abort(),
    });
    (body as Readable).destroy();
  }
  // Handles close a little later, hence the polling; a margin of 10 still catches 20 songs left
  // open.
  await expect.poll(openFiles).toBeLessThan(before + 10);
});
