import { strict as assert } from 'node:assert';
import { existsSync } from 'node:fs';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { readTimes } from '../../../scripts/sample/told-times.ts';
import { restoreFilm } from '../../../ui/film/record.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { UserPromise } from '../engine.ts';
import { readMarks } from '../marked-songs.ts';
import {
  BACK,
  CLIPS,
  type Known,
  nameOf,
  newestRound,
  projects,
  RECORDER_MARK,
  SPEECH_NAMES,
  shots,
  showBoard,
  showStep,
  type World,
} from './film.ts';
import { farFromSongs } from './heard.ts';
import { isRecorded } from './speech.ts';

const FPS = 25;
/** Clips tell their time in eighths of a second. */
const EXACT = 0.2;
/** A turned or coloured picture is not read. */
const UNREAD = '?';

/** Speech that was given a section is among the pictures too; its clips have the last colours. */
const nameOfClip = (place: number): string =>
  SPEECH_NAMES[place - CLIPS] ?? `C${String(place + 1).padStart(2, '0')}.mp4`;

/** What a film holds must be what its board shows, in this order. */
const holdsItsBoard = async (world: World): Promise<void> => {
  const { moviePath = '', picks = [], documentary } = await newestRound(world);
  const opening = documentary?.duration ?? 0;
  const { firstClip } = world.open;
  await showBoard(world);
  const tiles = await shots(world).all();
  const shown = await Promise.all(tiles.map(nameOf));
  const [found, times] = await Promise.all([readColourShots(moviePath), readTimes(moviePath)]);
  const { review, boardEdits } = await savedFilm(world.desk.page);
  const slots = boardEdits?.roundSlots ?? review?.song_contract?.slots ?? [];
  const film = slots.map(({ start, end }, index) => {
    const { rotation, color } = picks[index] ?? {};
    if (rotation || color) return UNREAD;
    const middle = Math.round((opening + (start + end) / 2) * FPS);
    const shot = found.find(({ from, to }) => from <= middle && middle < to);
    return shot ? nameOfClip(shot.clip - firstClip) : 'nothing';
  });
  assert.deepEqual(
    film,
    shown.map((name, index) => (film[index] === UNREAD ? UNREAD : name)),
  );
  for (const [index, { start }] of slots.entries()) {
    const pick = picks[index];
    if (film[index] === UNREAD || !pick) continue;
    const time = times[Math.round((opening + start) * FPS) + 1] ?? -1;
    assert(
      Math.abs(time - pick.start) < EXACT,
      `Shot ${index + 1}, ${shown[index]}, begins at ${time} s in place of ${pick.start} s`,
    );
  }
};

/** Louder, softer, faded or placed otherwise, or another song. */
const OTHER_MUSIC = 0.2;
/** At its end a film fades out. */
const ENDING_SECONDS = 2;

const soundsAsItsSongs = async (world: World): Promise<void> => {
  const { moviePath = '', total = 0, documentary } = await newestRound(world);
  const from = documentary?.duration ?? 0;
  const { songs } = restoreFilm(await savedFilm(world.desk.page));
  // One that was away as its folder was found elsewhere is still to be found.
  if (!songs.every(({ path }) => existsSync(path))) return;
  const seconds = total - from - ENDING_SECONDS;
  const { time, share } = await farFromSongs(moviePath, songs, { from, seconds });
  assert(
    share < OTHER_MUSIC,
    `At ${time} s the film does not sound as its songs are set: ${share.toFixed(2)} of it is other`,
  );
};

/** A film that opens with speech takes it from the recorder that was chosen, else from the cameras. */
const speaksThroughItsRecorder = async (world: World): Promise<void> => {
  if (!world.open.hasSpeech) return;
  const { moviePath = '' } = await newestRound(world);
  await showBoard(world);
  if ((await world.desk.page.locator('[data-docu-kind=speech]').count()) === 0) return;
  const isHeard = (await readMarks(moviePath)).includes(RECORDER_MARK);
  const isChosen = await isRecorded(world);
  assert.equal(isHeard, isChosen, `The recorder is ${isChosen ? 'not ' : ''}heard`);
};

/** Its clips may never have gone up: then only a new film has them. */
const emptySectionsAskForAFilm = async (world: World): Promise<void> => {
  const { page } = world.desk;
  await showBoard(world);
  const empty = await page
    .locator('[data-section-id]:not(:has([data-film-key]))')
    .evaluateAll((all) => all.map((one) => one.getAttribute('data-section-id')));
  const { files } = await savedFilm(page);
  const clips = files?.filter(({ tag }) => tag && empty.includes(tag)) ?? [];
  if (clips.length === 0) return;
  await showStep(world, 'Tag');
  const told = `${clips.map(({ name }) => name)} are not on the board, and Tag leads back to it`;
  assert.notEqual(await page.locator('.mp-palette-generate').innerText(), BACK, told);
};

const AFTER_FILMS = [
  'Generate a film',
  'Generate right after a shot was moved',
  'Look at another round between a song’s volume and its film',
  'Unplug the recorder for a moment',
];

export const promises: UserPromise<Known>[] = [
  {
    promise: 'A film holds what its board shows',
    after: AFTER_FILMS,
    check: holdsItsBoard,
  },
  {
    promise: 'A film sounds as its songs are set',
    after: AFTER_FILMS,
    check: soundsAsItsSongs,
  },
  {
    promise: 'A film speaks through its recorder',
    after: AFTER_FILMS,
    check: speaksThroughItsRecorder,
  },
  {
    promise: 'A section without shots leads to a film that has its clips',
    after: ['Add or remove a section'],
    check: emptySectionsAskForAFilm,
  },
  {
    promise: 'No piece of footage is in a film twice',
    check: async (world) => {
      const tiles = await shots(world).all();
      const pieces = await Promise.all(tiles.map((tile) => tile.getAttribute('data-transfer-key')));
      const known = pieces.filter(Boolean);
      assert.deepEqual(known, [...new Set(known)]);
    },
  },
  {
    promise: 'Every film stays its couple’s until it is deleted, and no other one comes',
    check: async (world) => {
      const films = world.films.map(({ id, couple }) => `${id} ${couple}`);
      const listed = (await projects(world)).map(({ id, name }) => `${id} ${name}`);
      assert.deepEqual(listed.toSorted(), films.toSorted());
    },
  },
  {
    promise: 'Nobody hears that a finished film is not finished',
    check: async ({ desk }) => {
      const notice = desk.page.getByText(/Your last .* is not finished yet/);
      assert.equal(await notice.count(), 0, 'It says “Your last film is not finished yet”');
    },
  },
  {
    promise: 'Nobody is asked for a drive that is there',
    after: ['All is there again'],
    check: async ({ desk }) => {
      const asks = desk.page.getByText('Connect the drive').first();
      await desk.until(async () => !(await asks.isVisible()), 'the end of “Connect the drive”');
    },
  },
];
