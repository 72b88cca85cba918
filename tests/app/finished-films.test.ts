/*
 * Follows media-pool films through the service and a real application window: interrupted, made
 * again after a kill, watched, opened in the Studio, or uploaded while another film is on screen.
 * The tests share the clips, the song and the running application, which the first test replaces
 * after killing it, so later tests go on in the window that it leaves. Hold, release and answers
 * steer the service, so that a passing state stays long enough to be looked at.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../scripts/sample/song.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { askService } from '../support/ask-service.ts';
import {
  devtoolsAddress,
  drivePage,
  ended,
  type RunningApplication,
  type Stage,
  setStage,
  signIn,
  until,
} from './harness.ts';

/**
 * Holding this path stops the HD export at 0 %, and releasing it lets the export go on.
 */
const PLAN = '/files/*/render-plan.json';

let stage: Stage;
let app: RunningApplication;
let clips: string[];
let song: string;

/** Two cards of one camera: their files have the same names. */
const fillCards = async (): Promise<string[]> => {
  const cards = ['card 1', 'card 2'].map((card) => join(stage.folder, 'Garden', card));
  for (const card of cards) mkdirSync(card, { recursive: true });
  const options = { seconds: 6, size: '1280x720' };
  const [first = '', second = ''] = cards;
  const own = await makeColourClips(first, 3, options);
  // The second card takes the colours after the first three, so equal file names still lead to
  // different pictures. Each of its files then gets the name of its counterpart: the first clip of
  // card 2 is called like the first clip of card 1.
  const others = await makeColourClips(second, 3, { ...options, after: 3 });
  const renamed = others.map((path, index) => join(second, basename(own[index] ?? path)));
  others.forEach((path, index) => {
    renameSync(path, renamed[index] ?? path);
  });
  return [...own, ...renamed];
};

beforeAll(async () => {
  stage = await setStage();
  [app, clips, song] = await Promise.all([
    stage.launch(),
    fillCards(),
    makeSong(stage.folder, 'First dance.mp3', { bpm: 120, seconds: 16 }),
  ]);
  await signIn(stage, app.page, 'editor@example.com');
});
afterAll(() => stage.remove());

const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);
/**
 * The page is read from app at each call, so these helpers follow the application when it is
 * started again.
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const seen = (text: string) => app.page.getByText(text).first().waitFor();

/**
 * Read from the disk and not through the page, so it also works while the application is dead.
 */
const savedProject = (): LegacyProject =>
  JSON.parse(readFileSync(join(stage.userData, 'saved_projects/proj_garden.json'), 'utf8'));

const deliveries = (): string[] => {
  const folder = join(stage.folder, 'Downloads/Tovix — highlights');
  return existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : [];
};
const hdFilm = () => deliveries().find((path) => /Highlights\.mp4$/.test(path));

/**
 * With six clips, the three of card 1 become the preparation and the three of card 2 the party.
 */
const saveGarden = (page: Page) =>
  page.evaluate((project) => window.desktopBridge?.saveProject('proj_garden', project), {
    name: 'Garden',
    mpClips: clips.map((path) => ({ path, name: basename(path) })),
    sectionOrder: ['preparation', 'party'],
    sections: { preparation: clips.slice(0, 3), party: clips.slice(3) },
    songPath: song,
  });

