/*
 * Takes films through the Studio: they are played, cut, undone, exported, parted from their files
 * and saved, and the outcome is read from the monitor, from exported films and from the JSON on
 * the disk. Clips of known colours make this possible, as a picture tells which clip it comes
 * from. The stage is shared and the tests depend on their order: the first leaves three clips, the
 * second works on these and ends the application, and the third launches it anew.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { makeMedia, tone } from '../support/media.ts';
import { openStudio } from '../support/open-studio.ts';
import { ended, type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

const ID = 'proj_studio';
/**
 * At the film's 25 frames a second this makes 30 frames.
 */
const SECONDS = 1.2;
/** As after a trim: it ends between two frames of the film. */
const TRIMMED = { clip: 2, duration: 1.216 };

let stage: Stage;
let app: RunningApplication;
let clips: string[];

/** Each from another kind of camera. */
const makeFootage = async (folder: string): Promise<string[]> => {
  const kinds = [
    {},
    { fps: 50, size: '640x360' },
    { fps: 30, isUpright: true },
    { hasSound: true },
  ];
  // Passing the index as after gives each clip its own colour, so the place in the list, the
  // colour and the number that readColourShots reports are the same. The files are made side by
  // side, but Promise.all keeps their order.
  const made = kinds.map((kind, after) =>
    makeColourClips(folder, 1, { seconds: 4, ...kind, after }),
  );
  return (await Promise.all(made)).flat();
};

beforeAll(async () => {
  stage = await setStage();
  const [launched, made, song] = await Promise.all([
    stage.launch(),
    makeFootage(stage.folder),
    makeMedia(stage.folder, 'song.wav', ...tone(6)),
  ]);
  app = launched;
  clips = made;
  // Each shot begins one second into a file of four, so there is footage on both sides of it.
  const rows = clips.map((file, clip) => ({
    ...{ file, start_in_file: 1 },
    duration: clip === TRIMMED.clip ? TRIMMED.duration : SECONDS,
  }));
  writeFileSync(join(stage.folder, 'selected_clips.json'), JSON.stringify(rows));
  await signIn(stage, app.page, 'editor@example.com');
  await app.page.evaluate(
    ([id, paths, songPath]) =>
      window.desktopBridge?.saveProject(id, {
        name: 'Noa & Daniel',
        mpClips: paths.map((path) => ({ path, name: path.split('/').at(-1) ?? '' })),
        songPath,
      }),
    [ID, clips, song] as const,
  );
});
afterAll(() => stage.remove());

/**
 * The answer to the file dialog is laid ready before the menu item is clicked, because the
 * application asks for it then. This does not wait for the export to end: callers wait for the
 * message they expect, be it success or refusal.
 */
const exportFilm = async (
  studio: Page,
  name: string,
  as: string | RegExp = 'Export film · 720p',
): Promise<void> => {
  stage.choose(join(stage.folder, name));
  await studio.getByRole('button', { name: 'Export', exact: true }).click();
  await studio.getByRole('menuitem', { name: as }).click();
};

/**
 * The first opening takes its shots from selected_clips.json in the output folder; later ones go
 * on from what the Studio has saved.
 */
const open = (): Promise<Page> =>
  openStudio(stage, app.page, {
    projectId: ID,
    projectName: 'Noa & Daniel',
    outputDir: stage.folder,
  });

/** The clip whose colour the monitor shows. */
const seen = async (studio: Page): Promise<number | undefined> => {
  // The monitor's screenshot is read like a film with one shot. When no shot is found the result
  // is undefined. Calls share this file, so two of them must not run at the same time.
  const path = join(stage.folder, 'seen.png');
  await studio.locator('.studio-screen').screenshot({ path });
  return (await readColourShots(path))[0]?.clip;
};

/**
 * Reads what is on the disk, not what the window shows, so it can lag behind a change. It throws
 * if nothing has been saved yet.
 */
