import { explicitRotationFilter, fitFilter } from '../../../backend/tools/filters.ts';
import { fadeUnderBlack, IN_STEREO, LIMITER } from '../../../backend/tools/sound-filters.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { RenderPlan } from '../../../common/films/render-plan.ts';
import type { PlacedSong } from './soundtrack.ts';

/** One cut, counted in frames: a small copy and its original show the same. */
export type FilmCut = {
  file: string;
  /** Of the source, at its own rate. */
  firstFrame: number;
  sourceFps: number;
  /** Of the film. */
  frames: number;
  /** Clockwise degrees from the way the picture is stored. */
  rotation: number;
  /** Seconds that whoever opens the file leaves out at its beginning. */
  skipped?: number;
};

export type Canvas = { width: number; height: number };

export type Film = {
  songs: PlacedSong[];
  cuts: FilmCut[];
  /** Black frames at the end, while the music fades away. */
  blackFrames: number;
};

/** Far less than a frame, and enough that rounded times of two copies fall on the same one. */
const NUDGE = 0.005;

/** Half a frame early: the times of two copies differ by less. */
export const startOf = ({ firstFrame, sourceFps }: FilmCut): number =>
  (firstFrame - 0.5) / sourceFps;

const cutChain = (cut: FilmCut, canvas: Canvas): string => {
  const { width, height } = canvas;
  const { frames, rotation, skipped = 0 } = cut;
  const start = Math.max(0, startOf(cut) - skipped);
  return [
    `trim=start=${start.toFixed(5)}:duration=${(frames / FILM_FPS + 1).toFixed(2)}`,
    `setpts=PTS-STARTPTS+${NUDGE}/TB`,
    `fps=${FILM_FPS}`,
    explicitRotationFilter(rotation) + fitFilter(canvas),
    `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2`,
    'setsar=1',
    'format=yuv420p',
    'tpad=stop_mode=clone:stop=-1',
    `trim=end_frame=${frames}`,
  ].join();
};

const songChain = ({ from, to, at, fadeIn, fadeOut }: PlacedSong): string =>
  [
    `atrim=start=${from.toFixed(4)}:end=${to.toFixed(4)}`,
    'asetpts=PTS-STARTPTS',
    'aresample=44100',
    IN_STEREO,
    ...(fadeIn > 0 ? [`afade=t=in:d=${fadeIn.toFixed(4)}`] : []),
    ...(fadeOut > 0
      ? [`afade=t=out:st=${(to - from - fadeOut).toFixed(4)}:d=${fadeOut.toFixed(4)}`]
      : []),
    `adelay=delays=${Math.round(at * 1000)}:all=1`,
  ].join();

/** How FFmpeg makes the film, from whatever copies of its sources there are. */
export const planFilm = (
  { songs, cuts, blackFrames }: Film,
  canvas: Canvas,
): Required<RenderPlan> => {
  const frames = cuts.reduce((sum, cut) => sum + cut.frames, blackFrames);
  const seconds = frames / FILM_FPS;
  const size = `${canvas.width}x${canvas.height}`;
  const black = { type: 'black' as const, size, duration: blackFrames / FILM_FPS + 1 };

  const songLabels = songs.map((_, place) => `[song${place}]`);
  const pictures = cuts.map((cut, place) => ({
    chain: `[${songs.length + place}:v:0]${cutChain(cut, canvas)}`,
    label: `[cut${place}]`,
  }));
  if (blackFrames > 0)
    pictures.push({
      chain: `[${songs.length + cuts.length}:v:0]fps=${FILM_FPS},setsar=1,format=yuv420p,trim=end_frame=${blackFrames}`,
      label: '[black]',
    });
  const fade = fadeUnderBlack(seconds - blackFrames / FILM_FPS, seconds);
  const graph = [
    ...songs.map((song, place) => `[${place}:a:0]${songChain(song)}${songLabels[place]}`),
    // A moment longer than the picture: an encoder that ends with the shorter keeps every frame.
    `${songLabels.join('')}amix=inputs=${songs.length}:duration=longest:normalize=0${songs.length > 1 ? `,${LIMITER}` : ''}${fade},apad,atrim=end=${(seconds + 0.1).toFixed(3)}[sound]`,
    ...pictures.map(({ chain, label }) => chain + label),
    `${pictures.map(({ label }) => label).join('')}concat=n=${pictures.length}:v=1:a=0[final]`,
  ];
  return {
    version: 2,
    inputs: [
      ...songs.map(({ type, file }) => ({ type, name: file })),
      ...cuts.map(({ file }) => ({ type: 'clip' as const, name: file })),
      ...(blackFrames > 0 ? [black] : []),
    ],
    filter_complex: graph.join(';'),
    map_v: '[final]',
    map_a: '[sound]',
    output_sec: seconds,
  };
};
