/*
 * Renders a film of four two-second cuts through the application and with a hand-written FFmpeg
 * command that uses the same filter graph. The comparison runs twice, with cuts near the start of
 * one-minute clips and with cuts near their end. The plan is the shared piece: the application
 * resolves its clip names through a map, while the command takes its graph as it stands.
 */
import { join } from 'node:path';
import { hdFilmChannels } from '../../backend/renders/hd-films.ts';
import type { RenderPlan } from '../../common/films/render-plan.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { median, type Row, runBareFFmpeg, timedInTurns } from './rows.ts';

const CLIPS = 4;
const SECONDS = 2;
const TURNS = 5;

const LONG = 60;

/** Cuts that begin so many seconds into their clips. */
const planOf = (clips: number, start: number): RenderPlan => {
  // Input 0 is the song, so clip 0 is input 1. Setting the time stamps back to zero lets concat
  // join cuts that were taken from the middle of their clips.
  const chains = Array.from({ length: clips }, (_, index) => {
    const cut = `trim=start=${start}:end=${start + SECONDS},setpts=PTS-STARTPTS`;
    return `[${index + 1}:v]${cut},fps=25,scale=1920:1080,format=yuv420p[c${index}]`;
  });
  const labels = chains.map((_, index) => `[c${index}]`).join('');
  // These names are the keys of the clip map: 0.mp4 to 3.mp4 all lead to the same file.
  const names = chains.map((_, index) => ({ type: 'clip' as const, name: `${index}.mp4` }));
  return {
    version: 2,
    inputs: [{ type: 'song' }, ...names],
    filter_complex: `${chains.join(';')};${labels}concat=n=${clips}:v=1:a=0[final]`,
    output_sec: clips * SECONDS,
  };
};

/** The command that a person would type for the same film. */
const renderByHand = async (
  { filter_complex }: RenderPlan,
  [song, ...clips]: string[],
  target: string,
): Promise<void> => {
  // The option holds for the next input alone, so it is repeated for each clip. The song has to
  // stay first, or the numbers in the graph would point at the wrong inputs.
  const inputs = clips.flatMap((clip) => ['-noautorotate', '-i', clip]);
  const args = [
    ...['-v', 'error', '-y', '-i', song as string, ...inputs, '-filter_complex', filter_complex],
    ...['-map', '[final]', '-map', '0:a', '-c:v', 'libx264', '-preset', 'medium', '-crf', '19'],
    ...['-c:a', 'aac', '-b:a', '192k', '-shortest', '-movflags', '+faststart', target],
  ];
  await runBareFFmpeg(args);
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const folder = app.folders.application;
  const song = await makeMedia(folder, 'song.wav', ...tone(CLIPS * SECONDS));
  const camera = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '50'];
  const clip = await makeMedia(folder, 'clip.mp4', ...video(LONG, '1920x1080'), ...camera);
  const clips = Array<string>(CLIPS).fill(clip);
  const clipMap = Object.fromEntries(clips.map((path, index) => [`${index}.mp4`, path]));

  const compare = async (start: number) => {
    const spec = planOf(CLIPS, start);
    const render = async () => {
      const outPath = join(folder, 'own.mp4');
      const request = { spec, clipMap, song1Path: song, outPath };
      const made = await callerOf(app, hdFilmChannels)('render-from-spec', request);
      // A render that failed early would otherwise count as a very fast one.
      if (!made.ok) throw new Error(made.error);
    };
    const byHand = () => renderByHand(spec, [song, ...clips], join(folder, 'bare.mp4'));
    const times = await timedInTurns(TURNS, render, byHand);
    const [own, bare] = [median(times.own), median(times.bare)];
    const detail = `${Math.round(own)} ms against ${Math.round(bare)} ms`;
    return { ratio: own / bare, detail };
  };
  const name = 'HD render against the same FFmpeg command';
  // Cuts from second 1 to 3 leave little to skip, so both sides do nearly the same work.
  yield { name, ...(await compare(1)), goal: { atMost: 1.05 } };
  // These cuts run from 57 to 59. The command by hand does not seek, so it decodes 57 seconds of
  // each clip that its trim then drops; hence the stricter goal of 0.7. The media lie in the
  // application's folder, which therefore stays until this comparison is done.
  const late = await compare(LONG - SECONDS - 1);
  app.remove();
  yield { name: `${name}, from the end of long clips`, ...late, goal: { atMost: 0.7 } };
}
