/*
 * Times the rebuilding of a six-speech film after one speech has changed, and sets it against a
 * single FFmpeg run that cuts and encodes just that speech. One noisy camera file is made first,
 * and the whole plan is built once without being timed. Each turn then swaps one clip for a range
 * that has not been built before, and the two medians give the ratio.
 */
import { join } from 'node:path';
import { buildDocumentary } from '../../backend/documentary/documentary-build.ts';
import type { SpeechClip } from '../../common/films/documentary.ts';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { median, type Row, runBareFFmpeg, timedInTurns } from './rows.ts';

const CLIPS = 6;
const SECONDS = 6;
const CAMERA_SECONDS = 16;
const TURNS = 3;
const CANVAS = { width: 1920, height: 1080 };

/** The command that a person would type for one of the speeches. */
const cutByHand = (camera: string, start: number, target: string) => {
  // Brings the cut to the same canvas and the same 25 frames a second that the build is asked for.
  const fit = `scale=${CANVAS.width}:${CANVAS.height},setsar=1,fps=25`;
  return runBareFFmpeg([
    ...['-v', 'error', '-y', '-ss', `${start}`, '-t', `${SECONDS}`, '-i', camera, '-vf', fit],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18', '-pix_fmt', 'yuv420p', target],
  ]);
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const folder = app.folders.application;
  const picture = `testsrc2=size=1920x1080:rate=25:duration=${CAMERA_SECONDS}`;
  const grain = 'noise=alls=3:allf=t,format=yuv420p';
  const encoder = ['-c:v', 'libx264', '-preset', 'superfast', '-g', '12', '-b:v', '50M'];
  const camera = await makeMedia(
    ...([folder, 'camera.mp4', '-f', 'lavfi', '-i', `${picture},${grain}`] as const),
    ...[...tone(CAMERA_SECONDS), ...encoder],
  );
  // Speech 0 covers seconds 0 to 6 and speech 5 covers 5 to 11, so the ranges overlap but no two
  // are the same.
  const clips = Array.from({ length: CLIPS }, (_, index): SpeechClip => {
    const start = index;
    return { path: camera, text: '', ranges: [{ start, end: start + SECONDS }] };
  });
  const build = (plan: { clips: SpeechClip[] }) =>
    buildDocumentary({ plan }, { canvas: CANVAS, fps: 25, folder, report: () => {} });
  // Has to come before the timing: the timed builds then differ from a finished film in one
  // speech.
  await build({ clips });

  // Whole seconds belong to the first plan, so the half second keeps a changed range apart from
  // all of them. Turn 2 starts at 8.5 and ends at 14.5, still within the 16 seconds of the camera
  // file.
  const startOf = (turn: number) => CLIPS + 0.5 + turn;
  const change = (turn: number) => {
    const start = startOf(turn);
    const ranges = [{ start, end: start + SECONDS }];
    // A copy with the fourth speech replaced; the first plan stays as it is, so changes do not add
    // up over the turns.
    return build({ clips: clips.with(3, { path: camera, text: '', ranges }) });
  };
  const byHand = (turn: number) => cutByHand(camera, startOf(turn), join(folder, 'bare.mp4'));
  const times = await timedInTurns(TURNS, change, byHand);
  app.remove();
  const [own, bare] = [median(times.own), median(times.bare)];
  yield {
    name: `a documentary of ${CLIPS} speeches, one of them changed, against one FFmpeg run over that one`,
    ratio: own / bare,
    goal: { atMost: 1.5 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
}
