/*
 * Measures how long a draft of sixty one-second cuts takes, first with an emptied user data folder
 * and then with one cut changed, against FFmpeg rendering the same cuts in one run. All three are
 * timed in each turn, in a fixed order, because the changed draft relies on what the cold one has
 * just left behind. Both rows are divided by the same FFmpeg median.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { draftChannels } from '../../backend/renders/drafts.ts';
import { shotFilters } from '../../backend/renders/shot-filters.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { median, type Row, runBareFFmpeg, timed } from './rows.ts';

const CUTS = 60;
const TURNS = 3;
const FRAMES = 25;
const SECONDS = FRAMES / 25;
const CLIP_SECONDS = 8;
const CANVAS = { width: 1920, height: 1080 };

/** As cameras write them: what a film takes from them costs more to read than what it becomes. */
const makeClips = (folder: string): Promise<string[]> =>
  Promise.all(
    [25, 50].map((fps) => {
      const picture = `testsrc2=size=${CANVAS.width}x${CANVAS.height}:rate=${fps}`;
      const grain = `noise=alls=3:allf=t,format=yuv420p,trim=duration=${CLIP_SECONDS}`;
      // A key frame about every half second: 13 frames at 25 a second, 25 frames at 50.
      const group = `${Math.ceil(fps / 2)}`;
      const camera = ['-c:v', 'libx264', '-preset', 'superfast', '-g', group, '-bf', '2'];
      // The rate grows with the frame rate, 50 Mbit/s for 25 frames and 100 for 50, and the buffer
      // holds half a second of it.
      const rate = ['-b:v', `${fps * 2}M`, '-maxrate', `${fps * 2}M`, '-bufsize', `${fps}M`];
      const source = ['-f', 'lavfi', '-i', `${picture},${grain}`];
      return makeMedia(folder, `${fps}.mp4`, ...source, ...camera, ...rate);
    }),
  );

interface Cut {
  file: string;
  start: number;
  dur: number;
}

/** The same film by FFmpeg alone, in one run. */
const renderAtOnce = async (cuts: Cut[], song: string, target: string): Promise<void> => {
  const shot = { canvas: CANVAS, fps: 25, speed: 1, sourceSeconds: SECONDS, matrix: 'bt709' };
  // Every input gets a chain of its own, cut to exactly 25 frames, and the labels v0, v1 and so on
  // keep the cuts in order for concat.
  const chains = cuts.map(
    (_, index) => `[${index}:v]${shotFilters(shot)},trim=end_frame=${FRAMES}[v${index}]`,
  );
  const labels = cuts.map((_, index) => `[v${index}]`).join('');
  const graph = `${chains.join(';')};${labels}concat=n=${cuts.length}[v]`;
  // The options stand before their own input, so FFmpeg seeks in the file instead of decoding up
  // to the start. The extra tenth of a second leaves the trim enough frames to reach 25.
  const inputs = cuts.flatMap(({ file, start }) => [
    '-ss',
    String(start),
    '-t',
    String(SECONDS + 0.1),
    '-i',
    file,
  ]);
  const args = [
    ...['-v', 'error', '-y', ...inputs, '-i', song, '-filter_complex', graph],
    ...['-map', '[v]', '-map', `${cuts.length}:a`, '-t', String(cuts.length * SECONDS)],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', '-movflags', '+faststart', target],
  ];
  await runBareFFmpeg(args);
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const folder = app.folders.application;
  const clips = await makeClips(folder);
  const song = await makeMedia(folder, 'song.wav', ...tone(CUTS * SECONDS + 1), '-ac', '2');
  const cuts = Array.from(
    { length: CUTS },
    (_, index): Cut => ({
      file: clips[index % clips.length] as string,
      start: (index * 0.37) % (CLIP_SECONDS - 2),
      dur: SECONDS,
    }),
  );
  const build = (film: Cut[]) =>
    callerOf(app, draftChannels)('veloran-build-draft', { cuts: film, songPath: song, round: 1 });

  const times = { cold: [] as number[], changed: [] as number[], bare: [] as number[] };
  for (let turn = 0; turn < TURNS; turn++) {
    // Without this, the second and third cold builds would find what the turn before had left in
    // the user data.
    rmSync(app.folders.userData, { recursive: true, force: true });
    times.cold.push(await timed(() => build(cuts)));
    // Second 6.5 lies beyond every other start, so this shot matches none in the film, and it
    // still ends at 7.5, inside the clip.
    const other = { ...(cuts[30] as Cut), start: CLIP_SECONDS - 1.5 };
    times.changed.push(await timed(() => build(cuts.with(30, other))));
    times.bare.push(await timed(() => renderAtOnce(cuts, song, join(folder, 'film.mp4'))));
  }
  app.remove();
  const bare = median(times.bare);
  const row = (name: string, own: number, atMost: number): Row => ({
    name: `a draft of ${CUTS} cuts${name} against one FFmpeg run with the same filter graph`,
    ratio: own / bare,
    goal: { atMost },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  });
  yield* [
    row('', median(times.cold), 1.1),
    row(', one shot of them changed,', median(times.changed), 0.5),
  ];
}
