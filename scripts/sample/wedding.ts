/*
 * Builds the footage of a made-up wedding day from still pictures. DAY is the plan: each part
 * gives an hour, a colour grade, lights and a sound, and its shots name a picture, a camera, a
 * move and a length. makeWedding starts all parts at once but passes the clips through a limited
 * number of slots, while the songs are made alongside. Names and dates follow from the place in
 * the plan, so they do not depend on which clip is finished first. The lights are drawn into a
 * scratch folder that is removed at the end.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createSlots } from '../../backend/tools/slots.ts';
import { drawLights, type Lights } from './lights.ts';
import { type Camera, type Grade, type MOVES, makePictureClip } from './picture-clip.ts';
import { makeSong, type SongPlan } from './song.ts';

const PICTURES = fileURLToPath(new URL('pictures', import.meta.url));

type CameraName = 'main' | 'slow' | 'drone' | 'phone';

const LYING = { width: 960, height: 540 };
/**
 * The card is a folder under Footage and the prefix starts the file name, so the first clip of
 * main is Camera A/Card 1/A0001.mp4. Only main and phone set hasSound.
 */
const CAMERAS: Record<CameraName, Camera & { card: string; prefix: string }> = {
  main: {
    ...LYING,
    fps: 25,
    hasSound: true,
    tremble: 0.0006,
    card: 'Camera A/Card 1',
    prefix: 'A',
  },
  slow: { ...LYING, fps: 50, tremble: 0.0004, card: 'Camera B/Card 1', prefix: 'B' },
  drone: { ...LYING, fps: 30, tremble: 0, card: 'Drone', prefix: 'DRONE_' },
  phone: {
    ...{ width: 540, height: 960, upright: true, fps: 30, hasSound: true, tremble: 0.003 },
    ...{ card: 'Phone', prefix: 'IMG_' },
  },
};

type Shot = [picture: string, camera: CameraName, move: keyof typeof MOVES, seconds: number];

interface Part {
  section: string;
  /**
   * The UTC hour of the first shot. Keep the hours rising from part to part and far enough apart,
   * as the returned clips stand in the order of DAY and are not sorted by date.
   */
  hour: number;
  grade: Grade;
  lights: Lights;
  /**
   * An expression of the time t. In the party's one, mod(t,0.5) restarts the fading 55 Hz tone
   * every half second, which is 120 beats a minute.
   */
  sound: string;
  shots: Shot[];
}

/** The usual parts of a film, each with as many clips as two short songs ask for, and some more. */
const DAY: Part[] = [
  {
    section: 'preparation',
    hour: 9,
    grade: { light: 1.06, colour: 0.8 },
    lights: { count: 60, radius: 14, colours: [[255, 250, 240]], strength: 0.35 },
    sound: '0.01*(random(0)-0.5)',
    shots: [
      ['preparation-01', 'main', 'closer', 7],
      ['preparation-07', 'main', 'right', 6],
      ['preparation-05', 'slow', 'detail', 4.5],
      ['preparation-02', 'main', 'away', 8],
      ['preparation-08', 'slow', 'closer', 4.5],
      ['preparation-08', 'phone', 'rise', 6],
    ],
  },
  {
    section: 'ceremony',
    hour: 13,
    grade: { light: 0.78, colour: 0.85 },
    lights: {
      ...{ count: 70, radius: 11, strength: 0.8 },
      colours: [
        [255, 238, 236],
        [250, 205, 205],
      ],
    },
    sound: '0.006*(random(0)-0.5)+0.02*sin(2*PI*196*t)*(1+sin(2*PI*0.3*t))',
    shots: [
      ['ceremony-01', 'main', 'closer', 9],
      ['ceremony-01', 'slow', 'detail', 4.5],
      ['ceremony-03', 'main', 'right', 7],
      ['ceremony-03', 'slow', 'closer', 5],
      ['ceremony-05', 'main', 'away', 8],
      ['ceremony-05', 'phone', 'rise', 5],
    ],
  },
  {
    section: 'outdoor',
    hour: 17,
    grade: { light: 1, colour: 1.15 },
    lights: { count: 50, radius: 26, colours: [[255, 232, 170]], strength: 0.3 },
    sound: '0.03*(random(0)-0.5)*(1+0.6*sin(2*PI*0.2*t))',
    shots: [
      ['outdoor-07', 'drone', 'right', 8],
      ['outdoor-06', 'drone', 'closer', 7],
      ['outdoor-04', 'main', 'closer', 8],
      ['outdoor-01', 'main', 'left', 7],
      ['outdoor-01', 'slow', 'detail', 5],
      ['outdoor-03', 'main', 'away', 6],
      ['outdoor-08', 'slow', 'rise', 4.5],
      ['outdoor-08', 'main', 'right', 6],
      ['outdoor-02', 'slow', 'closer', 4.5],
      ['outdoor-02', 'phone', 'away', 5],
      ['outdoor-07', 'drone', 'away', 6],
    ],
  },
  {
    section: 'reception',
    hour: 19,
    grade: { light: 0.72, colour: 1.2 },
    lights: { count: 40, radius: 24, colours: [[255, 205, 130]], strength: 0.35 },
    sound: '0.04*(random(0)-0.5)*(1+0.5*sin(2*PI*0.7*t))',
    shots: [
      ['reception-01', 'main', 'closer', 7],
      ['reception-02', 'main', 'closer', 7],
      ['party-03', 'slow', 'closer', 4.5],
      ['reception-06', 'main', 'rise', 6],
      ['reception-06', 'slow', 'closer', 4.5],
      ['reception-08', 'main', 'away', 6],
      ['reception-08', 'slow', 'left', 4.5],
      ['reception-07', 'main', 'away', 7],
      ['reception-07', 'slow', 'detail', 4.5],
    ],
  },
  {
    section: 'party',
    hour: 22,
    grade: { light: 0.6, colour: 1.1 },
    lights: {
      ...{ count: 45, radius: 30, strength: 0.3 },
      colours: [
        [255, 190, 110],
        [235, 120, 200],
        [110, 160, 255],
      ],
    },
    sound: '0.25*sin(2*PI*55*t)*exp(-9*mod(t,0.5))+0.02*(random(0)-0.5)',
    shots: [
      ['party-02', 'main', 'closer', 8],
      ['party-02', 'slow', 'detail', 4.5],
      ['party-07', 'main', 'left', 6],
      ['party-01', 'main', 'right', 7],
      ['party-01', 'phone', 'rise', 5],
      ['party-04', 'slow', 'away', 5],
      ['party-10', 'main', 'closer', 7],
      ['party-09', 'phone', 'closer', 6],
    ],
  },
];

