import { strict as assert } from 'node:assert';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { readTimes } from '../../../scripts/sample/told-times.ts';
import { restoreFilm } from '../../../ui/film/record.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { UserPromise } from '../engine.ts';
import {
  type Known,
  nameOf,
  newestRound,
  projectIds,
  shots,
  showBoard,
  type World,
} from './film.ts';
import { farFromSongs } from './heard.ts';

const FPS = 25;
/** Clips tell their time in eighths of a second. */
const EXACT = 0.2;
/** A turned or coloured picture is not read. */
const UNREAD = '?';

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
    return shot ? `C${String(shot.clip - firstClip + 1).padStart(2, '0')}.mp4` : 'nothing';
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
  const seconds = total - from - ENDING_SECONDS;
  const { time, share } = await farFromSongs(moviePath, songs, { from, seconds });
  assert(
    share < OTHER_MUSIC,
    `At ${time} s the film does not sound as its songs are set: ${share.toFixed(2)} of it is other`,
  );
};

export const promises: UserPromise<Known>[] = [
  {
    promise: 'A film holds what its board shows',
    after: ['Generate a film'],
    check: holdsItsBoard,
  },
  {
    promise: 'A film sounds as its songs are set',
    after: ['Generate a film'],
    check: soundsAsItsSongs,
  },
  {
    promise: 'Every film stays until it is deleted, and no other one comes',
    check: async (world) => {
      const ids = world.films.map(({ id }) => id);
      assert.deepEqual((await projectIds(world)).toSorted(), ids.toSorted());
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
