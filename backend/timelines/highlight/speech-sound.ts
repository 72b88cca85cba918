import { basename } from 'node:path';
import type {
  RecorderMatch,
  RecorderSync,
  SpeechClip,
  TimeSpan,
} from '../../../common/films/documentary.ts';
import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';
import { SAME_TIME } from '../../documentary/documentary-layout.ts';
import { envelopeBetween } from '../slices/gain-envelope.ts';
import { framesBehind } from '../sources/within-source.ts';

/** What is heard of a speech: its camera, and the recorder where one ran beside it. */

/** The camera's own sound stays faintly under a recorder, as it does in the rendered film. */
const UNDER_RECORDER_DB = 20 * Math.log10(0.03);

export interface DocumentaryOptions {
  fps?: number;
  /** By the path of the sound that was prepared with each. */
  recorders?: ReadonlyMap<string, RecorderSync>;
  /** Seconds of each camera's file. */
  lengths?: ReadonlyMap<string, number>;
  /** By how much the film raises its speech, from moment to moment. */
  voiceLift?: GainEnvelope;
}

/** The prepared sound of a clip that was synced to a recorder. */
export const recordedSound = ({ path, audioPath }: SpeechClip): string | null =>
  audioPath && audioPath !== path ? audioPath : null;

const matchesOf = (
  clip: SpeechClip,
  range: TimeSpan,
  recorders: DocumentaryOptions['recorders'],
): RecorderMatch[] => {
  const sound = recordedSound(clip);
  if (!sound) return [];
  const sync = recorders?.get(sound);
  // The footage may lie elsewhere since.
  if (!sync || basename(sync.originalPath) !== basename(clip.path))
    throw new Error('Reconnect the original recorder and its saved sync before exporting.');
  return sync.matches
    .filter(({ start, end }) => end > range.start && start < range.end)
    .sort((a, b) => a.start - b.start);
};

/** A stretch of camera time that one recorder covers, or none. */
interface Stretch extends TimeSpan {
  match?: RecorderMatch;
}

const stretchesOf = (range: TimeSpan, matches: RecorderMatch[]): Stretch[] => {
  const within = (time: number) => Math.min(range.end, Math.max(range.start, time));
  const edges = [range, ...matches].flatMap(({ start, end }) => [within(start), within(end)]);
  const times = [...new Set(edges)].sort((a, b) => a - b);
  return times.slice(1).map((end, index) => {
    const start = times[index] ?? range.start;
    const covers = (match: RecorderMatch) =>
      match.start <= start + SAME_TIME && match.end >= end - SAME_TIME;
    return { start, end, match: matches.find(covers) };
  });
};

const recorderLane = (
  at: Pick<AudioLane, 'tlStart' | 'tlEnd' | 'gainEnvelope'>,
  cameraTime: number,
  { offset, drift = 0, recorder }: RecorderMatch,
): AudioLane => {
  const speed = 1 + drift;
  const srcIn = offset + cameraTime * speed;
  if (!(srcIn >= -0.001 && speed > 0 && recorder)) throw new Error('Invalid recorder sync');
  return { ...at, file: recorder, srcIn: Math.max(0, srcIn), speed, trackRole: 'recorder' };
};

/** The lanes of one range of a clip, which lies at a place of the timeline. */
export const speechLanes = (
  clip: SpeechClip,
  { range, at }: { range: TimeSpan; at: Pick<AudioLane, 'tlStart' | 'tlEnd'> },
  { fps = 25, recorders, lengths, voiceLift = [] }: DocumentaryOptions,
): AudioLane[] => {
  const placeOf = (time: number): number =>
    time === range.end ? at.tlEnd : Math.round((at.tlStart + time - range.start) * fps) / fps;
  return stretchesOf(range, matchesOf(clip, range, recorders)).flatMap((stretch) => {
    const { start, end, match } = stretch;
    const [tlStart, tlEnd] = [placeOf(start), placeOf(end)];
    if (tlEnd - tlStart <= SAME_TIME) return [];
    const gainEnvelope = envelopeBetween(voiceLift, tlStart, tlEnd);
    const place = { tlStart, tlEnd, ...(gainEnvelope && { gainEnvelope }) };
    const behind = framesBehind(
      { ...place, srcIn: start },
      lengths?.get(clip.path) ?? Infinity,
      fps,
    );
    const camera: AudioLane = {
      ...{ ...place, file: clip.path, srcIn: start, speed: 1, trackRole: 'dialogue' },
      // Begun earlier, as other pieces are that pass their source's end, it would leave its picture.
      tlEnd: tlEnd - behind / fps,
      gainDb: match ? UNDER_RECORDER_DB : 0,
    };
    return match ? [camera, recorderLane(place, start, match)] : [camera];
  });
};
