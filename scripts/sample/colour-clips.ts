import { execFile } from 'node:child_process';
import { utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { createSlots } from '../../backend/tools/slots.ts';
import { turnClip } from '../../tests/support/clips.ts';
import { TIME_BLOCKS, timeTone } from './told-times.ts';

const run = promisify(execFile);

export type Colour = [red: number, green: number, blue: number];

/** As far apart as lets a film's encoder not mix them up. */
const LEVELS = [30, 95, 160, 225];
const MOST_CLIPS = LEVELS.length ** 3;
/** From one clip's colour to the next: takes in all of them and never steps to a near one. */
const STRIDE = 27;

const colourOf = (clip: number): Colour => {
  const place = ((clip + 1) * STRIDE) % MOST_CLIPS;
  const level = (digit: number) => LEVELS[Math.floor(place / 4 ** digit) % 4] as number;
  return [level(0), level(1), level(2)];
};

const hexOf = (colour: Colour): string => `0x${Buffer.from(colour).toString('hex')}`;

/** A band of each picture has the clip's own colour; the scan, which sees no edges, sees more of it. */
const BAND = { height: 0.18, seen: 0.2 };
/** Grey lines cover so much of the ground around it. */
const LINES = 0.12;
const GREY = 128;

/** The ground with which a picture comes to a tone on the whole, as far as there is one. */
const groundFor = (own: Colour, tone: Colour): Colour => {
  const channel = (value: number, index: number) => {
    const around = (value - BAND.seen * (own[index] ?? 0)) / (1 - BAND.seen);
    return Math.min(255, Math.max(0, Math.round((around - LINES * GREY) / (1 - LINES))));
  };
  return tone.map(channel) as Colour;
};

export interface ColourClipOptions {
  seconds?: number;
  fps?: number;
  size?: string;
  hasSound?: boolean;
  /** Held upright: stored lying, with a note to turn the picture. */
  isUpright?: boolean;
  /** What the pictures are like on the whole; the scan of the footage tells the day's parts by it. */
  tone?: Colour;
  /** Picture and sound tell the clip's second: `readTimes` and `readHeard` find it in a film. */
  tellsTime?: boolean;
  /** How many were made before, with other options: colours and names go on from there. */
  after?: number;
}

/** FFmpeg needs longer to start than to make such a clip: each run makes a few. */
const CLIPS_OF_A_RUN = 4;

const makeRun = async (
  folder: string,
  clips: number[],
  options: ColourClipOptions,
): Promise<string[]> => {
  const { seconds = 5, fps = 25, size = '320x180', hasSound = false, isUpright = false } = options;
  const { tellsTime = false } = options;
  const tracks = hasSound ? ['v', 'a'] : ['v'];
  const paths = clips.map((clip) => join(folder, `C${String(clip + 1).padStart(4, '0')}.mp4`));
  const inputs = clips.flatMap((clip) => {
    const own = colourOf(clip);
    const ground = hexOf(options.tone ? groundFor(own, options.tone) : own);
    const picture = `color=${ground}:s=${size}:r=${fps}:d=${seconds}`;
    const tone = tellsTime
      ? timeTone(clip, seconds)
      : `sine=${220 + clip * 10}:duration=${seconds}`;
    return tracks.flatMap((track) => ['-f', 'lavfi', '-i', track === 'v' ? picture : tone]);
  });
  const outputs = clips.flatMap((clip, place) => {
    const band = `drawbox=y=ih*0.22:h=ih*${BAND.height}:c=${hexOf(colourOf(clip))}:t=fill`;
    const grid = `drawgrid=w=16:h=16:t=2:c=gray@0.5,${band}`;
    const picture = tellsTime ? `${grid},${TIME_BLOCKS}` : grid;
    return [
      ...tracks.flatMap((track, index) => ['-map', `${place * tracks.length + index}:${track}`]),
      ...['-vf', isUpright ? `transpose=1,${picture},transpose=2` : picture],
      ...['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'ultrafast', '-threads', '1'],
      paths[place] ?? '',
    ];
  });
  await run('ffmpeg', ['-v', 'error', '-y', ...inputs, ...outputs]);
  if (isUpright) await Promise.all(paths.map((path) => turnClip(path, 90)));
  return paths;
};

/**
 * Makes small clips, each of a colour of its own, that `readColourShots` finds again in a film. A
 * pattern around it gives them something to be sharp.
 */
export const makeColourClips = async (
  folder: string,
  count: number,
  options: ColourClipOptions = {},
): Promise<string[]> => {
  const { after = 0 } = options;
  if (after + count > MOST_CLIPS)
    throw new Error(`There are colours for ${MOST_CLIPS} clips only.`);
  const clips = Array.from({ length: count }, (_, index) => after + index);
  const inTurn = createSlots(4);
  const runs = Array.from({ length: Math.ceil(count / CLIPS_OF_A_RUN) }, (_, index) =>
    clips.slice(index * CLIPS_OF_A_RUN, (index + 1) * CLIPS_OF_A_RUN),
  );
  return (await Promise.all(runs.map((own) => inTurn(() => makeRun(folder, own, options))))).flat();
};

/** The parts of a day in the order of its story, each filmed by another kind of camera. */
export const COLOUR_DAY: Record<string, ColourClipOptions> = {
  preparation: { tone: [205, 200, 195], hasSound: true },
  outdoor: { tone: [170, 180, 115], fps: 50 },
  reception: { tone: [135, 90, 70], fps: 30, hasSound: true },
  ceremony: { tone: [158, 139, 120] },
  party: { tone: [80, 50, 85], isUpright: true, hasSound: true },
};

/** So many clips of each part, in that order, filmed one a minute. */
export const makeColourDay = async (
  folder: string,
  each: number,
  options: ColourClipOptions = {},
): Promise<string[]> => {
  const parts = Object.values(COLOUR_DAY).map((kind, index) =>
    makeColourClips(folder, each, { ...kind, ...options, after: index * each }),
  );
  const clips = (await Promise.all(parts)).flat();
  const end = Date.now() / 1000;
  const filmed = clips.map((_clip, index) => end - 60 * (clips.length - index));
  await Promise.all(
    clips.map((clip, index) => utimes(clip, filmed[index] ?? end, filmed[index] ?? end)),
  );
  return clips;
};

export interface ColourShot {
  /** Place of the clip among those that were made, from 0. */
  clip: number;
  /** Frames of the film. */
  from: number;
  to: number;
}

const nearestClip = (colour: Colour): number => {
  const farness = (clip: number) =>
    Math.hypot(...colourOf(clip).map((value, channel) => value - (colour[channel] ?? 0)));
  const clips = Array.from({ length: MOST_CLIPS }, (_, clip) => clip);
  return clips.reduce((best, clip) => (farness(clip) < farness(best) ? clip : best));
};

/** Which clips a film shows, by the colour above the middle of every frame. */
export const readColourShots = async (film: string): Promise<ColourShot[]> => {
  const { stdout } = await run(
    'ffmpeg',
    [
      ...['-v', 'error', '-i', film, '-map', '0:v:0', '-fps_mode', 'passthrough'],
      ...['-vf', 'crop=iw/8:ih/8:iw*7/16:ih/4,scale=1:1:flags=area'],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 2 ** 24 },
  );
  const shots: ColourShot[] = [];
  for (let frame = 0; frame < stdout.length / 3; frame++) {
    const [red = 0, green = 0, blue = 0] = stdout.subarray(frame * 3);
    const clip = nearestClip([red, green, blue]);
    const last = shots.at(-1);
    if (last?.clip === clip) last.to = frame + 1;
    else shots.push({ clip, from: frame, to: frame + 1 });
  }
  return shots;
};

/** How far a colour may be off after it was encoded and drawn. */
const SAME_COLOUR = 12;

/** Dots of a surface have others like them so far away; where two colours meet, others lie between. */
const SURFACE = 4;

/** How many dots of a picture, such as a window's, have the colours of these clips. */
export const countClipDots = async (picture: string, clips: number[]): Promise<number> => {
  const { stdout } = await run(
    'ffmpeg',
    ['-v', 'error', '-i', picture, '-f', 'image2pipe', '-c:v', 'ppm', '-'],
    { encoding: 'buffer', maxBuffer: 2 ** 26 },
  );
  const [head = '', width = ''] =
    /^P6\s(\d+)\s\d+\s\d+\s/.exec(stdout.toString('latin1', 0, 32)) ?? [];
  const dots = stdout.subarray(head.length);
  // A window has greys of its own.
  const colours = clips.map(colourOf).filter((own) => new Set(own).size > 1);
  const has = (own: Colour, dot: number) =>
    own.every((value, channel) => Math.abs(value - (dots[dot * 3 + channel] ?? 0)) < SAME_COLOUR);
  const across = SURFACE;
  const down = SURFACE * Number(width);
  let count = 0;
  for (let dot = 0; dot < dots.length / 3; dot++)
    if (colours.some((own) => [0, across, down, across + down].every((far) => has(own, dot + far))))
      count++;
  return count;
};
