import type { SourceRate } from '../../../common/films/export-media.ts';
import { frameRate } from '../sources/source-media.ts';

/** What all XMEML is made of. */

/** An element; its name may be followed by attributes. */
export const tag = (name: string, ...content: (string | number)[]): string =>
  `<${name}>${content.join('')}</${name.split(' ')[0]}>`;

export const rateXml = ({ timebase, ntsc }: Pick<SourceRate, 'timebase' | 'ntsc'>): string =>
  `<rate><timebase>${timebase}</timebase><ntsc>${ntsc ? 'TRUE' : 'FALSE'}</ntsc></rate>`;

/** A sequence has a rate of its own, whatever those of its sources. */
export const sequenceRateXml = (fps: number): string => rateXml(frameRate(fps));

export const soundFormatXml = (sampleRate = 48_000): string =>
  tag('samplecharacteristics', tag('depth', 16), tag('samplerate', sampleRate));

/** Where a clip lies in the film and in its source, in frames of the sequence. */
export interface ClipPlace {
  start: number;
  end: number;
  input: number;
  output: number;
  /** Of the whole source. */
  duration: number;
}

export const placeXml = (place: ClipPlace, rate: string): string =>
  [
    tag('duration', place.duration),
    rate,
    tag('start', place.start),
    tag('end', place.end),
    tag('in', place.input),
    tag('out', place.output),
  ].join('');

type Kind = 'video' | 'audio';

export const sourceTrackXml = (kind: Kind, channel = 1): string =>
  tag('sourcetrack', tag('mediatype', kind), tag('trackindex', channel));

export interface LinkedClip {
  id: string;
  kind: Kind;
  /** Both counted from 1. */
  trackIndex: number;
  clipIndex: number;
}

/** Ties a clip to this one, with which it moves. */
export const linkXml = ({ id, kind, trackIndex, clipIndex }: LinkedClip): string =>
  tag(
    'link',
    tag('linkclipref', id),
    tag('mediatype', kind),
    tag('trackindex', trackIndex),
    tag('clipindex', clipIndex),
    kind === 'audio' ? tag('groupindex', 1) : '',
  );
