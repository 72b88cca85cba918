import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import type { ReadCut, ReadTimeline } from './read-timeline.ts';

const FPS = 25;
/**
 * An editor shows the picture that stands at a frame's beginning, where FFmpeg takes the nearest: nearly
 * half a frame later, that is the same.
 */
const LATER = `${0.499 / FPS}/TB`;
/** Seconds that are read before a clip's first picture, which may have begun before its moment. */
const LEAD = 0.1;
const WIDTH = 160;
const HEIGHT = 90;
const IN_FRAME = `pad=${WIDTH}:${HEIGHT}:-1:-1,setsar=1,format=gray`;
const SMALL = `scale=${WIDTH}:${HEIGHT}:force_original_aspect_ratio=decrease,${IN_FRAME}`;
/** Of the timeline's frame. */
const FRAME_WIDTH = 1920;

const resize = ({ scale, of }: ReadCut['size']): string => {
  const factor =
    of === 'frame' ? `min(${WIDTH}/iw\\,${HEIGHT}/ih)*${scale}` : (scale * WIDTH) / FRAME_WIDTH;
  return `scale=iw*${factor}:ih*${factor}`;
};

const framesIn = (pixels: Buffer): Buffer[] => {
  const size = WIDTH * HEIGHT;
  return Array.from({ length: pixels.length / size }, (_, index) =>
    pixels.subarray(index * size, (index + 1) * size),
  );
};

/** The small grey frames of a film. */
export const framesOfFilm = async (file: string): Promise<Buffer[]> => {
  const { output } = await runFFmpeg({
    inputs: [{ file }],
    output: ['-map', '0:v', '-vf', SMALL, '-f', 'rawvideo', '-'],
  });
  return framesIn(output);
};

/** Plays the pictures of a timeline, which lie end to end, as an editor would: in small grey frames. */
export const framesOfTimeline = async ({ cuts }: ReadTimeline): Promise<Buffer[]> => {
  const pictures = cuts.filter(({ kind }) => kind === 'video');
  const entryOf = ({ sourceIn }: ReadCut) => Math.max(0, sourceIn - LEAD);
  const chains = pictures.map((cut, index) => {
    const { start, end, speed, rotation, size, sourceIn } = cut;
    const lead = (sourceIn - entryOf(cut)).toFixed(6);
    const turns = Array.from({ length: rotation / 90 }, () => 'transpose=clock');
    const filters = [
      ...[`settb=AVTB,setpts=(PTS-${lead}/TB)/${speed}+${LATER}`, `fps=${FPS}:start_time=0`],
      ...[`trim=end_frame=${Math.round((end - start) * FPS)}`, resize(size), ...turns],
      ...[`crop=min(iw\\,${WIDTH}):min(ih\\,${HEIGHT})`, IN_FRAME],
    ];
    return `[${index}:v]${filters.join()}[c${index}]`;
  });
  const clips = pictures.map((_, index) => `[c${index}]`).join('');
  const { output } = await runFFmpeg({
    inputs: pictures.map((cut) => ({
      ...{ file: cut.file, options: ['-threads', '1', '-ss', entryOf(cut).toFixed(6)] },
    })),
    output: [
      ...['-filter_complex', `${chains.join(';')};${clips}concat=n=${pictures.length}[film]`],
      ...['-map', '[film]', '-f', 'rawvideo', '-'],
    ],
  });
  return framesIn(output);
};

/** The part of a picture that another shows differently. */
export const differenceOf = (a: Buffer, b: Buffer): number => {
  let pixels = 0;
  for (let index = 0; index < a.length; index++)
    if (Math.abs((a[index] ?? 0) - (b[index] ?? 0)) > 100) pixels++;
  return pixels / a.length;
};
