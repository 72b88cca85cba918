import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** A measured ratio and the goal it must keep. */
export interface Row {
  name: string;
  ratio: number;
  goal: { atMost: number } | { atLeast: number };
  detail: string;
}

export const median = (values: number[]): number => {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
};

/** Milliseconds of one run. */
export const timed = async (act: () => unknown): Promise<number> => {
  const start = performance.now();
  await act();
  return performance.now() - start;
};

/** Both sides take turns, so that whatever else the machine does slows both. */
export const timedInTurns = async (
  turns: number,
  own: (turn: number) => unknown,
  bare: (turn: number) => unknown,
): Promise<{ own: number[]; bare: number[] }> => {
  const times: { own: number[]; bare: number[] } = { own: [], bare: [] };
  for (let turn = 0; turn < turns; turn++) {
    times.own.push(await timed(() => own(turn)));
    times.bare.push(await timed(() => bare(turn)));
  }
  return times;
};

/** Runs FFmpeg as a person would. */
export const runBareFFmpeg = async (args: string[]): Promise<void> => {
  // The application's programs are sessions of their own, of which each has its share of a busy machine.
  const ffmpeg = spawn('ffmpeg', args, {
    detached: true,
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  const [code] = await once(ffmpeg, 'close');
  if (code !== 0) throw new Error(`FFmpeg ended with ${code}`);
};
