import { execFileSync } from 'node:child_process';
import { rmSync } from 'node:fs';
import { basename } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow } from '../../common/films/review.ts';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import type { BoardFeedback } from '../../ui/board/model/board-feedback.ts';
import { askService } from '../support/ask-service.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { makeReadyFilm } from '../support/ready-film.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

const SONG_SECONDS = 16;
const CLIP_SECONDS = 5;

let stage: Stage;
let app: RunningApplication;
let page: Page;
let clips: string[];
let songs: string[];

const launch = async () => {
  app = await stage.launch();
  ({ page } = app);
};

beforeAll(async () => {
  stage = await setStage();
  [, clips, ...songs] = await Promise.all([
    launch(),
    makeColourClips(stage.folder, 3, { seconds: CLIP_SECONDS, fps: 50, hasSound: true }),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: SONG_SECONDS }),
    makeSong(stage.folder, 'Last dance.mp3', { bpm: 120, seconds: SONG_SECONDS, key: 5 }),
  ]);
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);

const songOf = (path = '') => ({
  ...{ path, name: basename(path), duration: SONG_SECONDS, trimEnd: SONG_SECONDS },
});

/** The application ends and begins again; the film that was open is opened from its project. */
const restart = async () => {
  const { projectId } = await savedFilm(page);
  await app.close();
  await launch();
  // A start puts an empty film in the place of the last one before it shows anything.
  await button('Account').waitFor();
  const film = await until(async () => {
    const load = (id: string) => window.tovixProjectStorage.loadProject(id);
    return (await page.evaluate(load, projectId ?? ''))?.flow;
  }, 'the film’s project');
  await openFilm(page, film);
  await button('Rounds').waitFor();
};

/** Of a film that has so many rounds. */
const roundsOf = (count: number) =>
  until(async () => {
    const { drafts } = await savedFilm(page);
    return drafts?.length === count ? drafts : null;
  }, `${count} rounds`);

const generate = async (count: number) => {
  await button('GENERATE').click();
  return roundsOf(count);
};

/** Three shots, of which the second is heard. */
const heardFilm = (): StoredFlow => {
  const spans = [{ id: 'party', label: 'Party', start: 0, end: 3 }];
  const selections = clips.map((path, index): BoardRow => {
    const file = basename(path);
    const live_audio = { event_at: 1.2, event_end: 1.8, safe_start: 0, safe_end: CLIP_SECONDS };
    return {
      ...{ section_rank: index + 1, key: `${file}@1.000`, file, section_id: 'party' },
      ...{ start: 1, end: 3, ...(index === 1 && { live_audio }) },
    };
  });
  return {
    ...{ projectId: 'proj_heard', cloudJobId: 'job_heard', stepIndex: 4, stepOrderVersion: 1 },
    songs: [songOf(songs[0])],
    files: clips.map((path) => ({
      ...{ path, name: basename(path), cloudName: basename(path), duration: CLIP_SECONDS },
    })),
    sections: spans,
    review: {
      selections,
      tovix_edit: { order: [1, 2, 3] },
      song_contract: {
        slots: [0, 1, 2].map((start) => ({
          ...{ section: 'party', start, end: start + 1, kind: 'half' as const },
        })),
        content_sections: spans,
        song_ending: { schema: 1, fps: 25, video_end: 3, audio_end: 3.5, output_end: 4 },
      },
    },
  };
};

/** Each of its pictures and all of its sound. */
const contentOf = (film = ''): string =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', film, '-f', 'md5', '-'], { encoding: 'utf8' });

test('three rounds outlive the application, and a lost one is made again as it was', async () => {
  await openFilm(page, heardFilm());
  await button('GENERATE').waitFor();
  await roundsOf(1);
  await button('GENERATE').press('Enter');
  await roundsOf(2);
  // Disabled meanwhile, it would have lost the keyboard to the page.
  expect(await page.locator('.vel-generatebtn:focus').count()).toBe(1);
  const made = await generate(3);
  const [first] = made;
  const content = contentOf(first?.moviePath);
  // By now the film has another song.
  await openFilm(page, { ...(await savedFilm(page)), songs: [songOf(songs[1])], musicBed: null });
  await button('Rounds').waitFor();
  await restart();
  expect((await savedFilm(page)).drafts?.map(({ moviePath }) => moviePath)).toEqual(
    made.map(({ moviePath }) => moviePath),
  );

  rmSync(first?.moviePath ?? '');
  await button('Rounds').click();
  await page.locator('.vel-dockround').filter({ hasText: 'Round 1' }).click();
  const again = await until(async () => {
    const round = (await savedFilm(page)).drafts?.[0];
    return round?.movieAvailable ? round : null;
  }, 'the lost film');
  expect(contentOf(again.moviePath)).toBe(content);

  // Chosen again it goes, and comes back.
  const monitor = page.getByRole('complementary', { name: 'Monitor' });
  const chosen = page.locator('.vel-dockround').filter({ hasText: 'Round 1' });
  await chosen.click();
  await monitor.waitFor({ state: 'hidden' });
  // Lost once more, it gets the place that it had.
  rmSync(again.moviePath ?? '');
  await chosen.click();
  const film = monitor.locator('video');
  await until(
    async () =>
      (await film.count()) > 0 &&
      film.evaluate((video) => 'videoWidth' in video && video.videoWidth),
    'the film in the monitor',
  );
  // The cuts for the other song come by themselves, and are a step of their own to take back.
  await until(async () => {
    const { songs: own, boardPlanInput } = await savedFilm(page);
    return own?.[0]?.path && boardPlanInput?.includes(own[0].path);
  }, 'the cuts for the other song');
  await page.getByRole('button', { name: 'Remove this round' }).last().press('Enter');
  await roundsOf(2);
  // The keyboard goes on from the round that is left, not from the top of the window.
  await expect.poll(() => page.locator('.vel-dockround:focus').count()).toBe(1);
  await page.keyboard.press('Control+z');
  await roundsOf(3);

  const listed = page.locator('.vel-dockround');
  const order = () => listed.locator('b').allTextContents();
  const [top = '', ...others] = await order();
  const [from, to] = [await listed.first().boundingBox(), await listed.last().boundingBox()];
  if (!from || !to) throw new Error('No rounds');
  await page.mouse.move(from.x + 120, from.y + 10);
  await page.mouse.down();
  await page.mouse.move(to.x + 120, to.y + 20, { steps: 6 });
  await page.mouse.up();
  await expect.poll(order).toEqual([...others, top]);
  expect(await page.locator('.vel-dockround[style*="translate"]').count()).toBe(0);

  // Space plays what was clicked, and presses what a dialog asks.
  const isPlaying = () => film.evaluate((video) => 'paused' in video && !video.paused);
  const address = () => film.evaluate((video) => 'src' in video && video.src);
  const last = await address();
  await listed.filter({ hasText: 'Round 2' }).click();
  await until(async () => (await address()) !== last, 'the next round');
  // On a busy computer it would be over before the next key.
  await film.evaluate((video) => Object.assign(video, { loop: true }));
  await page.keyboard.press('Space');
  await until(isPlaying, 'the round to play');
  await page.keyboard.press('Space');
  await button('New project').click();
  await page.keyboard.press('Space');
  await page.getByRole('dialog', { name: 'New project' }).waitFor({ state: 'hidden' });
  expect(await isPlaying()).toBe(false);
});

