/*
 * Checks that the placing of songs and the sharing of film time between sections agree. Two short
 * generated songs are made once for the file; each case changes a few settings, runs
 * readSoundtrack on them and hands the result to readSections. The expected pair holds the rounded
 * starts of the songs and of the second section.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeSong } from '../../../scripts/sample/song.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { type Job, uploadKey } from '../../jobs/job.ts';
import type { Files } from '../../storage/files.ts';
import { readSections } from './section-clips.ts';
import { readSoundtrack } from './soundtrack.ts';

let folder: string;
let paths: string[];
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tovix-soundtrack-'));
  paths = await Promise.all([
    makeSong(folder, 'first.wav', { bpm: 124, seconds: 6 }),
    makeSong(folder, 'second.wav', { bpm: 142, seconds: 4 }),
  ]);
});
afterAll(() => removeFolder(folder));

// The songs last 6 and 4 seconds and the two sections share equally. With a crossfade of 2 the
// second song starts at 4, the music ends at 8, and party starts halfway, at 4.
test.each<[string, object, [at: number[], party: number]]>([
  ['after each other, as jobs of older versions', { crossfadeDuration: 2 }, [[0, 4], 4]],
  ['together, where the user laid them', { songsPlaced: true }, [[0, 0], 3]],
  ['without one that is off', { song1Enabled: false, song2StartTime: 2 }, [[2], 4]],
])('songs are heard %s, and their sections share them', async (_how, told, expected) => {
  const sections = { preparation: ['A.mp4'], party: ['A.mp4'] };
  const job = {
    id: 'job_1',
    uploads: ['A.mp4', 'first.wav', 'second.wav'].map((filename) => ({ filename, size: 1 })),
    settings: {
      ...{ songFilename: 'first.wav', song2Filename: 'second.wav', ...told },
      ...{ sectionOrder: Object.keys(sections), sectionClips: sections },
    },
  } as unknown as Job;
  // Place 0 is the clip, so upload places 1 and 2 map to the two song files.
  const path = (key: string) =>
    paths[[1, 2].findIndex((place) => key === uploadKey(job.id, place))];
  const music = await readSoundtrack(job, { path } as Files, new AbortController().signal);
  const [preparation, party] = readSections(job, music);
  expect([music.songs.map(({ at }) => Math.round(at)), Math.round(party?.start ?? 0)]).toEqual(
    expected,
  );
  expect(preparation?.start).toBe(0);
});
