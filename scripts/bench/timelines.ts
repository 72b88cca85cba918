/*
 * Measures the making of an editable film for an editor against FFprobe reading the same files.
 * One generated clip is copied to many sources, the cuts are spread over them, and both sides take
 * three turns before their fastest times are compared.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { openEditableFilm } from '../../backend/timelines/highlight/editable-film.ts';
import { getFFmpegPaths } from '../../backend/tools/ffmpeg-paths.ts';
import { runProgram } from '../../backend/tools/run-program.ts';
import { createSlots } from '../../backend/tools/slots.ts';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { type Row, timedInTurns } from './rows.ts';

const CUTS = 300;
const SOURCES = 100;

const round = async (): Promise<Row> => {
  const app = testApplication();
  const folder = app.folders.application;
  const song = await makeMedia(folder, 'song.mp3', ...tone(CUTS));
  const clip = await makeMedia(folder, 'clip.mov', ...tone(6), ...video(6));
  const sources = Array.from({ length: SOURCES }, (_, index) => join(folder, `${index}.mov`));
  // Copies have paths of their own, so there are 100 files to read and not one.
  for (const source of sources) copyFileSync(clip, source);
  // Each source serves three cuts: cut 250 takes source 50 from 0.5 s. Starts stay below 4 s, so a
  // cut of one second ends inside the 6 s clip.
  const clips = Array.from({ length: CUTS }, (_, index) => ({
    file: sources[index % SOURCES] as string,
    ...{ inSec: (index * 0.37) % 4, duration: 1 },
  }));
  const songs = [{ path: song, inSec: 0, outSec: CUTS }];

  const open = () => openEditableFilm(app, { clips, songs, editor: 'premiere' });
  /** As many at a time as the export reads. */
  const readAll = async () => {
    const inSlot = createSlots(4);
    const facts = ['-v', 'error', '-show_streams', '-show_format', '-of', 'json'];
    const { ffprobe } = getFFmpegPaths();
    await Promise.all(
      [...sources, song].map((file) => inSlot(() => runProgram(ffprobe, [...facts, file]))),
    );
  };
  const times = await timedInTurns(3, open, readAll);
  app.remove();
  // The fastest turn counts here, since other work on the machine can only add time.
  const [own, bare] = [Math.min(...times.own), Math.min(...times.bare)];
  return {
    name: `a round of ${CUTS} cuts for an editor against FFprobe alone reading its files`,
    ratio: own / bare,
    goal: { atMost: 1.2 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  yield await round();
}
