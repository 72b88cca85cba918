/*
 * Walks the whole road from songs and footage to a finished film, then measures the film itself.
 * Clips are coloured, so the picture tells which clip is shown from which frame to which. This is
 * compared with the cuts in the saved review, and the sound with the saved music. A second round
 * with one song less shows that a new film follows the changed music.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { COLOUR_DAY, makeColourDay, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { askService } from '../support/ask-service.ts';
import { watchBlockingCalls } from '../support/blocking-calls.ts';
import { type SavedFilm, savedFilm } from '../support/open-film.ts';
import { generateFilm, walkToTags } from '../support/walk-road.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

const run = promisify(execFile);

const CLIPS_EACH = 3;
/** Two beats a second. */
const FIRST_SONG = { bpm: 120, seconds: 16.5 };
const FPS = 25;

let stage: Stage;
let page: Page;
let clips: string[];
let songs: string[];

beforeAll(async () => {
  stage = await setStage();
  const { folder } = stage;
  const [app, footage, ...music] = await Promise.all([
    stage.launch(),
    makeColourDay(folder, CLIPS_EACH),
    makeSong(folder, 'First dance.mp3', FIRST_SONG),
    makeSong(folder, 'Last dance.mp3', { bpm: 126, seconds: 15, key: 3 }),
  ]);
  page = app.page;
  clips = footage;
  songs = music;
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

/** Notes every progress that the page shows from now on, by what it is the progress of, and its titles. */
const watchProgress = () =>
  page.evaluate(() => {
    const seen: Record<string, number[]> = {};
    const titles = new Set<string | undefined>();
    const look = () => {
      titles.add(document.querySelector('.run-status h1')?.textContent);
      for (const bar of document.querySelectorAll('[role="progressbar"][aria-valuenow]')) {
        const name = bar.getAttribute('aria-label') ?? '';
        const value = Number(bar.getAttribute('aria-valuenow'));
        seen[name] ??= [];
        // Notes a value only when it differs from the last one, since the observer calls for every
        // change in the page.
        if (seen[name].at(-1) !== value) seen[name].push(value);
      }
    };
    new MutationObserver(look).observe(document, {
      subtree: true,
      childList: true,
      attributes: true,
    });
    // Kept on the window for the two readers below, so a reload in between would lose it.
    Object.assign(window, { seenProgress: seen, seenTitles: titles });
  });

const seenTitles = (): Promise<(string | undefined)[]> =>
  page.evaluate(() => [...(window as unknown as { seenTitles: Set<string> }).seenTitles]);

const seenProgress = (): Promise<Record<string, number[]>> =>
  page.evaluate(
    () => (window as unknown as { seenProgress: Record<string, number[]> }).seenProgress,
  );

const HEARD_RATE = 8000;

const samplesOf = async (file: string): Promise<Float32Array> => {
  const args = [
    '-v',
    'error',
    '-i',
    file,
    '-vn',
    '-ac',
    '1',
    '-ar',
    `${HEARD_RATE}`,
    '-f',
    'f32le',
  ];
  // Room for 64 MiB of output. At 8000 samples of 4 bytes that is about 35 minutes of sound.
  const options = { encoding: 'buffer' as const, maxBuffer: 2 ** 26 };
  const { stdout } = await run('ffmpeg', [...args, '-'], options);
  // The buffer from ffmpeg may start anywhere within a larger one. The copy has memory of its own
  // that starts at zero, as four-byte numbers need.
  return new Float32Array(new Uint8Array(stdout).buffer);
};

/** How alike two sounds are in each second, 1 for the same one at any loudness. */
const likeness = (one: Float32Array, other: Float32Array): number[] =>
  Array.from({ length: Math.floor(one.length / HEARD_RATE) }, (_, second) => {
    // Takes the same second out of both sounds; an incomplete last second is left out.
    const [a, b] = [one, other].map((samples) =>
      samples.subarray(second * HEARD_RATE, (second + 1) * HEARD_RATE),
    ) as [Float32Array, Float32Array];
    const product = (x: Float32Array, y: Float32Array) =>
      x.reduce((sum, value, index) => sum + value * (y[index] ?? 0), 0);
    // Dividing by both strengths cancels the loudness: for a sound and its double it is 2 over the
    // root of 1 times 4, so 1. Two silent parts give NaN, which fails the check that uses it.
    return product(a, b) / Math.sqrt(product(a, a) * product(b, b));
  });

/** The last round shows what its cuts say, each of the part of the day that its place belongs to. */
const expectStory = async ({ drafts, review }: SavedFilm): Promise<void> => {
  const round = drafts?.at(-1);
  const slots = review?.song_contract?.slots ?? [];
  // Whatever the film shows after its last slot is not compared.
  const shots = (await readColourShots(round?.moviePath ?? '')).slice(0, slots.length);
  // Seconds become frames: a slot from 2 to 3.6 must show its clip from frame 50 to 90.
  expect(shots).toEqual(
    slots.map(({ start, end }, index) => ({
      clip: clips.indexOf(round?.picks?.[index]?.file ?? ''),
      from: Math.round(start * FPS),
      to: Math.round(end * FPS),
    })),
  );
  const parts = Object.keys(COLOUR_DAY);
  // Clips lie in the order of the day, three for each part, so clip 7 belongs to the third part.
  expect(shots.map(({ clip }) => parts[Math.floor(clip / CLIPS_EACH)])).toEqual(
    slots.map(({ section }) => section),
  );
};

test('two songs and some footage become a film that plays, cut on the beat', async () => {
  const control = (path: string, body: unknown) =>
    askService(`${stage.service.address}/control/${path}`, body);

  const clicks = await walkToTags(stage, page, { songs, clips });
  await watchProgress();
  const blockingCalls = await watchBlockingCalls(page);
  // Holds the work halfway, so that the page has to show a state in between before it is released.
  await control('hold', { work: 'jobs', progress: 50 });
  await generateFilm(page);
  await page.getByText('Understanding every moment…').waitFor();
  await control('release', { work: 'jobs' });
  const film = await until(async () => {
    const saved = await savedFilm(page);
    return saved.drafts?.length ? saved : null;
  }, 'Round 1');
  const progress = await seenProgress();
  for (const name of ['Footage upload progress', 'Round 1 render progress']) {
    const shown = progress[name] ?? [];
    // More than one value means that the bar moved; equal to its sorted copy means that it never
    // went back.
    expect(new Set(shown).size, name).toBeGreaterThan(1);
    expect(shown, name).toEqual(shown.toSorted((a, b) => a - b));
  }
  await page.getByText('FINAL CUTS').waitFor();
  // For a moment the finished film was offered to be made.
  expect(await seenTitles()).not.toContain('Ready to build your board');

  await page.keyboard.press('Space');
  await until(
    () =>
      page.evaluate(() =>
        [...document.querySelectorAll('video')].some(
          ({ paused, currentTime, videoWidth }) => !paused && currentTime > 0.5 && videoWidth > 0,
        ),
      ),
    'the film to play',
  );
  expect(clicks + 1).toBeLessThan(10);
  expect(await blockingCalls()).toEqual([]);

  const movie = film.drafts?.[0]?.moviePath ?? '';
  const { slots = [], song_ending: ending } = film.review?.song_contract ?? {};
  await expectStory(film);
  // Leaves out cuts in the last quarter second of the first song, where the second one may already
  // set the beat.
  const inFirstSong = slots.filter(({ start }) => start < FIRST_SONG.seconds - 0.25);
  expect(inFirstSong.length).toBeGreaterThan(3);
  // With two beats a second, a start of 3.52 gives 7.04, which is 0.04 of a beat off. Up to a
  // tenth of a beat, 0.05 seconds, is let through.
  for (const { start } of inFirstSong)
    expect(Math.abs(start * 2 - Math.round(start * 2))).toBeLessThan(0.1);

  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', movie],
  ]);
  // One frame lasts 0.04 seconds at 25 a second, so the length must agree to within a frame.
  expect(Math.abs(Number(stdout) - (ending?.output_end ?? 0))).toBeLessThan(0.04);
  const [heard, played] = await Promise.all([movie, film.musicBed?.path ?? ''].map(samplesOf));
  const alike = likeness(heard as Float32Array, played as Float32Array);
  expect(alike.length).toBeGreaterThan(25);
  // The worst second counts, so one wrong passage cannot hide in a good average.
  expect(Math.min(...alike)).toBeGreaterThan(0.95);

  // The film follows its music, however soon its next round is asked for.
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('1 Song').click();
  await button('Remove song 2').click();
  // Goes on at once, without waiting for the new music to be ready.
  await button('5 Export').click();
  await button('GENERATE').click();
  const shorter = await until(async () => {
    const saved = await savedFilm(page);
    return saved.drafts?.[1] ? saved : null;
  }, 'Round 2');
  await expectStory(shorter);
  const { song_ending: sooner } = shorter.review?.song_contract ?? {};
  // With the second song gone, the music has to end where the first one does, at 16.5 seconds.
  expect(Math.abs((sooner?.audio_end ?? 0) - FIRST_SONG.seconds)).toBeLessThan(0.5);
});
