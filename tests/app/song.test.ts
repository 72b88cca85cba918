/*
 * Checks that the song page plays, edits and reports songs as the finished film will have them.
 * One application is launched and signed in for all tests, and its page is made to keep its sound,
 * so that samples can be taken out and compared with a file. The tests make their own audio files
 * in the stage's folder, and most open them as a new film through openSongs. Since playing, saving
 * and drawing take their time, results are polled with until instead of being read once.
 */
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hearClicks } from '../support/heard-clicks.ts';
import { makeMedia, tone } from '../support/media.ts';
import { savedFilm } from '../support/open-film.ts';
import {
  compareSounds,
  isHeardRight,
  keepSound,
  readSound,
  takeSound,
} from '../support/page-sound.ts';
import { drag, isReady, middleOf, openSongs as openSongsIn } from '../support/song-page.ts';
import { type RunningApplication, type Stage, setStage, signIn, until } from './harness.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
  await keepSound(app.page);
  await signIn(stage, app.page, 'editor@example.com');
});
afterAll(() => stage.remove());

/** A new film with these songs. */
const openSongs = async (...songs: string[]): Promise<Page> => {
  await openSongsIn(stage, app.page, ...songs);
  return app.page;
};

test('in the media pool a song that is exported anew to its file is heard as it is now', async () => {
  const { page } = app;
  // Ten seconds of silence, so that the later exchange for a tone of 20 seconds shows in the sound
  // and in the length.
  const silence = ['-f', 'lavfi', '-i', 'anullsrc', '-t', '10'];
  const song = await makeMedia(stage.folder, 'anew.wav', ...silence);
  await page.evaluate(() => localStorage.setItem('tovix.productMode.v1', 'highlights'));
  await page.reload();
  stage.choose(song);
  await page.getByRole('button', { name: 'Song 1', exact: true }).click();
  const length = page.locator('.song-clip small');
  await until(async () => (await length.textContent()) === '0:10', 'the silent song');
  // Can be asked again and again: it presses Play only when that button shows, so a song that has
  // stopped is started once more. One sample beyond 0.01 in the first channel is enough to count
  // as sound.
  const isHeard = async () => {
    const play = page.getByRole('button', { name: 'Play', exact: true });
    if (await play.isVisible()) await play.click();
    const { channels } = await takeSound(page);
    return channels[0].some((sample) => Math.abs(sample) > 0.01);
  };
  expect(await isHeard()).toBe(false);

  await makeMedia(stage.folder, 'anew.wav', ...tone(20));
  // Stands for coming back from the program that exported the song; the page looks at the file
  // anew then.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await until(isHeard, 'its sound');
  await until(async () => (await length.textContent()) === '0:20', 'its new length');
  await page.getByRole('button', { name: 'Highlights', exact: true }).click();
});

test('two songs sound as the film will play them, wherever playing begins', async () => {
  await app.page.reload();
  /** Each on a side of its own, and nowhere the same twice. */
  const noise = (seed: number, side: string) => [
    ...['-f', 'lavfi', '-i', `anoisesrc=duration=8:seed=${seed}:amplitude=0.5:sample_rate=44100`],
    ...['-af', `pan=stereo|${side}=c0`],
  ];
  // The first song fills only the left channel and the second only the right, so a song that comes
  // early, late or too loud is seen in its own channel even while both play.
  const page = await openSongs(
    await makeMedia(stage.folder, 'left.mp3', ...noise(1, 'FL'), '-q:a', '2'),
    await makeMedia(stage.folder, 'right.wav', ...noise(2, 'FR')),
  );
  await isReady(page);
  const join = page.getByRole('slider', { name: 'Join' });
  // Gives the path only once the saved film has this overlap as the fade-in of its second song.
  // Before that, the music bed could still be the one for the overlap of the round before, and a
  // correct page would seem wrong.
  const findBed = async (overlap: number) => {
    const { songs, musicBed } = await savedFilm(page);
    return songs?.[1]?.fadeIn === overlap ? musicBed?.path : undefined;
  };
  const playhead = page.getByRole('slider', { name: 'Playhead' });

  /** Tenths of a second that sound as in the film, in one turn of playing. */
  const rightTenths = async (bed: string, start: number, end: number): Promise<number[]> => {
    const ruler = await page.locator('.music-ruler').boundingBox();
    const width = ruler?.width ?? 0;
    // The ruler is taken to show 16 s whatever the overlap is. A start at 5 s is therefore clicked
    // at 5 / 16, or 0.3125, of its width.
    await page.mouse.click((ruler?.x ?? 0) + (start / 16) * width, (ruler?.y ?? 0) + 10);
    // Takes away what was kept before, so that the samples taken after playing begin with this
    // turn.
    await takeSound(page);
    await page.keyboard.press('Space');
    const time = async () => Number(await playhead.getAttribute('aria-valuenow'));
    await until(async () => (await time()) >= end, `${end} s to be heard`);
    await page.keyboard.press('Space');
    const played = await takeSound(page);
    const windows = compareSounds(played, readSound(bed, played.rate), start);
    const tenthOf = ({ time }: { time: number }) => Math.floor(time * 10);
    // Several windows can fall into one tenth, and a single wrong one spoils it. Only tenths
    // without a wrong window are returned.
    const wrong = new Set(windows.filter((window) => !isHeardRight(window)).map(tenthOf));
    return windows.map(tenthOf).filter((tenth) => !wrong.has(tenth));
  };
  // After a clean cut; before the second song joins in at 6 s, and while both sound.
  for (const [overlap, start, end] of [
    [0, 7, 10],
    [2, 5, 9],
    [2, 6.7, 8],
  ] as const) {
    await join.fill(String(overlap));
    const bed = await until(() => findBed(overlap), 'the music bed');
    // Other programs make a player stumble now and then; what the page does wrong, it does each time.
    const tenths = Math.round((end - start) * 10) - 4;
    // Two tenths are left out at either end, where playing starts and stops. From 5 to 9 s there
    // are 40 - 4 = 36 tenths to hear, numbered 52 to 87.
    const wrong = new Set(
      Array.from({ length: tenths }, (_, at) => Math.round(start * 10) + 2 + at),
    );
    // A tenth is struck out once it has sounded right in one of up to 12 turns, and playing ends
    // early when none is left.
    for (let turn = 0; turn < 12 && wrong.size > 0; turn++)
      for (const tenth of await rightTenths(bed, start, end)) wrong.delete(tenth);
    // Compared as a list, so that a failure names the tenths that never sounded right.
    expect([...wrong]).toEqual([]);
  }
});

