/*
 * Hands every reader of uploaded media two files that are no media of their kind: a playlist that
 * points to another file, and one without end. Both have to be refused, the first for what it
 * refers to and the second for the time it takes.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { inTime, makeEndlessFile } from '../tests/support/endless-file.ts';
import { makeMedia, tone, video } from '../tests/support/media.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { watch } from './footage/watching.ts';
import { readSheet } from './scans/contact-sheets.ts';
import { transcribe } from './scans/speech.ts';
import { listen } from './songs/listening.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-uploads-'));
afterAll(() => removeFolder(folder));
const playlist = join(folder, 'playlist');
const endless = join(folder, 'endless');

beforeAll(async () => {
  const other = await makeMedia(folder, 'of-another-account.ts', ...tone(2), ...video(2));
  // Real, playable media, so the playlist cannot fail merely because its target is missing or
  // broken.
  const head = '#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n';
  writeFileSync(playlist, `${head}${other}\n#EXT-X-ENDLIST\n`);
  makeEndlessFile(endless);
});

test.each<[string, (path: string, signal: AbortSignal) => Promise<unknown>]>([
  ['a clip', watch],
  ['a song', listen],
  ['a contact sheet', readSheet],
  ['a sound reel', transcribe],
])('%s that is none brings in no other file and ends in time', async (_what, read) => {
  // Nothing keeps the controller, so this signal never fires and cannot be what ends a reader.
  const { signal } = new AbortController();
  await expect(read(playlist, signal)).rejects.toThrow(/whitelist/i);
  await expect(inTime(() => read(endless, signal))).rejects.toThrow('took too long');
});
