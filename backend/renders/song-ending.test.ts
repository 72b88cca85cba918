/*
 * Checks both halves of a song's ending: the analysis, called through its channel on a song made
 * for the test, and the rules that plan an ending, called directly with numbers or log lines.
 * Several cases stand just inside or outside a limit, so that a changed tolerance shows.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { buildSongEndPlan, parseTrailingSilence, resolvePlannedEnding } from './song-end-policy.ts';
import { songEndingChannels } from './song-ending-analysis.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;
const call = callerOf(app, songEndingChannels);

test('a song tells its pause and its silent end, once for all who ask', async () => {
  // The tone is silent from 5 to 6 and from 10 on, so a song of 12 has one pause and a tail of 2
  // seconds.
  const sound = '0.5*sin(2*PI*440*t)*(1-between(t,5,6))*(1-gte(t,10))';
  const args = ['-f', 'lavfi', '-i', `aevalsrc='${sound}':d=12`];
  const songPath = await makeMedia(folder, "Dana's: song.wav", ...args);
  const ask = (duration: number) => call('song-ending-analysis', { songPath, duration });
  const [ending, shared] = await Promise.all([ask(12), ask(12)]);
  expect(shared).toBe(ending);
  expect(ending.trailingSilence).toBeCloseTo(2, 2);
  expect(ending.silenceRanges.length).toBe(2);
  expect(ending.silenceRanges[0]?.start).toBeCloseTo(5, 2);
  expect(ending.silenceRanges[0]?.end).toBeCloseTo(6, 2);
  expect(ending.silenceRanges[1]?.end).toBe(12);

  // With nowhere to search, FFmpeg cannot be started: the remembered 12 still answers, while 9 is
  // another key and needs a run.
  vi.stubEnv('PATH', '');
  expect(await ask(12)).toBe(ending);
  await expect(ask(9)).rejects.toThrow('ENOENT');
  vi.unstubAllEnvs();
  // The failed run was not kept as the answer for 9. Only 9 seconds are heard, and the pause ends
  // at 6, too early for a tail.
  expect((await ask(9)).trailingSilence).toBe(0);
});

test.each([
  ['song.mp3', 10, 'Choose a song first'],
  [join(folder, 'gone.mp3'), 10, 'ENOENT'],
  [join(folder, 'text.mp3'), 0, 'Invalid song duration'],
  [join(folder, 'text.mp3'), 10, 'Could not read the song ending'],
])('%s over %s s: %s', async (songPath, duration, message) => {
  writeFileSync(join(folder, 'text.mp3'), 'no song');
  await expect(call('song-ending-analysis', { songPath, duration })).rejects.toThrow(message);
});

// The tolerance is 0.12: with 10 seconds heard, an end at 9.9 lies past 9.88 and makes a tail from
// 8 on, one at 9.8 does not.
test.each([
  ['silence_start: 3 \n silence_end: 4 \n silence_start: 8.25', 1.75],
  ['silence_start: 8\nsilence_end: 9.9', 2],
  ['silence_start: 8\nsilence_end: 9.8', 0],
  ['silence_start: -0.01\nsilence_end: 10', 0],
  ['', 0],
])('the log %j ends in %s s of silence', (log, silence) => {
  expect(parseTrailingSilence(log, 10)).toBe(silence);
});

// Cuts begin at 0, 4, 8 and 12. A tail of 2 ends the sound at 14, and the last cut between 10 and
// 13.5 is 12; a tail of 15.8 leaves 0.2 of sound, too little for half a second of black.
test.each([
  [2, { audioEnd: 14, videoEnd: 12, outputEnd: 14.5, trimAudio: true, postSilence: 0.5 }],
  [0.8, { audioEnd: 16, videoEnd: 12, outputEnd: 16, trimAudio: false, postSilence: 0 }],
  [9, { audioEnd: 7, videoEnd: 4, outputEnd: 7.5, trimAudio: true, postSilence: 0.5 }],
  [15.8, null],
])('a tail of %s s plans the ending', (trailingSilence, plan) => {
  const song = { cutDurations: [4, 4, 4, 4], totalDuration: 16, trailingSilence };
  expect(buildSongEndPlan(song)).toEqual(plan);
});

const saved = { schema: 1, fps: 25, video_end: 6, audio_end: 7, output_end: 7.5 };
const cuts = [{ dur: 2 }, { dur: 2 }, { dur: 2 }];
const mismatch = 'The film cuts do not match the planned ending. Rebuild the song map.';
const joins = (start: unknown, end: unknown) => ({ join_blackouts: [{ start, end }] });

test('a film without a saved ending keeps its cuts, a matching one gets its plan', () => {
  const plan = { videoEnd: 6, audioEnd: 7, outputEnd: 7.5, pauses: [] };
  expect(resolvePlannedEnding(null, cuts)).toBeNull();
  expect(resolvePlannedEnding({ ...saved, video_end: 6.01 }, cuts)?.videoEnd).toBe(6.01);
  expect(resolvePlannedEnding({ ...saved, join_blackouts: [] }, cuts)).toEqual(plan);
});

test.each([
  ['the frames that begin within it', [1.01, 1.21], { start: 26, end: 31 }],
  ['on to a cut that comes shortly after', [1.5, 1.81], { start: 38, end: 50 }],
  ['no longer where a shot comes back for a while', [2.5, 3.2], { start: 63, end: 80 }],
])('a pause of the song is black for %s', (_, [start, end], pause) => {
  const plan = resolvePlannedEnding({ ...saved, ...joins(start, end) }, cuts);
  expect(plan?.pauses).toEqual([pause]);
});

test.each([
  [{ schema: '1' }, cuts, mismatch],
  [{ fps: 24 }, cuts, mismatch],
  [{ video_end: 6.03 }, cuts, mismatch],
  [{ audio_end: 5 }, cuts, mismatch],
  [{}, [...cuts, { dur: 0.01 }], mismatch],
  [joins(5, 6.5), cuts, 'Invalid song join silence'],
  [joins(2, 2), cuts, 'Invalid song join silence'],
  [joins('1', 2), cuts, 'Invalid song join silence'],
])('an ending with %j is refused', (change, cuts, message) => {
  expect(() => resolvePlannedEnding({ ...saved, ...change }, cuts)).toThrow(message);
});
