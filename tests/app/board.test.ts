import { basename } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow } from '../../common/films/review.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { longestPageTask } from '../support/page-tasks.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

const CLIPS = 12;
const CLIP_SECONDS = 5;

let stage: Stage;
let page: Page;
let clips: string[];
let song: string;

beforeAll(async () => {
  stage = await setStage();
  const [app, ...media] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, CLIPS, { seconds: CLIP_SECONDS }),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 70 }),
  ]);
  [clips, song] = media;
  page = app.page;
  await page.setViewportSize({ width: 1440, height: 900 });
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const button = (name: string) => page.getByRole('button', { name, exact: true });

/** A film of short shots, each of the next clip, in sections of so many shots. */
const filmOf = (job: string, counts: Record<string, number>): StoredFlow => {
  const sections = Object.keys(counts);
  const files = clips.map((path) => ({
    path,
    name: basename(path),
    cloudName: basename(path),
    duration: CLIP_SECONDS,
  }));
  let end = 0;
  const slots = sections.flatMap((section) =>
    Array.from({ length: counts[section] ?? 0 }, (_, index) => {
      const start = end;
      end += index % 3 === 0 ? 0.7 : 0.5;
      return { section, start, end, kind: 'half' as const };
    }),
  );
  const selections = slots.map(({ section }, index): BoardRow => {
    const file = basename(clips[index % CLIPS] ?? '');
    const start = 0.1 * Math.floor(index / CLIPS);
    const key = `${file}@${start.toFixed(3)}`;
    return { section_rank: index + 1, key, file, section_id: section, start, end: start + 2 };
  });
  const spans = sections.map((id) => {
    const own = slots.filter(({ section }) => section === id);
    return { id, label: id, start: own[0]?.start ?? 0, end: own.at(-1)?.end ?? 0 };
  });
  return {
    projectId: `proj_${job}`,
    stepIndex: 4,
    stepOrderVersion: 1,
    cloudJobId: `job_${job}`,
    songs: [{ path: song, name: 'First dance', duration: 70, trimEnd: 70 }],
    files,
    sections: spans,
    review: {
      selections,
      tovix_edit: { order: selections.map(({ section_rank }) => Number(section_rank)) },
      song_contract: {
        slots,
        content_sections: spans,
        song_ending: {
          schema: 1,
          fps: 25,
          video_end: end,
          audio_end: end + 0.5,
          output_end: end + 1,
        },
      },
    },
  };
};

const frame = (seconds: number) => Math.round(seconds * 25);

test('a review becomes a film by itself, with every cut on its frame, and it plays', async () => {
  const film = filmOf('small', { outdoor: 5, party: 4 });
  await openFilm(page, film);
  await button('GENERATE').waitFor({ timeout: 100_000 });
  const { drafts } = await until(async () => {
    const saved = await savedFilm(page);
    return saved.drafts?.length ? saved : null;
  }, 'the saved round');
  const shots = await readColourShots(drafts?.[0]?.moviePath ?? '');
  const planned = film.review?.song_contract?.slots.map(({ start, end }, clip) => ({
    clip,
    from: frame(start),
    to: frame(end),
  }));
  expect(shots.slice(0, planned?.length)).toEqual(planned);

  // The monitor plays it, and the board frames the shot that is seen.
  await button('Open outdoor').click();
  await page.keyboard.press('Space');
  const playing = await until(
    () =>
      page.locator('.vel-boardtile:has(.vel-film-playhead:not([hidden]))').getAttribute('title'),
    'the playing shot',
  );
  expect(clips.map((path) => basename(path))).toContain(playing);
  await page.keyboard.press('Space');
  expect(await page.locator('video').evaluate((video: HTMLVideoElement) => video.paused)).toBe(
    true,
  );

  await page.evaluate(() => sessionStorage.setItem('tovix.resume.product.v1', 'veloran'));
  await page.reload();
  await button('Close outdoor').waitFor();
  expect((await savedFilm(page)).drafts).toHaveLength(1);
});

test('a board of 120 shots and 300 reserves is moved without a stutter', async () => {
  const film = filmOf('large', { outdoor: 60, party: 60 });
  const reserves = Array.from({ length: 300 }, (_, index) => {
    const file = basename(clips[index % CLIPS] ?? '');
    // The film's own moments would not be shown beside it as well.
    const start = 0.05 + 0.1 * Math.floor(index / CLIPS);
    const row: BoardRow = { key: `reserve ${index}`, file, section_id: 'outdoor', start };
    return { row: { ...row, section_rank: 1000 + index, end: start + 2 }, forPrimary: null };
  });
  const moviePath = clips[0] ?? '';
  await openFilm(page, {
    ...film,
    drafts: [{ round: 1, moviePath, picks: [], total: 60, createdAt: '' }],
    boardEdits: {
      reserveShelves: { outdoor: reserves },
      roundSlots: film.review?.song_contract?.slots,
      activeRoundPath: moviePath,
    },
  });
  await button('Open outdoor').click();
  await page.getByTitle('Reserves for this section').click();
  await until(async () => (await page.locator('.vel-boardtile').count()) === 360, 'all tiles');

  const wander = async () => {
    await page.mouse.move(300, 500);
    for (let step = 0; step < 30; step++) await page.mouse.wheel(step % 2 ? 40 : -30, 25);
    await page.keyboard.down('Control');
    for (let step = 0; step < 20; step++) await page.mouse.wheel(0, step < 10 ? 12 : -12);
    await page.keyboard.up('Control');
  };
  await wander();
  expect(await longestPageTask(page, wander)).toBeLessThan(50);
});
