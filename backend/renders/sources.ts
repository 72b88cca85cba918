import { resolve } from 'node:path';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import { createMemory } from '../../common/memory.ts';
import { fileRotation } from '../../common/picture/file-rotation.ts';
import type { SourceStream } from '../../common/picture/render-canvas.ts';
import { areBright, type BrightColours } from '../tools/bright-colours.ts';
import { lookAtFile } from '../tools/drive-lines.ts';
import { playbackRate } from '../tools/frame-rate.ts';
import {
  type ProbedMedia,
  type ProbedStream,
  pictureWait,
  probeMedia,
} from '../tools/probe-media.ts';
import { createSlots } from '../tools/slots.ts';
import { createTimeLimit } from '../tools/time-limit.ts';

/** A file as it is now: it changes with its place, its size and its time. */
export interface SourceVersion {
  path: string;
  size: number;
  mtimeMs: number;
}

/** How colours are coded: in the words of FFmpeg's `scale`, or bright ones in those of a stream. */
export type SourceColours = 'bt601' | 'bt709' | 'bt2020' | BrightColours;

export interface Source extends SourceVersion {
  /** The picture, with its size in square pixels. */
  stream: SourceStream;
  colours: SourceColours;
  /** Each picture is two halves, one after the other: what moves has teeth. */
  isInterlaced: boolean;
  /** By how many degrees to the right FFmpeg turns the picture, as its camera was held. */
  turned: number;
  /** Pictures a second; 0 when unknown. */
  rate: number;
  /** Seconds of picture; absent where only the whole file tells them. */
  duration?: number;
}

type PictureStream = ProbedStream & {
  color_space?: string;
  color_transfer?: string;
  field_order?: string;
  sample_aspect_ratio?: string;
};

export const readVersion = async (file: string): Promise<SourceVersion> => {
  const path = resolve(file);
  const { size, mtimeMs } = await lookAtFile(path);
  return { path, size, mtimeMs };
};

/** Older cameras store a wide picture in fewer columns. */
const inSquarePixels = (picture: PictureStream): SourceStream => {
  const [across = 0, down = 0] = (picture.sample_aspect_ratio ?? '').split(':').map(Number);
  const stretch = across > 0 && down > 0 ? across / down : 1;
  return { ...picture, width: picture.width && Math.round(picture.width * stretch) };
};

const coloursOf = ({ color_space = '', color_transfer = '' }: PictureStream): SourceColours => {
  if (areBright(color_transfer)) return color_transfer;
  if (color_space.startsWith('bt2020')) return 'bt2020';
  return ['bt470bg', 'smpte170m'].includes(color_space) ? 'bt601' : 'bt709';
};

const isInHalves = ({ field_order = '' }: PictureStream): boolean =>
  ['tt', 'bb', 'tb', 'bt'].includes(field_order);

const REMEMBERED = 5000;
const probes = createMemory<ProbedMedia>({ most: REMEMBERED });
const inSlot = createSlots(8);

/** A file with the streams in it. */
export const readStreams = async (
  file: string,
): Promise<Pick<ProbedMedia, 'streams' | 'format'> & { version: SourceVersion }> => {
  const version = await readVersion(file);
  const probe = () => probeMedia(version.path, ['-show_streams', '-show_format']);
  const { streams, format } = await probes(JSON.stringify(version), () => inSlot(probe));
  return { version, streams, format };
};

const unavailable = () => new Error(SOURCES_AWAY);

/** A drive that sleeps takes a while to wake up; one that went away may never answer. */
const LONGEST_LOOK_MS = 60_000;

/** Throws when the file is gone, or its drive does not answer. */
export const findSource = (file: string): Promise<SourceVersion> =>
  new Promise((resolve, reject) => {
    const giveUp = () => reject(unavailable());
    const limit = createTimeLimit(LONGEST_LOOK_MS, giveUp);
    void readVersion(file).then(resolve, giveUp).finally(limit.forget);
  });

/** Throws when the file is gone, or another one lies in its place. */
export const assertUnchanged = async ({ path, size, mtimeMs }: SourceVersion): Promise<void> => {
  const now = await findSource(path);
  if (now.size !== size || now.mtimeMs !== mtimeMs) throw unavailable();
};

/** To FFmpeg a drive that went away can look like the end of a file: then the work has failed. */
export const whileUnchanged = async <T>(files: string[], work: () => Promise<T>): Promise<T> => {
  const versions = await Promise.all([...new Set(files)].map(findSource));
  return work().finally(() => Promise.all(versions.map(assertUnchanged)));
};

export const readSource = async (file: string): Promise<Source> => {
  const { version, streams, format } = await readStreams(file).catch(() => {
    throw unavailable();
  });
  const picture = streams.find(({ codec_type }) => codec_type === 'video');
  if (!picture) throw new Error('Source video is unavailable.');
  return {
    ...version,
    stream: inSquarePixels(picture),
    colours: coloursOf(picture),
    isInterlaced: isInHalves(picture),
    turned: fileRotation(picture),
    rate: playbackRate(picture),
    duration: Number(picture.duration) + pictureWait(picture, format) || undefined,
  };
};
