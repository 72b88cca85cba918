import { strict as assert } from 'node:assert';
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { RoundPick } from '../../../common/films/rounds.ts';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { readTimes } from '../../../scripts/sample/told-times.ts';
import { restoreFilm } from '../../../ui/film/record.ts';
import { savedFilm } from '../../support/open-film.ts';
import { readMarks } from '../marked-songs.ts';
import {
  CLIPS,
  nameOf,
  newestRound,
  RECORDER_MARK,
  SPEECH_NAMES,
  SPEECHES,
  shots,
  showBoard,
  speechesOnBoard,
  type World,
} from './film.ts';
import { farFromSongs, hearSpeeches } from './heard.ts';
import { isRecorded } from './speech.ts';

/** What is seen and heard in the newest round, against what its user was shown. */

const FPS = 25;
/** Clips tell their time in eighths of a second. */
const EXACT = 0.2;
/** A turned or coloured picture is not: its film's own list must do. */
const isRead = ({ rotation, color }: Partial<RoundPick>): boolean => !rotation && !color;

/** Speech that was given a section is among the pictures too; its clips have the last colours. */
const nameOfClip = (place: number): string =>
  SPEECH_NAMES[place - CLIPS] ?? `C${String(place + 1).padStart(2, '0')}.mp4`;

/** What a film holds must be what its board shows, in this order. */
export const holdsItsBoard = async (world: World): Promise<void> => {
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
    const pick = picks[index];
    if (pick && !isRead(pick)) return basename(pick.file);
    const middle = Math.round((opening + (start + end) / 2) * FPS);
    const shot = found.find(({ from, to }) => from <= middle && middle < to);
    return shot ? nameOfClip(shot.clip - firstClip) : 'nothing';
  });
  assert.deepEqual(film, shown);
  for (const [index, { start }] of slots.entries()) {
    const pick = picks[index];
    if (!pick || !isRead(pick)) continue;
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

export const soundsAsItsSongs = async (world: World): Promise<void> => {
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
export const speaksThroughItsRecorder = async (world: World): Promise<void> => {
  if (!world.open.hasSpeech) return;
  const { moviePath = '' } = await newestRound(world);
  await showBoard(world);
  if ((await world.desk.page.locator('[data-docu-kind=speech]').count()) === 0) return;
  const isHeard = (await readMarks(moviePath)).includes(RECORDER_MARK);
  const isChosen = await isRecorded(world);
  assert.equal(isHeard, isChosen, `The recorder is ${isChosen ? 'not ' : ''}heard`);
};

/** Of a shorter one the words may be missed. */
const LONG_SPEECH_SECONDS = 3;

export const speaksAsItsBoard = async (world: World): Promise<void> => {
  const { hasSpeech, speeches } = world.open;
  if (!hasSpeech) return;
  const { moviePath = '', documentary } = await newestRound(world);
  const shown = await speechesOnBoard(world);
  if (speeches) assert.deepEqual(shown, speeches, 'Its speeches are not those of its board');
  const heard = await hearSpeeches(moviePath, documentary?.duration ?? 0, SPEECHES);
  for (const name of SPEECH_NAMES) {
    const own = shown.filter((speech) => speech.startsWith(name));
    const isLong = own.some(
      (speech) => parseFloat(speech.slice(name.length)) > LONG_SPEECH_SECONDS,
    );
    const isHeard = heard.includes(name);
    assert(isHeard || !isLong, `${name} is on the board, and not heard`);
    assert(!isHeard || own.length > 0, `${name} is heard, and not on the board`);
  }
};
