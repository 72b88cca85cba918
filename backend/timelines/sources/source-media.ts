import type { ExportMedia, SourceRate, StartTimecode } from '../../../common/films/export-media.ts';
import { fileRotation } from '../../../common/picture/file-rotation.ts';
import { playbackRate, readFrameRate } from '../../tools/frame-rate.ts';
import {
  type ProbedMedia,
  type ProbedStream,
  pictureWait,
  probeMedia as readMedia,
} from '../../tools/probe-media.ts';
import { parseTimecode } from './start-timecode.ts';

/** Sources with the rates and lengths that they really have, as editors count them. */

const NTSC_BASES = [24, 30, 48, 60, 120];
const RATE_TOLERANCE = 0.002;
/** For files without a picture. */
const SOUND_RATE: SourceRate = { fps: 25, timebase: 25, ntsc: false };

/** Undefined for a rate at which no editor counts. */
const knownRate = (rate: number): SourceRate | undefined => {
  const isAt = (fps: number) => Math.abs(rate - fps) <= RATE_TOLERANCE;
  const ntsc = NTSC_BASES.find((base) => isAt((base * 1000) / 1001));
  if (ntsc) return { fps: (ntsc * 1000) / 1001, timebase: ntsc, ntsc: true };
  const whole = Math.round(rate);
  return whole > 0 && isAt(whole) ? { fps: whole, timebase: whole, ntsc: false } : undefined;
};

/** The rate of a number or a text such as "30000/1001", as editors count it: nearly, where none counts so. */
export const frameRate = (value: number | string | undefined): SourceRate => {
  const fps = readFrameRate(value) || SOUND_RATE.fps;
  return knownRate(fps) ?? { fps, timebase: Math.max(1, Math.round(fps)), ntsc: false };
};

/** By what part of it a clip's average may miss the rate that is meant. */
const MOST_DRIFT = 0.01;
/** What phones film at. */
const PHONE_RATES = [30, 60, 120, 240];

/**
 * Phones write times in steps that fit no rate, so that their clips play a hair off their own; in the
 * dark they leave out pictures, and the average lies far below it.
 */
const meantRate = (picture: ProbedStream): number => {
  const average = playbackRate(picture);
  if (knownRate(average)) return average;
  const stored = readFrameRate(picture.r_frame_rate);
  if (Math.abs(average - stored) <= stored * MOST_DRIFT) return stored;
  return PHONE_RATES.find((rate) => rate >= average) ?? average;
};

/** A track with a timecode counts at a rate of its own. */
const clockOf = (
  track: Pick<ProbedStream, 'tags' | 'avg_frame_rate'> | undefined,
  rate: SourceRate,
): StartTimecode | undefined => {
  const counted = readFrameRate(track?.avg_frame_rate);
  return parseTimecode(track?.tags?.timecode ?? '', counted ? frameRate(counted) : rate, rate);
};

/** That of a timecode track, or of the whole file, before one among a camera's other data. */
const startTimecodeOf = (
  streams: ProbedStream[],
  format: ProbedMedia['format'],
  rate: SourceRate,
): StartTimecode | undefined => {
  const track = streams.find(({ codec_tag_string }) => codec_tag_string === 'tmcd');
  const told = clockOf(track, rate) ?? clockOf(format, rate);
  if (told) return told;
  const hidden = clockOf(
    streams.find(({ tags }) => tags?.timecode),
    rate,
  );
  return hidden && { ...hidden, isCameraData: true };
};

/** Recorders tell the time of day in samples; editors read that of WAV files. */
const recorderStart = (
  { format_name, tags }: ProbedMedia['format'],
  sampleRate: number,
): StartTimecode | undefined => {
  const sample = format_name === 'wav' ? Number(tags?.time_reference) : 0;
  if (!(sample > 0)) return undefined;
  const frame = Math.floor((sample / sampleRate) * SOUND_RATE.fps);
  return { frame, sample, isDropFrame: false };
};

export const mediaFromProbe = ({
  streams = [],
  format = {},
}: Partial<ProbedMedia>): ExportMedia => {
  const picture = streams.find(
    (stream) => stream.codec_type === 'video' && !stream.disposition?.attached_pic,
  );
  const sound = streams.find((stream) => stream.codec_type === 'audio');
  if (!picture && !sound) throw new Error('No readable media stream.');
  const duration = picture?.duration
    ? Number(picture.duration) + pictureWait(picture, format)
    : Number(format.duration ?? sound?.duration);
  if (!(duration > 0)) throw new Error('Cannot read source duration.');
  const rate = picture ? frameRate(meantRate(picture)) : SOUND_RATE;
  const sampleRate = Number(sound?.sample_rate) || 48_000;
  const startTimecode = picture
    ? startTimecodeOf(streams, format, rate)
    : recorderStart(format, sampleRate);
  const turned = fileRotation(picture);
  return {
    ...rate,
    duration,
    width: picture?.width ?? 0,
    height: picture?.height ?? 0,
    hasVideo: picture !== undefined,
    hasAudio: sound !== undefined,
    channels: sound?.channels ?? 0,
    sampleRate,
    ...(turned && { turned }),
    ...(startTimecode && { startTimecode }),
  };
};

const FACTS = [
  'stream=codec_type,codec_tag_string,avg_frame_rate,r_frame_rate,start_time,duration,width,height,channels,sample_rate',
  'stream_disposition=attached_pic',
  'stream_side_data=rotation',
  'stream_tags=rotate,timecode',
  'format=start_time,duration,format_name',
  'format_tags=timecode,time_reference',
];

export const probeMedia = async (file: string): Promise<ExportMedia> =>
  mediaFromProbe(
    await readMedia(file, ['-show_entries', FACTS.join(':')], { maxOutput: 256 * 1024 }),
  );