test('a media-pool film is made once, whatever interrupts it, and plays on in HD', async () => {
  await saveGarden(app.page);
  await app.page.reload();
  await button('Projects').click();
  await button('All projects').click();
  await app.page.getByRole('heading', { name: 'Garden' }).dblclick();
  await app.page.keyboard.type('Noa & Dan');
  await app.page.keyboard.press('Enter');
  await app.page.getByRole('button', { name: 'Open project Noa & Dan' }).click();
  await button('Generate Highlight').waitFor();
  // With its work held, the job cannot finish while the steps below leave the film, come back and
  // try to cancel it.
  await control('hold', { work: 'jobs' });
  await app.page.keyboard.press('Control+Enter');

  // Other weddings are within reach meanwhile.
  await seen('Upload complete');
  await button('Show projects').click();
  await button('Media Pool').click();

  // The service does not hear that it is to be cancelled: the film goes on.
  await control('answers', { path: '/jobs/*/cancel', times: 100 });
  await button('Watch progress').click();
  await button('Cancel').click();
  await seen('The job could not be cancelled.');
  // A cancel that failed must not be shown as done.
  expect(await app.page.getByText('Cancelled', { exact: true }).count()).toBe(0);
  await control('release', { work: 'jobs' });

  // Killed while the HD film is rendered.
  await until(() => deliveries().some((path) => path.endsWith('.mp4')), 'the render');
  app.process.kill('SIGKILL');
  await ended(app.process);
  // The render had already begun an .mp4 file, but not under the final name, so a half-made film
  // cannot be taken for a finished one.
  expect(hdFilm()).toBeUndefined();
  const [job] = await control('jobs');
  // The job's id has to be on the disk by now, since the next start has nothing else in this
  // project to find the service's film by.
  expect(savedProject()).toMatchObject({ name: 'Noa & Dan', cloudJobId: job.id });

  // The next start makes it anew, while the service's film is watched.
  await control('hold', { path: PLAN });
  app = await stage.launch();
  await button('Show projects').click();
  await app.page.getByRole('button', { name: 'Click to watch Noa & Dan' }).click();
  await seen('Exporting… 0%');
  const video = app.page.locator('.watch-film video');
  // Takes the player's state in one call, so that its values belong to the same moment.
  const film = () =>
    video.evaluate((element: HTMLVideoElement) => {
      const { src, paused, muted, currentTime, videoHeight } = element;
      return { src, paused, muted, currentTime, videoHeight };
    });
  await until(async () => (await film()).currentTime > 1, 'the film to play');
  // A press on one of the film's own controls leaves the keys to the player.
  const { width = 0, height = 0 } = (await video.boundingBox()) ?? {};
  // The player's own controls cannot be found by a locator, so the place is counted from the lower
  // right corner: in a video of 1000 by 600 the press lands at 928, 554.
  const pressMute = () => video.click({ position: { x: width - 72, y: height - 46 } });
  await pressMute();
  await until(async () => (await film()).muted, 'silence');
  await app.page.keyboard.press('Space');
  // Had the key gone to the mute button, which was pressed last, the sound would be back and the
  // film still playing.
  expect(await film()).toMatchObject({ paused: true, muted: true });
  await pressMute();
  // The state just before the change of source, paused and with sound, is what the HD film has to
  // take over.
  const before = await film();
  expect(before.paused).toBe(true);
  await control('release', { path: PLAN });
  await button('Export HD').waitFor();
  // The names stand for the three stops of one round. What is checked is that after each Tab the
  // focus is on a button of the header and has not left it for the page behind.
  for (const _ of ['Export HD', 'Download', 'Close']) {
    await app.page.keyboard.press('Tab');
    expect(await app.page.locator('.watch-film header button:focus').count()).toBe(1);
  }
  // A new source starts at 0 until the player has moved to the old place, so a changed src alone
  // would be too early.
  const after = await until(async () => {
    const now = await film();
    return now.src !== before.src && now.currentTime > 0 ? now : null;
  }, 'the HD film');
  // Browsers round what they are told to a microsecond of their own.
  const currentTime = expect.closeTo(before.currentTime, 3);
  // With three digits closeTo accepts a difference below 0.0005 s.
  expect(after).toMatchObject({ paused: true, muted: false, currentTime });
  expect(after.videoHeight).toBeGreaterThan(before.videoHeight);

  const preview = join(stage.folder, 'service/jobs', job.id, 'film.mp4');
  const shots = await readColourShots(preview);
  // Equal shots mean that the HD film was cut like the service's film. A mix-up of two files with
  // the same name on the two cards would show here as a wrong colour.
  expect(await readColourShots(hdFilm() ?? '')).toEqual(shots);

  // The Studio opens the cuts of this film.
  await app.page.keyboard.press('Escape');
  await app.page.getByRole('button', { name: 'More', exact: true }).first().click();
  await app.page.getByRole('menuitem', { name: 'Edit project' }).click();
  await button('Edit in Studio').click();
  // The Studio has a page of its own, so it is picked out by its address among the pages of the
  // running browser.
  const isStudio = ({ url }: { url: string }) => url.includes('/studio.html');
  const { page: studio } = await drivePage(devtoolsAddress(stage.userData) ?? '', isStudio);
  const cuts = studio.locator('.studio-clip');
  await cuts.first().waitFor();
  const rows = join(stage.folder, 'service/jobs', job.id, 'selection.json');
  // Each row of the service's selection is one cut in the Studio.
  expect(await cuts.count()).toBe(JSON.parse(readFileSync(rows, 'utf8')).length);
  await studio.getByText('First dance.mp3').waitFor();
  await studio.close();
});

