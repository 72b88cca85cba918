import { execFile } from 'node:child_process';
import { rename } from 'node:fs/promises';
import { promisify } from 'node:util';

/** Songs that tell which they are, wherever in a film they are heard. */

const run = promisify(execFile);

const MARKS = { lowest: 5000, apart: 400, count: 8 };
const ALL_MARKS = Array.from({ length: MARKS.count }, (_, mark) => mark);
const RATE = 32_000;
/** Against the loudest that a mark can be. */
const AUDIBLE = 0.02;

/** As FFmpeg reads it. */
export const toneOf = (mark: number, loudness = 0.2): string =>
  `${loudness}*sin(2*PI*${MARKS.lowest + mark * MARKS.apart}*t)`;

/** A beat with one high tone of the song's own. */
export const makeMarkedSong = async (
  path: string,
  mark: number,
  seconds: number,
): Promise<void> => {
  const beat = '0.6*sin(2*PI*90*t)*exp(-20*mod(t,0.5))';
  await run('ffmpeg', [
    ...[
      '-v',
      'error',
      '-y',
      '-f',
      'lavfi',
      '-i',
      `aevalsrc='${toneOf(mark)}+${beat}':d=${seconds}:s=44100`,
    ],
    path,
  ]);
};

/** What a song has of its own, beside such a tone; both together stay below the loudest that there can be. */
const SONG_SHARE = 0.85;
const TONE = 0.13;

/** Gives a song that was made its tone. */
export const markSong = async (path: string, mark: number): Promise<void> => {
  const marked = path.replace(/(\.\w+)$/, ' marked$1');
  const mix = `[0]volume=${SONG_SHARE}[song];[song][1]amix=normalize=0:duration=first`;
  const tone = ['-f', 'lavfi', '-i', `aevalsrc='${toneOf(mark, TONE)}':s=44100`];
  await run('ffmpeg', ['-v', 'error', '-y', '-i', path, ...tone, '-filter_complex', mix, marked]);
  await rename(marked, path);
};

/** Which of the songs a film plays in each half second. */
export const readMarksInTurn = async (film: string): Promise<number[][]> => {
  const { stdout } = await run(
    'ffmpeg',
    ['-v', 'error', '-i', film, '-vn', '-ac', '1', '-ar', `${RATE}`, '-f', 'f32le', '-'],
    { encoding: 'buffer', maxBuffer: 2 ** 28 },
  );
  const samples = new Float32Array(new Uint8Array(stdout).buffer);
  const loudness = (part: Float32Array, hertz: number): number => {
    const turn = 2 * Math.cos((2 * Math.PI * hertz) / RATE);
    let [last, before] = [0, 0];
    for (const sample of part) [last, before] = [sample + turn * last - before, last];
    return (2 * Math.sqrt(last * last + before * before - turn * last * before)) / part.length;
  };
  return Array.from({ length: Math.floor((samples.length / RATE) * 2) }, (_, half) => {
    const part = samples.subarray((half * RATE) / 2, ((half + 1) * RATE) / 2);
    return ALL_MARKS.filter((mark) => loudness(part, MARKS.lowest + mark * MARKS.apart) > AUDIBLE);
  });
};

/** Which of the songs a film plays, for a second or longer. */
export const readMarks = async (film: string): Promise<number[]> => {
  const moments = await readMarksInTurn(film);
  return ALL_MARKS.filter((mark) => moments.filter((heard) => heard.includes(mark)).length >= 2);
};