const SONGS: Record<string, SongPlan> = {
  'First light.mp3': { bpm: 124, seconds: 50.5 },
  'All night.mp3': { bpm: 128, seconds: 54.5, key: 3 },
};

/**
 * Lengths and frame rates are copied from the plan, not measured in the finished files.
 */
export interface SampleWedding {
  /** In the order they were filmed. */
  clips: { path: string; section: string; seconds: number; fps: number }[];
  songs: string[];
}

/**
 * The fourth shot of a part that begins at 9 is dated 09:15 UTC. From the thirteenth on, the dates
 * would run into the next hour.
 */
const MINUTES_BETWEEN_SHOTS = 5;

/** Makes a small wedding: 40 clips on the cards of four cameras, and two songs. */
export const makeWedding = async (
  folder: string,
  onClip: (done: number, all: number) => void = () => {},
): Promise<SampleWedding> => {
  const scratch = await mkdtemp(join(tmpdir(), 'tovix-sample-'));
  // Three quarters of the processors, rounded up, but two at least: 8 give 6 slots, 1 gives 2.
  const inTurn = createSlots(Math.max(2, Math.ceil(availableParallelism() * 0.75)));
  const all = DAY.flatMap(({ shots }) => shots).length;
  let done = 0;
  // Shared by all parts, because a camera returns in later ones: main films three shots of the
  // preparation, so its first in the ceremony is A0004.
  const filmed = { main: 0, slow: 0, drone: 0, phone: 0 };
  const makePart = async ({ section, hour, grade, lights, sound, shots }: Part) => {
    // The promise is kept, not awaited: all shots of a part share one drawing, and every clip gets
    // its number before anything waits. An await here would number the parts in the order in which
    // their lights are finished.
    const drawing = drawLights(join(scratch, `${section}.pam`), lights);
    return Promise.all(
      shots.map(async ([picture, cameraName, move, seconds], index) => {
        const camera = CAMERAS[cameraName];
        filmed[cameraName] += 1;
        const name = `${camera.prefix}${String(filmed[cameraName]).padStart(4, '0')}.mp4`;
        const card = join(folder, 'Footage', camera.card);
        // Several shots prepare the same card at once; recursive also accepts a folder that is
        // there already.
        await mkdir(card, { recursive: true });
        const clip = {
          ...{ move, seconds, camera, sound, grade, lights: await drawing },
          picture: join(PICTURES, `${picture}.jpg`),
          filmedAt: new Date(Date.UTC(2026, 5, 20, hour, index * MINUTES_BETWEEN_SHOTS)),
        };
        // Folder and lights are ready before a slot is asked for, so waiting for them keeps none
        // occupied.
        const path = await inTurn(() => makePictureClip(card, name, clip));
        done += 1;
        onClip(done, all);
        return { path, section, seconds, fps: camera.fps };
      }),
    );
  };
  try {
    const songs = join(folder, 'Songs');
    await mkdir(songs, { recursive: true });
    const [clips, songPaths] = await Promise.all([
      Promise.all(DAY.map(makePart)),
      Promise.all(Object.entries(SONGS).map(([name, plan]) => makeSong(songs, name, plan))),
    ]);
    // Promise.all keeps the order of its input, so flattening gives the order of DAY, whichever
    // clip was ready first.
    return { clips: clips.flat(), songs: songPaths };
  } finally {
    await rm(scratch, { recursive: true, force: true });
  }
};
