/*
 * Measures the Studio's export of a film of many short cuts against a single FFmpeg command that
 * builds the same film. Both sides get the same clips and song, take turns and write to files of
 * their own, and the ratio of their medians is the one row.
 */
import { join } from 'node:path';
import { studioExportChannels } from '../../backend/studio/studio-export.ts';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { median, type Row, runBareFFmpeg, timedInTurns } from './rows.ts';

const CUTS = 60;
const SECONDS = 0.6;
const TURNS = 3;
const SCALE = 'scale=1280:720:force_original_aspect_ratio=decrease';
/**
 * Centres the scaled picture: a 1440x1080 source becomes 960x720 and gets bars of 160 pixels on
 * either side.
 */
const PAD = 'pad=1280:720:(ow-iw)/2:(oh-ih)/2,setsar=1,format=yuv420p';

/** The one command that a person would type for the same film. */
const renderByHand = async (clips: SelectedClipRow[], song: string, target: string) => {
  const chains = clips.map(({ start_in_file: start = 0, duration = 0 }, index) => {
    // A start of 1.5 and a duration of 0.6 keep 1.5 to 2.1; setpts then moves the cut to zero, as
    // concat expects of its inputs.
    const cut = `trim=start=${start}:end=${start + duration},setpts=PTS-STARTPTS,fps=25`;
    return `[${index}:v]${cut},${SCALE},${PAD}[v${index}]`;
  });
  const labels = clips.map((_, index) => `[v${index}]`).join('');
  // The clips are inputs 0 to 59, one for each cut even when the file repeats, so the song after
  // them has the index CUTS. The list must therefore hold exactly CUTS clips.
  const args = [
    ...['-v', 'error', '-y', ...clips.flatMap(({ file }) => ['-i', file]), '-i', song],
    ...['-filter_complex', `${chains.join(';')};${labels}concat=n=${CUTS}:v=1:a=0[film]`],
    ...['-map', '[film]', '-map', `${CUTS}:a`, '-c:v', 'libx264', '-preset', 'medium'],
    ...['-crf', '18', '-c:a', 'aac', '-b:a', '192k', '-movflags', '+faststart', target],
  ];
  await runBareFFmpeg(args);
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const folder = app.folders.application;
  const song = await makeMedia(folder, 'song.wav', ...tone(CUTS * SECONDS));
  // Keyframes may lie 50 frames apart, so a cut can start between two of them.
  const camera = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '50'];
  const file = await makeMedia(folder, 'clip.mp4', ...video(4, '1280x720'), ...camera);
  // The starts go round 0, 0.5, 1, 1.5 and 2 s; the latest cut ends at 2.6 s, inside the 4 s file.
  const clips = Array.from({ length: CUTS }, (_, cut) => ({
    ...{ file, start_in_file: (cut % 5) / 2, duration: SECONDS },
  }));
  const render = async () => {
    const request = {
      clips,
      songs: [{ path: song }],
      quality: '720p' as const,
      outPath: join(folder, 'own.mp4'),
    };
    const made = await callerOf(app, studioExportChannels)('studio-export-video', request);
    // A failed export must not pass for a quick one.
    if (!made.ok) throw new Error('error' in made ? made.error : 'cancelled');
  };
  const byHand = () => renderByHand(clips, song, join(folder, 'bare.mp4'));
  const times = await timedInTurns(TURNS, render, byHand);
  app.remove();
  const [own, bare] = [median(times.own), median(times.bare)];
  yield {
    name: `the Studio's MP4 of ${CUTS} cuts against one run of FFmpeg`,
    ratio: own / bare,
    goal: { atMost: 1.1 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
}