const storedClips = (): { file: string; dur: number }[] =>
  JSON.parse(readFileSync(join(stage.userData, `saved_projects/${ID}.studio.json`), 'utf8')).clips;

const clipsOf = (studio: Page) => studio.locator('.studio-clip');

test('a film is played, changed, kept and exported', async () => {
  let studio = await open();

  // Each cut shows its own clip from its first picture on.
  for (const clip of [0, 1, 2, 3]) {
    await until(async () => (await seen(studio)) === clip, `clip ${clip + 1}`);
    await studio.keyboard.press('ArrowDown');
  }
  await studio.keyboard.press('Home');
  await until(async () => (await seen(studio)) === 0, 'the film’s beginning');
  await studio.keyboard.press('Space');
  // Collects a picture as often as one can be taken until the Play button is back, which means
  // that the film has ended.
  const shown: (number | undefined)[] = [];
  await until(async () => {
    shown.push(await seen(studio));
    return studio.getByRole('button', { name: 'Play', exact: true }).isVisible();
  }, 'the end of the film');
  // Sorting puts undefined last. A list such as 0, undefined, 1 therefore fails, as does 0, 2, 1:
  // no blank picture may come between clips, and none may come back.
  expect(shown).toEqual(shown.toSorted());
  expect(await seen(studio)).toBe(3);

  // Pressed at the timeline's edge, the playhead stays under the pointer.
  const zoom = async (way: 'in' | 'out') => {
    const button = studio.getByRole('button', { name: `Zoom ${way}` });
    for (let step = 0; step < 9; step++) await button.click();
  };
  await zoom('in');
  await studio.keyboard.press('Home');
  const box = await studio.locator('.studio-scroll').boundingBox();
  const [x, y] = [(box?.x ?? 0) + (box?.width ?? 0) - 60, (box?.y ?? 0) + 8];
  await studio.mouse.move(x, y);
  await studio.mouse.down();
  await studio.mouse.move(x + 2, y);
  const playhead = studio.locator('.studio-playhead');
  // A precision of -1 allows less than 5 pixels of difference.
  await expect.poll(async () => (await playhead.boundingBox())?.x).toBeCloseTo(x + 2, -1);
  await studio.mouse.up();
  await zoom('out');

  // The second clip goes to the end of the film, and loses its half there.
  const [first, last] = [clipsOf(studio).nth(1), clipsOf(studio).last()];
  await first.dragTo(last, { targetPosition: { x: 20, y: 30 } });
  await expect.poll(() => last.getAttribute('title')).toBe('C0002.mp4');
  await studio.keyboard.press('End');
  // Twelve frames back from the end is well inside the last clip of 30, so the cut makes two
  // pieces of it and five clips in all.
  for (let second = 0; second < 12; second++) await studio.keyboard.press('ArrowLeft');
  await studio.keyboard.press('s');
  await studio.keyboard.press('ArrowRight');
  await expect.poll(() => clipsOf(studio).count()).toBe(5);
  // What was typed before keeps its keys only as long as it has the focus.
  await studio.getByPlaceholder('Search shots').click();
  await last.click();
  await studio.keyboard.press('Delete');
  await expect.poll(() => clipsOf(studio).count()).toBe(4);
  // The shot that took its place has the focus, and leaves Space to the film.
  await studio.keyboard.press('Space');
  // Pause is there to be clicked only while the film plays, which shows that Space has started it.
  await studio.getByRole('button', { name: 'Pause', exact: true }).click();
  await studio.keyboard.press('Control+z');
  await expect.poll(() => clipsOf(studio).count()).toBe(5);
  await studio.keyboard.press('Control+Shift+z');

  // Closed at once, it keeps the last change; so does a window that is left without a word.
  await studio.getByRole('button', { name: 'Close', exact: true }).click();
  await until(() => studio.isClosed(), 'the end of the Studio');
  // Turns the saved paths back into clip numbers. With the second clip at the end they read 0, 2,
  // 3, 1; a path that is none of the clips would show as -1.
  const names = () => storedClips().map(({ file }) => clips.indexOf(file));
  expect(names()).toEqual([0, 2, 3, 1]);
  studio = await open();
  await clipsOf(studio).first().press('Enter');
  // Given up, it leaves the clip alone when a shot is looked at.
  await studio.getByRole('button', { name: 'Replace shot' }).click();
  await studio.keyboard.press('Escape');
  await studio.getByRole('button', { name: 'Preview C0004.mp4' }).click();
  expect(await clipsOf(studio).first().getAttribute('title')).toBe('C0001.mp4');
  await clipsOf(studio).first().press('Delete');
  // The focus moves on to the clip that is now first, so the next key has a place to go.
  await expect
    .poll(() => studio.locator('.studio-clip:focus').getAttribute('title'))
    .toBe('C0003.mp4');
  // Opened again with no press of Close, so the deletion has to be on the disk without it.
  studio = await open();
  expect(names()).toEqual([2, 3, 1]);

  await exportFilm(studio, 'Film.mp4');
  await studio.getByText('Film exported').waitFor();
  const shots = await readColourShots(join(stage.folder, 'Film.mp4'));
  expect(shots.map(({ clip }) => clip)).toEqual([2, 3, 1]);
  // The difference counts frames. The trimmed clip lasts 1.216 s, or 30.4 frames, and has to come
  // out as 30 like its neighbour. The last shot was cut by hand and is not counted.
  expect(shots.map(({ from, to }) => to - from).slice(0, 2)).toEqual([30, 30]);
  // The monitor cuts on the same frame.
  await studio.keyboard.press('Home');
  await studio.keyboard.press('Shift+ArrowRight');
  // Shift has moved the playhead by 25 frames, and five single steps bring it to frame 30. Counted
  // from 0, that is the first frame of the second shot.
  for (let frame = 25; frame < 30; frame++) await studio.keyboard.press('ArrowRight');
  await until(async () => (await seen(studio)) === 3, 'the cut in the monitor');

  // Whoever chooses a file of the film itself reads why it stays, the first clip too, which is not in it now.
  for (const [name, kind] of [
    ['C0002.mp4', undefined],
    ['song.wav', 'Save timeline XML…'],
    ['C0001.mp4', 'Save timeline FCPXML…'],
  ] as const) {
    const before = readFileSync(join(stage.folder, name));
    // Without a kind the value stays undefined, and exportFilm falls back to its own menu item.
    // The others are matched by how they begin, so the item's text may go on after these words.
    await exportFilm(studio, name, kind && new RegExp(`^${kind}`));
    await studio.getByText(`“${name}” is part of this film. Choose another name.`).waitFor();
    // Compared byte by byte, so a file that was written over would be noticed even if its size
    // stayed the same.
    expect(before.equals(readFileSync(join(stage.folder, name)))).toBe(true);
  }
});

