import { fileURLToPath } from 'node:url';
import {
  type ProbedMedia,
  type ProbedStream,
  probeMedia,
} from '../../backend/tools/probe-media.ts';
import { secondsOf } from './read-timeline.ts';
import { elementAt, elementsOf, parseXml, textAt } from './xml.ts';

/** Whether editors find the files of a timeline: they compare the clocks that cameras left in them. */

const rateOf = (stream: ProbedStream | undefined): number => {
  const [frames = 0, seconds = 1] = (stream?.avg_frame_rate ?? '').split('/').map(Number);
  return frames / seconds || 0;
};

/** Seconds since midnight; a timecode with a semicolon leaves out numbers to keep up with the clock. */
const timeOfDay = (timecode: string, fps: number): number => {
  const [hours = 0, minutes = 0, seconds = 0, frames = 0] = timecode.split(/[:;]/).map(Number);
  const counted = Math.round(fps);
  const minute = hours * 60 + minutes;
  const left = timecode.includes(';') ? (counted / 15) * (minute - Math.floor(minute / 10)) : 0;
  return ((minute * 60 + seconds) * counted + frames - left) / fps;
};

const readClock = (file: string): Promise<ProbedMedia> =>
  probeMedia(file, ['-show_streams', '-show_format']);

/** Sound recorders tell the time of day in samples. */
const recorderStart = ({ streams, format }: ProbedMedia): number =>
  Number(format.tags?.time_reference ?? 0) / Number(streams[0]?.sample_rate ?? 1);

/** Final Cut Pro reads a track of timecode, or what the whole file says. */
const startInFinalCut = (media: ProbedMedia): number => {
  const { streams, format } = media;
  const track = streams.find(({ codec_tag_string }) => codec_tag_string === 'tmcd');
  const told = track?.tags?.timecode ?? format.tags?.timecode;
  return told ? timeOfDay(told, rateOf(track) || rateOf(streams[0])) : recorderStart(media);
};

/**
 * DaVinci Resolve reads what a camera keeps among its other data as well, and a recorder's time in
 * whole frames.
 */
const startInResolve = (media: ProbedMedia): number | null => {
  const { streams, format } = media;
  const track = streams.findLast(({ tags }) => tags?.timecode);
  const told = track?.tags?.timecode ?? format.tags?.timecode;
  if (told) return timeOfDay(told, rateOf(track) || rateOf(streams[0]));
  return format.tags?.time_reference ? Math.floor(recorderStart(media) * 25) / 25 : null;
};

const isNear = (a: number, b: number): boolean => Math.abs(a - b) < 0.001;

/** The files whose clips Final Cut Pro would refuse. */
export const lostInFinalCut = async (fcpxml: string): Promise<string[]> => {
  const assets = elementsOf(parseXml(fcpxml), 'asset').map(async (asset) => {
    const file = fileURLToPath(elementAt(asset, 'media-rep')?.attributes.src ?? '');
    const start = startInFinalCut(await readClock(file));
    return isNear(start, secondsOf(asset.attributes.start)) ? [] : [file];
  });
  return (await Promise.all(assets)).flat();
};

/** The files that DaVinci Resolve would show as offline. */
export const lostInResolve = async (xmeml: string): Promise<string[]> => {
  const described = elementsOf(parseXml(xmeml), 'file').filter((file) => textAt(file, 'pathurl'));
  const files = described.map(async (element) => {
    const file = fileURLToPath(textAt(element, 'pathurl') ?? '');
    const start = startInResolve(await readClock(file));
    const timecode = elementAt(element, 'timecode');
    if (start === null || !timecode) return start === null && !timecode ? [] : [file];
    const counted = Number(textAt(timecode, 'rate', 'timebase'));
    const fps = textAt(timecode, 'rate', 'ntsc') === 'TRUE' ? counted / 1.001 : counted;
    const [text = '', shown] = ['string', 'displayformat'].map((name) => textAt(timecode, name));
    const isTold =
      isNear(start, Number(textAt(timecode, 'frame')) / fps) &&
      isNear(start, timeOfDay(text, fps)) &&
      shown === (text.includes(';') ? 'DF' : 'NDF');
    return isTold ? [] : [file];
  });
  return (await Promise.all(files)).flat();
};
