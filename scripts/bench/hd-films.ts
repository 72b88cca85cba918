import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { hdFilmChannels } from '../../backend/renders/hd-films.ts';
import type { RenderPlan } from '../../common/films/render-plan.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { median, type Row, timedInTurns } from './rows.ts';

const CLIPS = 4;
const SECONDS = 2;
const TURNS = 5;

const planOf = (clips: number): RenderPlan => {
  const chains = Array.from({ length: clips }, (_, index) => {
    const cut = `trim=start=1:end=${1 + SECONDS},setpts=PTS-STARTPTS`;
    return `[${index + 1}:v]${cut},fps=25,scale=1920:1080,format=yuv420p[c${index}]`;
  });
  const labels = chains.map((_, index) => `[c${index}]`).join('');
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
  const inputs = clips.flatMap((clip) => ['-noautorotate', '-i', clip]);
  const args = [
    ...['-v', 'error', '-y', '-i', song as string, ...inputs, '-filter_complex', filter_complex],
    ...['-map', '[final]', '-map', '0:a', '-c:v', 'libx264', '-preset', 'medium', '-crf', '19'],
    ...['-c:a', 'aac', '-b:a', '192k', '-shortest', '-movflags', '+faststart', target],
  ];
  const ffmpeg = spawn('ffmpeg', args, { stdio: ['ignore', 'ignore', 'inherit'] });
  const [code] = await once(ffmpeg, 'close');
  if (code !== 0) throw new Error(`FFmpeg ended with ${code}`);
};

export const rows = async (): Promise<Row[]> => {
  const app = testApplication();
  const folder = app.folders.application;
  const song = await makeMedia(folder, 'song.wav', ...tone(CLIPS * SECONDS));
  const clip = await makeMedia(folder, 'clip.mp4', ...video(SECONDS + 2, '1920x1080'));
  const spec = planOf(CLIPS);
  const clips = Array<string>(CLIPS).fill(clip);
  const clipMap = Object.fromEntries(clips.map((path, index) => [`${index}.mp4`, path]));
  const render = async () => {
    const outPath = join(folder, 'own.mp4');
    const request = { spec, clipMap, song1Path: song, outPath };
    const made = await callerOf(app, hdFilmChannels)('render-from-spec', request);
    if (!made.ok) throw new Error(made.error);
  };
  const byHand = () => renderByHand(spec, [song, ...clips], join(folder, 'bare.mp4'));
  const times = await timedInTurns(TURNS, render, byHand);
  app.remove();
  const [own, bare] = [median(times.own), median(times.bare)];
  return [
    {
      name: 'HD render against the same FFmpeg command',
      ratio: own / bare,
      goal: { atMost: 1.05 },
      detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
    },
  ];
};