test('no clip is lost with a drive that goes away, and no change with the application', async () => {
  // The first test left the clips as 2, 3, 1, so this one is the first shot and the monitor shows
  // what becomes of it from the film's beginning.
  const [, , upright = ''] = clips;
  const song = join(stage.folder, 'song.wav');
  for (const file of [upright, song]) renameSync(file, `${file}.away`);
  const studio = await open();
  const notice = studio.getByText('Connect the drive with the original files.');
  await notice.waitFor();
  // A clip whose file is missing stays in the film; only its picture is gone.
  expect(await clipsOf(studio).count()).toBe(3);
  await exportFilm(studio, 'Away.mp4');
  const failure = studio.getByText('Source media is unavailable.');
  await failure.waitFor();
  // Judges the song by its drawn wave: a canvas whose bytes are all 0 has nothing on it. A canvas
  // that gives no context counts as silent too.
  const isSilent = () =>
    studio.locator('.studio-song canvas').evaluate((wave) => {
      const { width, height } = wave as HTMLCanvasElement;
      const dots = (wave as HTMLCanvasElement).getContext('2d')?.getImageData(0, 0, width, height);
      return !dots?.data.some(Boolean);
    });
  expect(await isSilent()).toBe(true);
  for (const file of [upright, song]) renameSync(`${file}.away`, file);
  // The Studio is not opened again, so it has to notice by itself that the files are back.
  await notice.waitFor({ state: 'detached' });
  await until(async () => !(await isSilent()), 'the song');
  await exportFilm(studio, 'Back.mp4');
  await studio.getByText('Film exported').waitFor();
  expect(await failure.count()).toBe(0);
  await until(async () => (await seen(studio)) === 2, 'its picture');

  // The next wedding's card is copied over it: nobody sees or exports that.
  renameSync(upright, `${upright}.away`);
  const card = join(stage.folder, 'card');
  mkdirSync(card);
  // Another length, and a colour that none of the film's clips has: after 4 gives clip number 4.
  // It then lies at the very path the film knows, so finding a file there is not enough.
  const [other = ''] = await makeColourClips(card, 1, { seconds: 5, after: 4 });
  renameSync(other, upright);
  await notice.waitFor();
  // The step makes the monitor show another frame, which must not come from the foreign file.
  await studio.keyboard.press('ArrowRight');
  expect(await seen(studio)).not.toBe(4);
  await exportFilm(studio, 'Other.mp4');
  await failure.waitFor();
  // The refusal has to come before anything is written under the chosen name.
  expect(existsSync(join(stage.folder, 'Other.mp4'))).toBe(false);
  renameSync(`${upright}.away`, upright);
  await notice.waitFor({ state: 'detached' });
  await until(async () => (await seen(studio)) === 2, 'its own picture');

  // Its folder gets another name, and is found again in the other window.
  const away = join(stage.folder, 'renamed');
  // Pairs of old and new path, used for the renaming and then handed to the application in the
  // same form.
  const moved = clips.map((file): [string, string] => [file, join(away, basename(file))]);
  // This clip is deleted before the folder moves, so that only the undo history knows it while the
  // paths change.
  await clipsOf(studio).first().click();
  await studio.keyboard.press('Delete');
  await until(() => storedClips().length === 2, 'the change on the disk');
  // Its age tells which film an edit is of.
  const earlier = join(stage.userData, `saved_projects/${ID}.job_1.studio.json`);
  // A saved edit of the same project that is not the one open in the Studio. Its paths have to
  // follow the move as well.
  writeFileSync(earlier, JSON.stringify({ clips: storedClips() }));
  utimesSync(earlier, 1000, 1000);
  mkdirSync(away);
  for (const [from, to] of moved) renameSync(from, to);
  // The files are already in their new folder when the application is told, and the message comes
  // from the main window while the Studio is open.
  await app.page.evaluate((files) => window.desktopBridge?.studioMoveFiles(files), {
    projectId: ID,
    moved,
  });
  expect(readFileSync(earlier, 'utf8')).toContain(away);
  // The time was set in seconds and is read in milliseconds, so 1000 comes back as 1,000,000.
  // Changing the paths inside must not make the file look newer.
  expect(statSync(earlier).mtimeMs).toBe(1_000_000);
  // Goes back to a state from before the move. If the history kept its old paths, the clip would
  // return without its file.
  await studio.keyboard.press('Control+z');
  const places = () => storedClips().map(({ file }) => file);
  await until(() => places().length === 3, 'the clip that was taken back');
  expect(places().map(dirname)).toEqual([away, away, away]);
  await until(async () => (await seen(studio)) === 2, 'its picture at its new place');

  // The application ends before the change would have been saved.
  await clipsOf(studio).last().click();
  await studio.keyboard.press('Delete');
  // Follows the key with no wait for the disk, unlike the deletion above, so the change has to be
  // written while the application ends.
  app.process.kill('SIGTERM');
  await ended(app.process);
  expect(storedClips()).toHaveLength(2);
});

