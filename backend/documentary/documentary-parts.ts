import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import type { UpdateWork } from '../../common/progress/work-progress.ts';
import { renderStretch, type Stretch } from '../renders/cuts.ts';
import { withJoinedFilms, withJoinedSounds } from '../renders/joining.ts';
import { SHOTS_AT_ONCE } from '../renders/render-shot.ts';
import { assertUnchanged, readSource, readStreams, type Source } from '../renders/sources.ts';
import { makeOnce, usableCachedMovie, veloranTimelineHash } from '../renders/timeline-cache.ts';
import { withinSource } from '../timelines/sources/within-source.ts';
import { ffmpegTime } from '../tools/ffmpeg-time.ts';
import { LOST_AFTER_MS, runFFmpeg } from '../tools/run-ffmpeg.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { type SoundPiece, soundTrack } from '../tools/sound-track.ts';
import type { DocumentaryLayout, ShownPiece, SpokenRange } from './documentary-layout.ts';

/** What the film of speeches is joined from: each piece of picture and of sound is made once. */

/** Each grows whenever the same piece would come out differently. */
const RENDERER_VERSION = 4;
const SOUND_VERSION = 5;
/** Keeps the cut from one word to another from clicking. */
const FADE_SECONDS = 0.004;

export interface PartsFormat {
  canvas: Canvas;
  fps: number;
  /** Where the parts are kept. */
  folder: string;
}

export interface Part {
  file: string;
  kind: 'speech' | 'broll' | 'sound';
  frames: number;
  make: (run: PartRun) => Promise<unknown>;
}

interface PartRun {
  target: string;
  threads: number;
  onProgress: (fraction: number) => void;
}

/** Where the last picture begins: cameras take up sound for a moment more, and a word may lie there. */
const lastPicture = ({ duration = Infinity, rate }: Source, fps: number): number =>
  Math.max(0, duration - 1 / Math.min(fps, rate || fps));

export const picturePart = async (
  piece: ShownPiece,
  { folder, canvas, fps }: PartsFormat,
): Promise<Part> => {
  const { file, srcIn, tlStart, tlEnd, speed = 1, rotation, color, kind = 'broll' } = piece;
  const source = await readSource(file);
  const frames = Math.round((tlEnd - tlStart) * fps);
  // A speech to its clip's end holds the last picture: begun earlier, all would lag behind its words.
  const begin =
    kind === 'speech'
      ? Math.min(srcIn, lastPicture(source, fps))
      : withinSource(piece, source, fps).srcIn;
  const stretch: Stretch = {
    // What reckoning leaves behind the last digit depends on all that comes before.
    start: Number(ffmpegTime(begin)),
    ...{ frames, speed, rotation, color },
    sourceSeconds: (frames / fps) * speed,
  };
  const { path, size, mtimeMs } = source;
  const key = veloranTimelineHash([RENDERER_VERSION, canvas, fps, path, size, mtimeMs, stretch]);
  return {
    ...{ kind, frames, file: join(folder, 'pictures', `${key}.mp4`) },
    make: (run) => renderStretch(stretch, source, { canvas, fps, ...run }),
  };
};

const writeSound = (target: string, pieces: SoundPiece[], seconds: number) => {
  const { inputs, graph } = soundTrack(pieces, seconds);
  const output = ['-filter_complex', graph, '-map', '[a]', '-c:a', 'pcm_s16le', target];
  return runFFmpeg({ inputs, output, stallMs: LOST_AFTER_MS });
};

const silentPart = (frames: number, { folder, fps }: PartsFormat): Part => ({
  ...{ kind: 'sound', frames, file: join(folder, 'sounds', `silence-${frames}-${fps}.wav`) },
  make: ({ target }) => writeSound(target, [], frames / fps),
});

/** All that is heard of a clip, every range as long as its picture. */
const soundPart = async (ranges: SpokenRange[], { folder, fps }: PartsFormat): Promise<Part> => {
  const [first, last] = [ranges[0], ranges.at(-1)] as [SpokenRange, SpokenRange];
  const { path, audioPath = path } = first.clip;
  const { version, streams } = await readStreams(audioPath);
  if (!streams.some(({ codec_type }) => codec_type === 'audio'))
    throw new Error('Selected speech audio is unavailable');
  const from = first.at.tlStart;
  const pieces = ranges.map(({ range: { start, end }, at }): SoundPiece => {
    const place = at.tlStart - from;
    return {
      ...{ file: version.path, start: place, end: place + end - start, srcIn: start },
      fade: FADE_SECONDS,
    };
  });
  const frames = Math.round((last.at.tlEnd - from) * fps);
  const heard = ranges.map(({ range }) => range);
  const key = veloranTimelineHash([SOUND_VERSION, fps, version, heard]);
  return {
    ...{ kind: 'sound', frames, file: join(folder, 'sounds', `${key}.wav`) },
    // To FFmpeg a drive that went away can look like the end of the clip.
    make: ({ target }) =>
      writeSound(target, pieces, frames / fps).finally(() => assertUnchanged(version)),
  };
};

/** All that is heard, with silence where nobody speaks. */
export const soundParts = async (
  { speech, total }: DocumentaryLayout,
  format: PartsFormat,
): Promise<Part[]> => {
  const parts: (Part | Promise<Part>)[] = [];
  let filled = 0;
  const fill = (until: number) => {
    const frames = Math.round((until - filled) * format.fps);
    if (frames > 0) parts.push(silentPart(frames, format));
  };
  for (const clip of new Set(speech.map(({ clipIndex }) => clipIndex))) {
    const ranges = speech.filter(({ clipIndex }) => clipIndex === clip);
    fill(ranges[0]?.at.tlStart ?? 0);
    parts.push(soundPart(ranges, format));
    filled = ranges.at(-1)?.at.tlEnd ?? 0;
  }
  fill(total);
  return Promise.all(parts);
};

const inSlot = createSlots(SHOTS_AT_ONCE);

/** Makes those that are not there. */
export const makeParts = async (parts: Part[], update: UpdateWork): Promise<void> => {
  const done = parts.map(() => 0);
  const tell = (part: number, fraction: number) => {
    const { kind, frames } = parts[part] as Part;
    done[part] = fraction * frames;
    const isSame = (_: unknown, index: number) => parts[index]?.kind === kind;
    const total = parts.filter(isSame).reduce((sum, one) => sum + one.frames, 0);
    const reached = done.filter(isSame).reduce((sum, one) => sum + one, 0);
    update(kind, reached / total, { stage: 'Rendering sound clips' });
  };
  const missing = parts.filter(({ kind, file }) => kind !== 'sound' && !usableCachedMovie(file));
  const threads = Math.max(2, Math.ceil(availableParallelism() / Math.max(1, missing.length)));
  const jobs = parts.map(({ file, make }, index) => async () => {
    await makeOnce(
      file,
      (target, onProgress) => make({ target, threads, onProgress }),
      (fraction) => tell(index, fraction),
    );
    tell(index, 1);
  });
  await runJobs(inSlot, jobs);
};

export const filesOf = (parts: Part[]): string[] => parts.map(({ file }) => file);

/** The sound stays as it is until the last encode: a coder's delay would grow from piece to piece. */
export const joinParts = async (
  pictures: Part[],
  sounds: Part[],
  target: string,
): Promise<void> => {
  await withJoinedFilms(filesOf(pictures), target, (picture) =>
    withJoinedSounds(filesOf(sounds), target, (sound) =>
      runFFmpeg({
        inputs: [picture, sound],
        output: ['-map', '0:v', '-map', '1:a', '-c', 'copy', target],
      }),
    ),
  );
};
