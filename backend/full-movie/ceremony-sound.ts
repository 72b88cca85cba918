import {
  type MulticamSegment,
  type MulticamSyncMap,
  ROOM_TONE_GAIN,
} from '../../common/films/multicam-cut.ts';
import type { GainEnvelope } from '../../common/films/timeline-slices.ts';
import { heardFirst } from '../../common/sound/heard-first.ts';
import { followEnvelope } from '../timelines/sources/raised-sound.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { layeredSound, type SoundPiece } from '../tools/sound-track.ts';
import { ambienceLanes } from './multicam-ambience.ts';

/** A ceremony's sound: its recorder, or a camera in place of one, and the tone of the room. */

/** Seconds in which the sound of a round begins and ends. */
const EDGE = 0.02;
const SAME_TIME = 0.01;

export interface CeremonySound {
  segments: MulticamSegment[];
  sync: MulticamSyncMap;
  /** The local file of a source's name; null where there is none. */
  fileOf: (name: string | undefined) => string | null;
}

/** Segments whose sound goes on without a break. */
interface Span extends MulticamSegment {
  /** Seconds of the cut. */
  start: number;
}

export const recorderSpans = (segments: MulticamSegment[]): Span[] => {
  const spans: Span[] = [];
  let start = 0;
  for (const segment of segments) {
    const last = spans.at(-1);
    const goesOn =
      last?.round === segment.round &&
      Boolean(last?.black) === Boolean(segment.black) &&
      Math.abs((last?.recIn ?? 0) + (last?.dur ?? 0) - (segment.recIn ?? 0)) <= SAME_TIME;
    if (last && goesOn) last.dur += segment.dur;
    else spans.push({ ...segment, start });
    start += segment.dur;
  }
  return spans;
};

/** Takes a source from a moment on; what would lie before its beginning stays silent. */
const pieceFrom = (
  file: string,
  from: number,
  place: { start: number; end: number },
): SoundPiece => ({
  ...{ file, start: place.start + Math.max(0, -from), end: place.end, srcIn: Math.max(0, from) },
});

/**
 * The camera that stands in for a recorder, file after file, and another one while it stood still; where
 * none does, the one that is seen.
 */
const cameraPieces = ({ src, recIn = 0, dur, start, ...span }: Span, sound: CeremonySound) => {
  const { cameraAudio = [], mains = [], backups = [] } = sound.sync;
  const { offsets = {}, durations = {}, drift = {} } = sound.sync;
  const shift = start - recIn;
  const others = cameraAudio.length > 0 ? [...mains, ...backups] : [];
  const running = [...new Set([...cameraAudio, ...others])].flatMap((name) => {
    const file = sound.fileOf(name);
    const begin = offsets[name];
    const scale = 1 + (drift[name] ?? 0);
    if (!file || begin === undefined) return [];
    return { file, scale, start: begin, end: begin + scale * (durations[name] ?? 0) };
  });
  const heard = heardFirst({ start: recIn, end: recIn + dur }, running);
  if (heard.length > 0)
    return heard.map(({ source, ...place }) =>
      pieceFrom(source.file, (place.start - source.start) / source.scale, {
        start: place.start + shift,
        end: place.end + shift,
      }),
    );
  const seen = sound.fileOf(src);
  return seen ? [pieceFrom(seen, span.in, { start, end: start + dur })] : [];
};

const isInRounds = ({ segments }: Pick<CeremonySound, 'segments'>): boolean =>
  segments.some(({ recIn }) => recIn !== undefined);

export const mainSound = (sound: CeremonySound, total: number): SoundPiece[] => {
  const { segments, sync, fileOf } = sound;
  const recorder = fileOf(sync.recorder);
  const later = (sync.lipAdvanceMs ?? 0) / 1000;
  if (recorder && !isInRounds(sound))
    return [pieceFrom(recorder, (sync.t0 ?? 0) + later, { start: 0, end: total })];
  return recorderSpans(segments)
    .filter(({ black }) => !black)
    .flatMap((span) => {
      const { start, dur, recIn = 0 } = span;
      const place = { start, end: start + dur };
      return recorder ? [pieceFrom(recorder, recIn + later, place)] : cameraPieces(span, sound);
    })
    .map((piece) => ({ ...piece, fade: EDGE }));
};

export const roomSound = (sound: CeremonySound, name: string, total: number): SoundPiece[] => {
  const { segments, sync, fileOf } = sound;
  const file = fileOf(name);
  const offset = sync.offsets?.[name];
  if (!file || offset === undefined) return [];
  const duration = sync.durations?.[name];
  const lanes = isInRounds(sound)
    ? ambienceLanes(segments, offset, duration)
    : [{ tlS: 0, tlE: total, srcIn: (sync.t0 ?? 0) - offset }];
  return lanes
    .map(({ tlS, tlE, srcIn }) => pieceFrom(file, srcIn, { start: tlS, end: tlE }))
    .filter(({ start, end }) => end > start)
    .map((piece) => ({ ...piece, gain: ROOM_TONE_GAIN }));
};

/** What is heard at once: the voices, and the rooms below them. */
export const soundLayers = (sound: CeremonySound, total: number): SoundPiece[][] => {
  const rooms = (sound.sync.ambience ?? []).map((name) => roomSound(sound, name, total));
  return [mainSound(sound, total), ...rooms.filter((pieces) => pieces.length > 0)];
};

/** No peak is cut off, where somebody shouts among soft voices. */
const LIMIT = 'alimiter=limit=0.84:level=disabled:latency=1';

/** What the film does to its sound. */
export const raisedAsInFilm = (lift: GainEnvelope): string => `${followEnvelope(lift)},${LIMIT}`;

/** The whole sound as the film has it, raised by its lift: a graph that ends in [sound]. */
export const ceremonySound = (
  layers: SoundPiece[][],
  total: number,
  lift: GainEnvelope,
): { inputs: MediaInput[]; graph: string } => {
  const { inputs, graph } = layeredSound(layers, total);
  const end = `apad,atrim=duration=${total.toFixed(6)}[sound]`;
  return { inputs, graph: `${graph};[mix]${raisedAsInFilm(lift)},${end}` };
};
