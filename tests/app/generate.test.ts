/*
 * Sends ten tagged colour clips and a song through the application and checks the rendered film
 * against the plan saved with it. The saved film supplies the slots and the picked files, and the
 * movie file supplies the shots that were really cut. Both must agree before the starts of the
 * slots are measured against the beat.
 */
import { basename } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { type Stage, setStage, signIn, until } from './harness.ts';

const SONG_SECONDS = 16;
const CLIP_SECONDS = 5;

let stage: Stage;
let page: Page;
let clips: string[];
let song: string;

beforeAll(async () => {
  stage = await setStage();
  const [app, ...media] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, 10, { seconds: CLIP_SECONDS, fps: 50 }),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: SONG_SECONDS }),
  ]);
  [clips, song] = media;
  page = app.page;
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

test('tagged clips and a song become a film whose cuts lie on the beat', async () => {
  // The measured length sets the trim and the sections, so that they span the real file. At 16
  // seconds, outdoor runs from 0 to 8 and party from 8 to 16, with the clips tagged in turn, five
  // each.
  const asked = await page.evaluate((path) => window.desktopBridge?.probeDurations([path]), song);
  const duration = asked?.durationsByPath[song] ?? SONG_SECONDS;
  const ids = ['outdoor', 'party'];
  await openFilm(page, {
    projectId: 'proj_road',
    stepIndex: 3,
    stepOrderVersion: 1,
    songs: [{ path: song, name: 'First dance', duration, trimEnd: duration }],
    files: clips.map((path, index) => ({
      path,
      name: basename(path),
      duration: CLIP_SECONDS,
      tag: ids[index % 2],
    })),
    sections: ids.map((id, index) => ({
      id,
      label: id,
      start: (duration * index) / 2,
      end: (duration * (index + 1)) / 2,
    })),
  });
  const generate = page.getByRole('button', { name: 'Generate', exact: true });
  await generate.waitFor();
  // The footage is looked through first; until then Generate stays where it is.
  await until(
    async () => {
      // A click that comes to nothing is ignored, since the next round tries again. The loop ends
      // only when the saved film names a job.
      if (await generate.isVisible()) await generate.click({ timeout: 2000 }).catch(() => {});
      await page.waitForTimeout(1000);
      return (await savedFilm(page)).cloudJobId;
    },
    'the job',
    200_000,
  );
  await page.getByText('FINAL CUTS').waitFor({ timeout: 200_000 });

  const film = await until(async () => {
    const saved = await savedFilm(page);
    return saved.drafts?.length ? saved : null;
  }, 'the saved round');
  const [round] = film.drafts ?? [];
  const slots = film.review?.song_contract?.slots ?? [];
  // With no slots at all, both checks below would pass without having compared anything.
  expect(slots.length).toBeGreaterThan(3);
  const shots = await readColourShots(round?.moviePath ?? '');
  // Seconds become frames at 25 a second: a slot from 2 to 4 must be a shot from 50 to 100. A
  // missing pick gives clip -1. Shots after the last slot are left out.
  expect(shots.slice(0, slots.length)).toEqual(
    slots.map(({ start, end }, index) => ({
      clip: clips.indexOf(round?.picks?.[index]?.file ?? ''),
      from: Math.round(start * 25),
      to: Math.round(end * 25),
    })),
  );
  // At 120 bpm a beat lasts half a second, so start * 2 counts beats. A start at 3.02 gives 6.04
  // and passes; 3.1 gives 6.2 and fails. The tolerance is a tenth of a beat, 50 ms.
  for (const { start } of slots)
    expect(Math.abs(start * 2 - Math.round(start * 2))).toBeLessThan(0.1);
}, 500_000);
