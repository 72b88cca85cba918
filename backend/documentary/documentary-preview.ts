/*
 * Turns the chosen ranges of a film into one small MP4, kept under a name made from the ranges and
 * the state of the files. The ranges are laid end to end first; each then becomes an FFmpeg input
 * with its own picture chain, and the sound is planned on the same seconds. A long speech is
 * split, its parts are made by the same function and then joined.
 */
import { isAbsolute, join } from 'node:path';
import type { SpeechPreviewRequest } from '../../common/bridge/documentary.ts';
import type { TimeSpan } from '../../common/films/documentary.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { withJoinedFilms } from '../renders/joining.ts';
import { shotFilters } from '../renders/shot-filters.ts';
import { assertUnchanged, readSource, readStreams, type Source } from '../renders/sources.ts';
import { makeOnce, veloranTimelineHash } from '../renders/timeline-cache.ts';
import { enterShot } from '../tools/clip-entry.ts';
import { ffmpegTime } from '../tools/ffmpeg-time.ts';
import { withoutTeeth } from '../tools/filters.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { type SoundPiece, soundTrack } from '../tools/sound-track.ts';

const CANVAS = { width: 960, height: 540 };
/** Each is opened twice, for its picture and for its sound. */
const MOST_AT_ONCE = 40;

interface PlacedRange extends TimeSpan {
  /** Second of the preview. */
  at: number;
}

const assertPlayable = ({ file, ranges }: SpeechPreviewRequest): void => {
  if (!isAbsolute(file) || ranges.length === 0) throw new Error('Invalid clip');
  // NaN fails the comparisons, and an infinite end is caught by itself; a start below a finite end
  // is then finite too.
  if (!ranges.every(({ start, end }) => start >= 0 && end > start && Number.isFinite(end)))
    throw new Error('Invalid range');
};

/**
 * Adds up the lengths as it goes: ranges 1 to 3 and 10 to 11.5 are placed at 0 and 2.
 */
const inRow = (ranges: TimeSpan[]): PlacedRange[] => {
  let length = 0;
  return ranges.map(({ start, end }) => {
    const at = length;
    length += end - start;
    return { start, end, at };
  });
};

const pictureOf = (
  { path, colours, rate, isInterlaced }: Source,
  { start, end, at }: PlacedRange,
  index: number,
) => {
  // Both edges are rounded on the preview's clock, not each length by itself, so errors do not add
  // up. At 25 frames a second, two ranges of 0.5 seconds have the edges 0, 13 and 25: 13 frames,
  // then 12, together one second.
  const [first, next] = [at, at + end - start].map((time) => Math.round(time * FILM_FPS)) as [
    number,
    number,
  ];
  // The sound begins where it must, the picture on the nearest frame.
  const { options, ...entry } = enterShot(path, start + first / FILM_FPS - at);
  const sourceSeconds = end - start;
  const shot = {
    ...{ canvas: CANVAS, fps: FILM_FPS, speed: 1 },
    ...{ entry, sourceSeconds, colours, rate },
  };
  const filters = withoutTeeth(isInterlaced) + shotFilters(shot);
  // A little more is read than the range needs, and trim then keeps the exact number of frames.
  return {
    input: {
      file: path,
      options: [...options, '-t', ffmpegTime(entry.lead + sourceSeconds + 0.1)],
    },
    chain: `[${index}:v:0]${filters},trim=end_frame=${next - first}[v${index}]`,
  };
};

/** One film of several previews, which have their sound with them. */
const joinPreviews = async (previews: string[], folder: string): Promise<string> => {
  const target = join(folder, `${veloranTimelineHash(previews)}.mp4`);
  // The parts were encoded with the same settings, so their streams are copied and not encoded
  // again.
  await makeOnce(target, (work) =>
    withJoinedFilms(previews, work, (joined) =>
      runFFmpeg({
        inputs: [joined],
        output: ['-map', '0:v', '-map', '0:a', '-c', 'copy', '-movflags', '+faststart', work],
      }),
    ),
  );
  return target;
};

/** Shows a speech as its ranges make it, small and soon; answers the film's path. */
export const documentaryPreview = async (
  request: SpeechPreviewRequest,
  folder: string,
): Promise<string> => {
  assertPlayable(request);
  if (request.ranges.length > MOST_AT_ONCE) {
    const previews: string[] = [];
    // A hundred ranges become parts of 40, 40 and 20. No part is over the limit, so the function
    // calls itself one level deep at most.
    for (let from = 0; from < request.ranges.length; from += MOST_AT_ONCE) {
      const part = request.ranges.slice(from, from + MOST_AT_ONCE);
      previews.push(await documentaryPreview({ ...request, ranges: part }, folder));
    }
    return joinPreviews(previews, folder);
  }
  const ranges = inRow(request.ranges);
  const source = await readSource(request.file);
  const { version: sound, streams } = await readStreams(request.audioFile || request.file);
  const { path, size, mtimeMs } = source;
  // A file or range that changed gives another name, so an older preview is not taken for this
  // one.
  const key = veloranTimelineHash([path, size, mtimeMs, sound, request.ranges, 3]);
  const target = join(folder, `${key}.mp4`);
  await makeOnce(target, async (work) => {
    const pictures = ranges.map((range, index) => pictureOf(source, range, index));
    const hasSound = streams.some(({ codec_type }) => codec_type === 'audio');
    const pieces = ranges.map(
      ({ start, end, at }): SoundPiece => ({
        ...{ file: sound.path, start: at, end: at + end - start, srcIn: start },
      }),
    );
    const seconds = pieces.at(-1)?.end ?? 0;
    // The output maps [a] in either case, so a track of the full length is asked for even when
    // there are no pieces. Its inputs are numbered behind the pictures: after three of those, from
    // 3.
    const heard = soundTrack(hasSound ? pieces : [], seconds, { firstInput: pictures.length });
    const labels = pictures.map((_, index) => `[v${index}]`).join('');
    const joined = `${labels}concat=n=${pictures.length}[v]`;
    const graph = [...pictures.map(({ chain }) => chain), joined, heard.graph].join(';');
    const run = runFFmpeg({
      inputs: [...pictures.map(({ input }) => input), ...heard.inputs],
      output: [
        ...['-filter_complex', graph, '-map', '[v]', '-map', '[a]'],
        ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '23', '-pix_fmt', 'yuv420p'],
        ...['-c:a', 'aac', '-movflags', '+faststart', work],
      ],
      stallMs: LOST_AFTER_MS,
    });
    // To FFmpeg a drive that went away can look like the end of the clip.
    await run.finally(() => assertUnchanged(source));
  });
  return target;
};