test('a film at a service that cannot be reached says why it offers less', async () => {
  const { page } = app;
  await control('answers', { path: '/jobs', times: 1000 });
  // This function runs in the page and cannot see the test's variables, so the clip and the
  // address of the film are handed in.
  await page.evaluate(
    ([path, film]) => {
      const project = { name: 'Lake', mpClips: [{ path, name: 'a.mp4' }], outputPath: film };
      // The next page would know the last lists.
      window.addEventListener('pagehide', () => sessionStorage.clear());
      return window.desktopBridge?.saveProject('proj_lake', project);
    },
    [clips[0] ?? '', `${stage.service.address}/film.mp4`] as const,
  );
  await page.reload();
  await button('Show projects').click();
  await button('Open project Lake').click();
  await seen('Export complete');
  await seen('The Tovix service can’t be reached now.');
  // The next test starts a job at the same service, so the path has to answer properly again.
  await control('release', { path: '/jobs' });
});

test('a media-pool film goes up on while a highlights film is opened', async () => {
  const { page } = app;
  await page.evaluate(() => {
    // This project is the one to be opened later, while the media-pool film is still going up.
    const flow = { projectId: 'proj_day', files: [{ path: '/day/a.mp4', name: 'a.mp4' }] };
    window.tovixProjectStorage.saveProjects([
      { id: 'proj_day', name: 'The day', renamed: true, flow },
    ]);
    // The media pool was shown last.
    localStorage.setItem('tovix.productMode.v1', 'highlights');
  });
  await page.reload();
  await button('New Project').click();
  // Its clips are added and tagged, three of them at once, and it gets a song.
  stage.choose(...clips);
  await page.getByRole('button', { name: 'Drop your footage' }).click();
  await seen(`${clips.length} clips`);
  const card = (index: number) => page.locator(`[data-clip-idx="${index}"]`);
  await page.getByRole('button', { name: /^Reception/ }).click();
  await card(0).click();
  // Shift extends the choice from card 0 to card 2, which gives Reception three clips. Card 3
  // alone goes to Party, so four are selected.
  await card(2).click({ modifiers: ['Shift'] });
  await page.getByRole('button', { name: /^Party/ }).click();
  await card(3).click();
  await seen(`4 selected · ${clips.length} clips`);
  stage.choose(song);
  await button('Song 1').click();
  // Without a slot the upload cannot begin, which keeps the job at awaiting_upload while the other
  // project is opened.
  await control('hold', { path: '/jobs/*/upload-slot' });
  await button('Generate Highlight').click();
  const newest = async () => (await control('jobs'))[0];
  const stateOf = async () => (await newest())?.status;
  await until(async () => (await stateOf()) === 'awaiting_upload', 'the upload');
  // The job carries the tags as they were set by the clicks: three and one.
  const { sectionClips } = (await newest()).settings;
  expect([sectionClips.reception.length, sectionClips.party.length]).toEqual([3, 1]);
  await button('Highlights').click();
  await button('Projects').click();
  await button('All projects').click();
  await button('Open project The day').click();
  await seen('Drop your song here');
  await control('release', { path: '/jobs/*/upload-slot' });
  // The service may be further on by the time of the look, so any state after the upload counts as
  // arrival.
  const goesOn = ['queued', 'processing', 'done'];
  await until(async () => goesOn.includes(await stateOf()), 'its arrival');
});