test('a song that was found in the Studio stays found, also when the main window is closed', async () => {
  // The test before ended the application, so the shared variable gets a running one again.
  app = await stage.launch();
  const [id, name] = ['proj_waltz', 'Lia & Noa'];
  const outputDir = join(stage.folder, 'waltz');
  // The song lies in a folder of its own, so it can be moved while the clip stays where it is.
  mkdirSync(join(outputDir, 'Music'), { recursive: true });
  const [clip = ''] = await makeColourClips(outputDir, 1, { seconds: 4 });
  const song = await makeMedia(join(outputDir, 'Music'), 'waltz.wav', ...tone(6));
  const rows = [{ file: clip, start_in_file: 1, duration: SECONDS }];
  writeFileSync(join(outputDir, 'selected_clips.json'), JSON.stringify(rows));
  const film = { name, mpClips: [{ path: clip, name: 'a.mp4' }], songPath: song, song1Duration: 6 };
  // This function runs in the page, where the test's variables do not exist, so id and film are
  // handed over as one argument.
  const save = ([id, film]: [string, LegacyProject]) => window.desktopBridge?.saveProject(id, film);
  await app.page.evaluate(save, [id, film] as [string, LegacyProject]);
  await app.page.reload();
  const payload = { projectId: id, projectName: name, outputDir };
  // Reads the project's own file, not the one of the Studio that storedClips reads: the song's new
  // place has to arrive in both.
  const storedSong = () =>
    JSON.parse(readFileSync(join(stage.userData, `saved_projects/${id}.json`), 'utf8')).songPath;

  let music = dirname(song);
  // The time in the name makes it a new one at each move, and music is updated so that relink and
  // the checks know the present place.
  const moveMusic = () => {
    const to = join(outputDir, `Music ${Date.now()}`);
    renameSync(music, to);
    music = to;
  };
  // The dialog is answered with the folder, in which the Studio finds the song. The button's
  // leaving is the sign that nothing is missing any more.
  const relink = async (studio: Page) => {
    stage.choose(music);
    const button = studio.getByRole('button', { name: 'Relink…' });
    await button.click();
    await button.waitFor({ state: 'detached' });
  };
  // Opens the Studio anew and exports with no relink between, which succeeds only if the song's
  // place was kept. The Studio is left open for the caller.
  const exportAnew = async (film: string) => {
    const studio = await openStudio(stage, app.page, payload);
    await exportFilm(studio, film);
    await studio.getByText('Film exported').waitFor();
    return studio;
  };

  // The main window shows another product.
  moveMusic();
  await relink(await openStudio(stage, app.page, payload));
  await until(() => dirname(storedSong()) === music, 'the song in its project');
  const studio = await exportAnew('Waltz.mp4');

  moveMusic();
  // Closes the main window as a user would, with its unload handlers. The application goes on
  // while the Studio is open, and the relink that follows has to reach the project without that
  // window.
  await app.page.close({ runBeforeUnload: true });
  await relink(studio);
  await studio.getByRole('button', { name: 'Close', exact: true }).click();
  // With the Studio closed too, the application has to end by itself; waiting for it keeps the
  // next launch from overlapping with this one.
  await ended(app.process);
  app = await stage.launch();
  for (const name of ['Projects', 'All projects'])
    await app.page.getByRole('button', { name, exact: true }).first().click();
  const row = app.page.locator('.project-row').filter({ hasText: name });
  await row.getByRole('button', { name: 'More' }).click();
  await app.page.getByRole('menuitem', { name: 'Edit project' }).click();
  // By now the project has been opened for editing in the main window, which must not put the old
  // path back.
  await until(() => dirname(storedSong()) === music, 'the song in its project after a start');
  // A last export with no relink shows that the Studio, too, finds the song after the new start.
  await exportAnew('Waltz again.mp4');
});
