import { basename } from 'node:path';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { type PictureTurn, pictureTurn } from '../slices/picture-turn.ts';
import { element } from '../timeline-text.ts';
import type { Source } from './resources.ts';
import { roleOf, volumeXml } from './sounds.ts';
import type { SourceSpan } from './spans.ts';
import { conformXml, frameTime, type Rational, secondsOf, timeAfter } from './times.ts';

/** A piece with its place in the sequence and what it plays of its source. */
export interface PlacedPiece<Piece extends VideoSlice | AudioLane> extends SourceSpan {
  piece: Piece;
  source: Source;
  /** In frames of the sequence. */
  at: number;
}

/** Final Cut Pro turns pictures to the left. */
const transformXml = ({ degrees, scale }: PictureTurn): string => {
  if (degrees === 0) return '';
  const size = Number(scale.toFixed(6));
  return element('adjust-transform', {
    scale: size === 1 ? undefined : `${size} ${size}`,
    rotation: degrees > 180 ? 360 - degrees : -degrees,
  });
};

export interface SoundPlace {
  /** Counted from 1 downwards below the picture. */
  track: number;
  /** The picture to which the sound is connected: it counts on that clip's own clock. */
  host: PlacedPiece<VideoSlice> | undefined;
  sequence: Rational;
}

export const soundXml = (
  clip: PlacedPiece<AudioLane>,
  { track, host, sequence }: SoundPlace,
): string => {
  const { piece, source, at, start, length, timeMap } = clip;
  return element(
    'asset-clip',
    {
      ref: source.id,
      lane: -track,
      offset: host
        ? timeAfter([host.start, host.source.rate], [at - host.at, sequence])
        : frameTime(at, sequence),
      name: basename(piece.file),
      start: frameTime(start, source.rate),
      duration: frameTime(length, sequence),
      format: source.formatId,
      audioRole: roleOf(piece),
      enabled: piece.muted ? 0 : undefined,
      srcEnable: 'audio',
    },
    conformXml(source.rate, sequence),
    timeMap,
    volumeXml(piece, secondsOf(start, source.rate), sequence),
  );
};

const FLAGGED = 'Tovix · marked for replacement';

/** A marker stands at a time of the clip that holds it. */
export const markerXml = (start: string, rate: Rational, value: string): string =>
  element('marker', { start, duration: frameTime(1, rate), value, completed: 0 });

export interface PicturePlace {
  /** Absent in a film of one layer. */
  lane: number | undefined;
  /** Counted from 1. */
  number: number;
  sequence: Rational;
  reviewNote: string;
}

export const pictureXml = (
  clip: PlacedPiece<VideoSlice>,
  { lane, number, sequence, reviewNote }: PicturePlace,
  connected: string[] = [],
): string => {
  const { piece, source, at, start, length, timeMap } = clip;
  const isSilent = lane || piece.sourceAudioMuted || piece.includeSourceAudio === false;
  const localStart = frameTime(start, source.rate);
  const note = piece.flagged ? FLAGGED : reviewNote;
  return element(
    'asset-clip',
    {
      ref: source.id,
      lane,
      offset: frameTime(at, sequence),
      name: `${basename(piece.file)} ${number}`,
      start: localStart,
      duration: frameTime(length, sequence),
      format: source.formatId,
      tcFormat: source.media?.startTimecode?.isDropFrame ? 'DF' : 'NDF',
      audioRole: 'dialogue',
      srcEnable: isSilent ? 'video' : undefined,
    },
    conformXml(source.rate, sequence),
    timeMap,
    transformXml(pictureTurn(piece.rotation, source.media)),
    ...connected,
    piece.flagged || piece.reviewed ? markerXml(localStart, source.rate, note) : '',
  );
};
