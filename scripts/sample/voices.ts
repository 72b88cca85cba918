import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { TimeSpan } from '../../common/films/documentary.ts';
import { makeMedia } from '../../tests/support/media.ts';

/** The voices that FFmpeg brings where it was built with them: two men and a woman. */
export type Voice = 'awb' | 'rms' | 'slt';

/** Without apostrophes and colons, which mean something to FFmpeg; and the seconds of silence after it. */
export type Line = [voice: Voice, text: string, pause?: number];

export interface Speech {
  samples: Float32Array;
  /** When each line is heard. */
  lines: (TimeSpan & { voice: Voice })[];
}

export const SPEECH_RATE = 48_000;
const USUAL_PAUSE = 0.9;
const AUDIBLE = 0.01;

export const canSpeak = async (): Promise<boolean> => {
  const { stdout } = await promisify(execFile)('ffmpeg', ['-hide_banner', '-filters']);
  return stdout.includes(' flite ');
};

const speakLine = async (folder: string, [voice, text]: Line, place: number) => {
  const filter = `flite=text='${text}':voice=${voice}`;
  const args = ['-f', 'lavfi', '-i', filter, '-ac', '1', '-ar', `${SPEECH_RATE}`, '-f', 'f32le'];
  const bytes = await readFile(await makeMedia(folder, `${place}`, ...args));
  const samples = new Float32Array(new Uint8Array(bytes).buffer);
  const isHeard = (value: number) => Math.abs(value) > AUDIBLE;
  return samples.slice(samples.findIndex(isHeard), samples.findLastIndex(isHeard) + 1);
};

/** Speaks line after line, from a moment after the start on. */
export const speak = async (lines: Line[], start = 0): Promise<Speech> => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-voices-'));
  try {
    const spoken = await Promise.all(lines.map((line, place) => speakLine(folder, line, place)));
    let time = start;
    const times = lines.map(([voice, , pause = USUAL_PAUSE], place) => {
      const begin = time;
      const end = begin + (spoken[place]?.length ?? 0) / SPEECH_RATE;
      time = end + pause;
      return { voice, start: begin, end };
    });
    const samples = new Float32Array(Math.ceil(time * SPEECH_RATE));
    for (const [place, line] of spoken.entries())
      samples.set(line, Math.floor((times[place]?.start ?? 0) * SPEECH_RATE));
    return { samples, lines: times };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};