test('each gesture on the timeline is one step back', async () => {
  const songs = ['one.wav', 'two.wav'].map((name) => makeMedia(stage.folder, name, ...tone(30)));
  const page = await openSongs(...(await Promise.all(songs)));
  await isReady(page);
  /** Places are measured by the first song: how much time the timeline shows is no step. */
  const state = () =>
    page.evaluate(() => {
      const texts = document.querySelectorAll('.music-heads, .music-join');
      const clips = Array.from(document.querySelectorAll<HTMLElement>('.music-clip'));
      // The first clip's width is the measure: if it is 300 pixels wide, a clip that starts at 300
      // is at 1.0, and it still is when the timeline is zoomed and both numbers are 150.
      const unit = clips[0]?.offsetWidth ?? 1;
      return [
        ...Array.from(texts, ({ textContent }) => textContent),
        ...clips.flatMap(({ offsetLeft, offsetWidth }) => [
          (offsetLeft / unit).toFixed(1),
          (offsetWidth / unit).toFixed(1),
        ]),
        ...Array.from(document.querySelectorAll('.music-handle'), (part) =>
          [part.getAttribute('style'), part.getAttribute('aria-label')].join(),
        ),
      ].join('\n');
    });
  const handle = (part: string, song = 0) => middleOf(page, `[data-part="${part}"]`, song);

  // Each is a function, because the gestures before it move the handles and its place has to be
  // measured just before the drag. Removing a song comes last, as the others need both songs.
  const gestures = [
    async () => drag(page, await handle('end'), -60),
    async () => drag(page, await handle('start'), 40),
    async () => drag(page, await handle('fade-in'), 90),
    async () => drag(page, await handle('fade-out', 1), -70),
    async () => drag(page, await handle('volume', 1), 0, 40),
    async () => drag(page, await middleOf(page, '.music-clip', 0), 50, 60),
    async () => drag(page, await middleOf(page, 'input[aria-label="Volume"]'), -30),
    async () => drag(page, await middleOf(page, 'input[aria-label="Join"]'), 50),
    // Their keys are theirs, though the same ones play the songs elsewhere.
    async () => page.getByTitle('Fade in').first().press('ArrowRight'),
    async () => page.getByRole('button', { name: 'Swap' }).press('Space'),
    async () => page.getByRole('button', { name: 'Remove song 1' }).press('Enter'),
  ];
  const seen = [await state()];
  for (const gesture of gestures) {
    await gesture();
    // Waits for any change, then the state is kept as the goal for the way back.
    await until(async () => (await state()) !== seen.at(-1), `${gesture} to show`);
    seen.push(await state());
  }
  // The 11 gestures and the beginning have to give 12 different states. If two were alike, an undo
  // that did nothing could pass for a step.
  expect(new Set(seen).size).toBe(gestures.length + 1);
  // Begins with the last state but one, as the last is on the screen already. An undo that takes
  // back two gestures, or half of one, never shows the state that is waited for.
  for (const before of seen.slice(0, -1).reverse()) {
    await page.keyboard.press('Control+z');
    await until(async () => (await state()) === before, `the step before:\n${before}`);
  }
});

test('a song that cannot be heard says why', async () => {
  const alert = () => app.page.getByRole('alert').first().textContent();
  const odd = join(stage.folder, 'odd.mp3');
  await writeFile(odd, 'This is no music');
  await openSongs(odd);
  await until(async () => (await alert())?.includes('“odd” cannot be played'), 'the odd song');

  // Made and then removed, so that the song has a proper path with nothing at it.
  const gone = await makeMedia(stage.folder, 'gone.wav', ...tone(3));
  await rm(gone);
  await openSongs(gone);
  const said = 'Could not load this song. Check that its drive is connected.';
  await until(async () => (await alert()) === said, 'the lost song');
  // The file comes back to the same path, and the page has to load it and drop its alert without a
  // gesture.
  await makeMedia(stage.folder, 'gone.wav', ...tone(3));
  await isReady(app.page);
  await app.page.getByText(said).waitFor({ state: 'hidden' });
});

test('a double-click that takes the only song away asks for no other one', async () => {
  const page = await openSongs(await makeMedia(stage.folder, 'only.wav', ...tone(3)));
  const clicks = await hearClicks(page);
  await page.getByRole('button', { name: 'Remove song 1' }).dblclick({ delay: 40 });
  await page.getByText('Drop your song here').waitFor();
  // The one entry is the first click. A second would have landed on what took the button's place.
  expect(await clicks.jsonValue()).toEqual([1]);
});
