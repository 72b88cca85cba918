/*
 * Measures what the application's ceremony render costs beyond the bare FFmpeg work. Both sides
 * cut the same list from two generated cameras, lay one recorder's sound under it and take turns.
 * The fastest run of each gives the ratio that is yielded as a row.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ceremonyHdRenderChannels } from '../../backend/full-movie/ceremony-hd-render.ts';
import { concatEntry } from '../../backend/tools/concat-list.ts';
import { runJobs } from '../../backend/tools/run-jobs.ts';
import { createSlots } from '../../backend/tools/slots.ts';
import type { MulticamSegment } from '../../common/films/multicam-cut.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { type Row, runBareFFmpeg, timedInTurns } from './rows.ts';

/**
 * 60 cuts of 0.4 seconds make a film of 24 seconds, 10 frames to a cut.
 */
const CUTS = 60;
const TURNS = 2;
const FPS = 25;
const SECONDS = 0.4;

interface Sources {
  cameras: string[];
  recorder: string;
}

/** The commands that a person would type for the same film. */
const renderByHand = async (
  cuts: MulticamSegment[],
  { cameras, recorder }: Sources,
  folder: string,
): Promise<void> => {
  const pieces = cuts.map((_, index) => join(folder, `bare-${index}.mp4`));
  const jobs = cuts.map(({ in: start, dur }, index) => () => {
    // Cameras alternate as in the edit list: even cuts from the first, odd ones from the second.
    const camera = cameras[index % cameras.length] as string;
    // Half a second more than needed is read, and the frame count then ends the piece at exactly
    // 10 frames, so rounding at the seek cannot leave it short.
    return runBareFFmpeg([
      ...[
        '-v',
        'error',
        '-y',
        '-threads',
        '2',
        '-noautorotate',
        '-ss',
        String(start),
        '-i',
        camera,
      ],
      ...['-t', String(dur + 0.5), '-vf', `fps=${FPS},scale=1920:1080,setsar=1`, '-an'],
      ...['-frames:v', String(dur * FPS), '-c:v', 'libx264', '-preset', 'fast', '-crf', '16'],
      ...['-threads', '2', '-pix_fmt', 'yuv420p', pieces[index] as string],
    ]);
  });
  await runJobs(createSlots(6), jobs);
  const list = join(folder, 'bare.txt');
  // Listed in the order of the cuts, whichever job finished first.
  writeFileSync(list, pieces.map(concatEntry).join('\n'));
  const polish = 'dynaudnorm=f=1000:g=31:p=0.90:m=6:r=0.08:s=5,loudnorm=I=-16:LRA=9:TP=-1.5';
  // Pieces of one size, rate and codec can be joined by copying the picture; only the sound is
  // encoded here.
  await runBareFFmpeg([
    ...['-v', 'error', '-y', '-f', 'concat', '-safe', '0', '-i', list, '-i', recorder],
    ...['-map', '0:v', '-map', '1:a', '-af', polish, '-ar', '48000', '-ac', '2', '-c:v', 'copy'],
    ...['-c:a', 'aac', '-b:a', '192k', '-shortest', join(folder, 'bare.mp4')],
  ]);
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const folder = app.folders.application;
  const camera = [...video(12, '1920x1080'), '-c:v', 'libx264', '-preset', 'ultrafast', '-g', '25'];
  const cameras = [
    await makeMedia(folder, 'a.mp4', ...camera),
    await makeMedia(folder, 'b.mp4', ...camera),
  ];
  const recorder = await makeMedia(folder, 'r.wav', ...tone(CUTS * SECONDS));
  // Starts move on by 0.36 seconds and wrap at 10, so even the longest read, 0.9 seconds, stays
  // inside the 12 seconds of a camera.
  const edl = Array.from({ length: CUTS }, (_, index) => ({
    ...{ src: index % 2 ? 'b.mp4' : 'a.mp4', in: (index * 0.36) % 10, dur: SECONDS },
  }));
  const render = async () => {
    const sync = { fps: FPS, recorder: 'r.wav' };
    const request = { edl, sync, localFiles: [...cameras, recorder] };
    const made = await callerOf(app, ceremonyHdRenderChannels)('zaze-render-hd', request);
    // A failed render returns an object without outPath; unless thrown, its short time would count
    // as a fast run.
    if (!('outPath' in made)) throw new Error(JSON.stringify(made));
  };
  const byHand = () => renderByHand(edl, { cameras, recorder }, folder);
  const times = await timedInTurns(TURNS, render, byHand);
  app.remove();
  // The fastest runs show the work itself, not what else the machine had to do.
  const [own, bare] = [Math.min(...times.own), Math.min(...times.bare)];
  // At 11000 ms against 10000 ms the ratio is 1.1, just within the goal.
  yield {
    name: `a ceremony of ${CUTS} cuts in full quality against the same FFmpeg commands`,
    ratio: own / bare,
    goal: { atMost: 1.1 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
}
