import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** How clips tell, by picture and by sound, which of their seconds a film shows. */

const run = promisify(execFile);

/** Light and dark blocks below each other in the middle count so many steps of a second. */
const STEPS = 8;
const BITS = 10;
const BLOCKS = { top: 0.5, height: 0.04 };

export const TIME_BLOCKS = Array.from({ length: BITS }, (_, bit) => {
  const place = `x=iw*0.3:w=iw*0.4:y=ih*${BLOCKS.top + bit * BLOCKS.height}:h=ih*${BLOCKS.height}`;
  const isLight = `gte(mod(floor(t*${STEPS}),${2 ** (bit + 1)}),${2 ** bit})`;
  return [
    `drawbox=${place}:c=black:t=fill`,
    `drawbox=${place}:c=white:t=fill:enable='${isLight}'`,
  ].join();
}).join();

/** The clip's second that each frame of a film shows. */
export const readTimes = async (film: string): Promise<number[]> => {
  const crop = `crop=iw/16:ih*${BITS * BLOCKS.height}:iw*15/32:ih*${BLOCKS.top}`;
  const { stdout } = await run(
    'ffmpeg',
    [
      ...['-v', 'error', '-i', film, '-map', '0:v:0', '-fps_mode', 'passthrough'],
      ...['-vf', `${crop},scale=1:${BITS}:flags=area,format=gray`, '-f', 'rawvideo', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 2 ** 24 },
  );
  return Array.from({ length: stdout.length / BITS }, (_, frame) => {
    const lights = [...stdout.subarray(frame * BITS, (frame + 1) * BITS)];
    return lights.reduce((time, light, bit) => time + (light > 127 ? 2 ** bit / STEPS : 0), 0);
  });
};

/** One tone is the clip's own, another rises with each second. */
const NAMES = { lowest: 220, apart: 10, count: 64 };
const SECONDS = { lowest: 3000, apart: 20, count: 600 };
const RATE = 32_000;
const HEARD = 0.25;
/** Against the loudest that a tone can be; music has some of every tone. */
const AUDIBLE = 0.05;

export const timeTone = (clip: number, seconds: number): string => {
  const name = NAMES.lowest + clip * NAMES.apart;
  const rising = `${SECONDS.lowest}+${SECONDS.apart}*floor(t)`;
  return `aevalsrc='0.3*sin(2*PI*${name}*t)+0.3*sin(2*PI*(${rising})*t)':d=${seconds}:s=${RATE}`;
};

/** How loud one tone is, by Goertzel's way, from 0 to 1. */
const loudnessOf = (samples: Float32Array, hertz: number): number => {
  const turn = 2 * Math.cos((2 * Math.PI * hertz) / RATE);
  let [last, before] = [0, 0];
  for (const sample of samples) [last, before] = [sample + turn * last - before, last];
  return (2 * Math.sqrt(last * last + before * before - turn * last * before)) / samples.length;
};

const loudestOf = (samples: Float32Array, tones: typeof NAMES): number | null => {
  const loudness = Array.from({ length: tones.count }, (_, place) =>
    loudnessOf(samples, tones.lowest + place * tones.apart),
  );
  const most = Math.max(...loudness);
  return most > AUDIBLE ? loudness.indexOf(most) : null;
};

export interface HeardMoment {
  clip: number;
  second: number;
}

/**
 * Which clip's sound is heard in each quarter of a film's seconds; null where there is none. To listen for
 * the first seconds of short clips alone is quicker.
 */
export const readHeard = async (
  film: string,
  { seconds = SECONDS.count } = {},
): Promise<(HeardMoment | null)[]> => {
  const heardSeconds = { ...SECONDS, count: seconds };
  const { stdout } = await run(
    'ffmpeg',
    [
      ...['-v', 'error', '-i', film, '-vn', '-ac', '1', '-ar', `${RATE}`],
      // Sound that begins after the first picture would be heard early.
      ...['-af', 'aresample=async=1:first_pts=0', '-f', 'f32le', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 2 ** 28 },
  );
  const samples = new Float32Array(new Uint8Array(stdout).buffer);
  const size = RATE * HEARD;
  return Array.from({ length: Math.floor(samples.length / size) }, (_, place) => {
    const own = samples.subarray(place * size, (place + 1) * size);
    const [clip, second] = [loudestOf(own, NAMES), loudestOf(own, heardSeconds)];
    return clip === null || second === null ? null : { clip, second };
  });
};
