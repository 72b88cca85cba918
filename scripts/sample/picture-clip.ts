import { turnClip } from '../../tests/support/clips.ts';
import { makeMedia } from '../../tests/support/media.ts';

/** What a picture shows of itself: the middle of the view, 0 to 1 each way, and how close it is. */
type View = [x: number, y: number, closeness: number];

export const MOVES = {
  closer: [
    [0.5, 0.5, 1.06],
    [0.5, 0.52, 1.32],
  ],
  away: [
    [0.5, 0.53, 1.4],
    [0.5, 0.5, 1.08],
  ],
  left: [
    [0.6, 0.5, 1.3],
    [0.4, 0.5, 1.3],
  ],
  right: [
    [0.4, 0.5, 1.3],
    [0.6, 0.5, 1.3],
  ],
  rise: [
    [0.5, 0.64, 1.5],
    [0.5, 0.38, 1.5],
  ],
  detail: [
    [0.46, 0.56, 2],
    [0.53, 0.52, 2.15],
  ],
} satisfies Record<string, [View, View]>;

export interface Camera {
  fps: number;
  width: number;
  height: number;
  /** Held upright: the picture is stored lying, with a note to turn it. */
  upright?: boolean;
  hasSound?: boolean;
  /** How far the hand trembles, as a share of the picture. */
  tremble: number;
}

/** As factors of what the picture has. */
export interface Grade {
  light: number;
  colour: number;
}

export interface PictureClip {
  picture: string;
  grade: Grade;
  /** A picture of soft lights that drifts past in front. */
  lights: string;
  move: keyof typeof MOVES;
  seconds: number;
  camera: Camera;
  /** What the microphone hears, as an expression of the time. */
  sound: string;
  filmedAt: Date;
}

/** The corners of the view in every frame, for FFmpeg's perspective filter. */
const followView = ({ move, seconds, camera }: PictureClip): string => {
  const [from, to] = MOVES[move];
  const time = `(on/${camera.fps})`;
  const share = `(on/${camera.fps * seconds})`;
  const between = (part: 0 | 1 | 2) => `(${from[part]}+${to[part] - from[part]}*${share})`;
  const tremor = (pace: number) =>
    `${camera.tremble}*(sin(${7 * pace}*${time})+sin(${17.3 * pace}*${time}))`;
  const x = `(${between(0)}+${tremor(1)})`;
  const y = `(${between(1)}+${tremor(1.3)})`;
  const half = `0.5/${between(2)}`;
  const corners = [
    [`${x}-${half}`, `${y}-${half}`],
    [`${x}+${half}`, `${y}-${half}`],
    [`${x}-${half}`, `${y}+${half}`],
    [`${x}+${half}`, `${y}+${half}`],
  ];
  return corners
    .map(([left, top], corner) => `x${corner}='W*(${left})':y${corner}='H*(${top})'`)
    .join(':');
};

/** Lets a camera move over a picture, with lights that drift past in front of it. */
export const makePictureClip = async (
  folder: string,
  name: string,
  clip: PictureClip,
): Promise<string> => {
  const { fps, width, height, upright, hasSound } = clip.camera;
  const cover = (size: string) => `scale=${size}:force_original_aspect_ratio=increase`;
  const hold = 'loop=-1:1,setpts=N';
  const tint = `(val-128)*${clip.grade.colour}+128`;
  const grade = `lutyuv=y='clip(val*${clip.grade.light},0,255)':u='${tint}':v='${tint}'`;
  const drift = (pace: number) => `${0.1 * pace}+${0.08 * pace}*t`;
  const graph = [
    `[0]${cover(`${width}:${height}`)},crop=${width}:${height},format=yuv420p,${grade},${hold}`,
    `perspective=sense=source:eval=frame:${followView(clip)}[view]`,
  ].join();
  const lights = `[1]${cover(`${width * 1.3}:${height * 1.3}`)},format=yuva420p,${hold}[lights]`;
  const path = await makeMedia(
    folder,
    name,
    ...['-filter_threads', '1', '-framerate', `${fps}`, '-i', clip.picture],
    ...['-framerate', `${fps}`, '-i', clip.lights],
    ...(hasSound ? ['-f', 'lavfi', '-i', `aevalsrc='${clip.sound}':s=48000`] : []),
    '-filter_complex',
    `${graph};${lights};[view][lights]overlay=x='-(w-W)*(${drift(1)})':y='-(h-H)*(1-${drift(0.9)})'${upright ? ',transpose=2' : ''}[film]`,
    ...['-map', '[film]', ...(hasSound ? ['-map', '2:a', '-b:a', '96k'] : [])],
    ...['-t', `${clip.seconds}`, '-r', `${fps}`, '-threads', '1'],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '22', '-g', `${fps}`],
    ...['-metadata', `creation_time=${clip.filmedAt.toISOString()}`],
  );
  if (upright) await turnClip(path, 90);
  return path;
};