/** The first round as the service proposes it; answers its clips. */
const proposeFilm = async () => {
  await openFilm(page, await makeReadyFilm(stage.folder, 'proj_revised', { clips: 10 }));
  await button('Generate').click();
  await button('GENERATE').waitFor();
  const [round] = await roundsOf(1);
  return round?.picks?.map(({ name }) => name) ?? [];
};

test('a round is revised in words, and the service learns of each edit once', async () => {
  const shots = await proposeFilm();
  const notes = page.getByRole('textbox', { name: 'Requested changes' });
  const revise = async (text: string) => {
    await notes.fill(text);
    await button('GENERATE').click();
  };

  await button('Revisions').click();
  // Eight pictures are two too many; each can be taken back from the text box.
  const picture = { name: 'still.png', mimeType: 'image/png', buffer: Buffer.from('a picture') };
  await page.locator('input[type="file"]').setInputFiles(Array.from({ length: 8 }, () => picture));
  await page.getByRole('alert').getByText('Up to 6 images, 8 MB each.').waitFor();
  const pictures = page.getByRole('button', { name: 'Open still.png' });
  expect(await pictures.count()).toBe(6);
  await notes.focus();
  for (let step = 0; step < 6; step++) await page.keyboard.press('Control+z');
  expect(await pictures.count()).toBe(0);
  // One that is long in coming joins the words that were written meanwhile.
  await page.evaluate(() => {
    const { readAsDataURL } = FileReader.prototype;
    FileReader.prototype.readAsDataURL = function (file) {
      addEventListener('keyup', () => readAsDataURL.call(this, file), { once: true });
    };
  });
  await page.locator('input[type="file"]').setInputFiles(picture);
  await button('Revisions').click();
  await button('Revisions').click();
  await notes.fill('More snow');
  await notes.press('Shift');
  await pictures.waitFor();
  expect(await notes.inputValue()).toBe('More snow');
  await button('Remove still.png').click();
  await control('hold', { work: 'revisions' });
  await revise('Another first shot. More unicorns.');
  await page.getByText('Changes sent.').waitFor();
  // The page is gone before the answer is there; the notes are not.
  await page.reload();
  await button('Revisions').click();
  expect(await notes.inputValue()).toBe('Another first shot. More unicorns.');
  await control('release', { work: 'revisions' });
  const [, revised] = await generate(2);
  const names = revised?.picks?.map(({ name }) => name) ?? [];
  expect(names[0]).not.toBe(shots[0]);
  expect(names.slice(1)).toEqual(shots.slice(1));
  const report = page.getByRole('list', { name: 'Correction results' });
  expect(await report.getByRole('listitem').allTextContents()).toEqual([
    expect.stringMatching(/^More unicorns\./),
  ]);

  await revise('Only unicorns.');
  await report.getByText('Only unicorns.').waitFor();
  expect((await savedFilm(page)).drafts).toHaveLength(2);
  expect(await notes.inputValue()).toBe('Only unicorns.');

  // What became of the proposal is told, after days offline too, and not twice.
  const { cloudJobId } = await savedFilm(page);
  const accepted = async () => {
    const { feedback = [] } = await control(`jobs/${cloudJobId}`);
    return feedback.filter((told: BoardFeedback) => told.accepted).length;
  };
  await until(async () => (await accepted()) === 2, 'both rounds to be told');
  await control('answers', { path: '*/board-feedback', drop: true, times: 1000 });
  await notes.fill('');
  await generate(3);
  await restart();
  expect(await accepted()).toBe(2);
  await control('release', { path: '*/board-feedback' });
  await restart();
  await until(async () => (await accepted()) === 3, 'the third round to be told');
  await restart();
  await page.waitForTimeout(1000);
  expect(await accepted()).toBe(3);
});
