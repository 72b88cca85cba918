import type {
  BuiltDocumentary,
  CoverShot,
  RecorderMatch,
  RecorderSync,
  SpeechClip,
  SpeechOverlay,
  TimeSpan,
} from '../../../common/films/documentary.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';

/** The film of speeches, laid out from its cameras' and recorders' own files. */

/** Times that differ by less are one. */
export const SAME_TIME = 1e-7;
/** The camera's own sound stays faintly under a recorder, as it does in the rendered film. */
const UNDER_RECORDER_DB = 20 * Math.log10(0.03);

export interface DocumentaryOptions {
  fps?: number;
  /** By the path of the sound that was prepared with each. */
  recorders?: ReadonlyMap<string, RecorderSync>;
  voiceGainDb?: number;
}

export interface DocumentarySlices {
  video: VideoSlice[];
  audio: AudioLane[];
  /** Where somebody speaks. */
  speech: TimeSpan[];
  /** Seconds. */
  total: number;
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
  if (sync?.originalPath !== clip.path)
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
  at: Pick<AudioLane, 'tlStart' | 'tlEnd' | 'gainDb'>,
  cameraTime: number,
  { offset, drift = 0, recorder }: RecorderMatch,
): AudioLane => {
  const speed = 1 + drift;
  const srcIn = offset + cameraTime * speed;
  if (!(srcIn >= -0.001 && speed > 0 && recorder)) throw new Error('Invalid recorder sync');
  return { ...at, file: recorder, srcIn: Math.max(0, srcIn), speed, trackRole: 'recorder' };
};

const insert = ({
  file,
  start,
  speed,
  rotation,
}: CoverShot): Omit<VideoSlice, 'tlStart' | 'tlEnd'> => ({
  file,
  srcIn: start,
  speed: speed ?? 1,
  rotation,
  kind: 'broll',
});

/** Coverage takes the place of the picture only: the speech goes on below it. */
const cover = (
  video: VideoSlice[],
  overlay: SpeechOverlay,
  { start, end }: TimeSpan,
): VideoSlice[] => [
  ...video.flatMap((piece) => {
    if (piece.tlEnd <= start + SAME_TIME || piece.tlStart >= end - SAME_TIME) return piece;
    const skipped = (end - piece.tlStart) * (piece.speed ?? 1);
    return [
      ...(piece.tlStart < start - SAME_TIME ? [{ ...piece, tlEnd: start }] : []),
      ...(piece.tlEnd > end + SAME_TIME
        ? [{ ...piece, tlStart: end, srcIn: piece.srcIn + skipped }]
        : []),
    ];
  }),
  { ...insert(overlay), tlStart: start, tlEnd: end },
];

export const documentarySlices = (
  { plan, breaths = [], overlays = [], duration }: BuiltDocumentary,
  { fps = 25, recorders, voiceGainDb = 0 }: DocumentaryOptions = {},
): DocumentarySlices => {
  const snap = (seconds: number): number => Math.round(seconds * fps) / fps;
  let video: VideoSlice[] = [];
  const audio: AudioLane[] = [];
  const speech: TimeSpan[] = [];
  let total = 0;
  /** The next so many frames. */
  const take = (frames: number) => {
    const tlStart = total;
    total = snap(total + Math.max(1, frames) / fps);
    return { tlStart, tlEnd: total };
  };

  const showBreath = (clipIndex: number): void => {
    const shots = breaths.filter(({ afterClip }) => afterClip === clipIndex);
    for (const shot of shots.flatMap((breath) => breath.shots))
      video.push({ ...insert(shot), ...take(Math.round(shot.dur * fps)) });
  };

  const speak = (clip: SpeechClip, range: TimeSpan): void => {
    if (!(range.start >= 0 && range.end > range.start)) throw new Error('Invalid dialogue range');
    const at = take(Math.ceil((range.end - range.start) * fps - 1e-9));
    video.push({ ...at, file: clip.path, srcIn: range.start, speed: 1, kind: 'speech' });
    speech.push({ start: at.tlStart, end: at.tlEnd });
    for (const { start, end, match } of stretchesOf(range, matchesOf(clip, range, recorders))) {
      const tlStart = snap(at.tlStart + start - range.start);
      const tlEnd = end === range.end ? at.tlEnd : snap(at.tlStart + end - range.start);
      if (tlEnd - tlStart <= SAME_TIME) continue;
      const gainDb = voiceGainDb + (match ? UNDER_RECORDER_DB : 0);
      const place = { tlStart, tlEnd };
      audio.push({
        ...place,
        ...{ file: clip.path, srcIn: start, speed: 1, trackRole: 'dialogue', gainDb },
      });
      if (match) audio.push(recorderLane({ ...place, gainDb: voiceGainDb }, start, match));
    }
  };

  showBreath(-1);
  for (const [index, clip] of (plan?.clips ?? []).entries()) {
    for (const range of clip.ranges) speak(clip, range);
    showBreath(index);
  }
  if (!(Math.abs(total - duration) <= 1 / fps + 0.001))
    throw new Error('Saved documentary timing does not match its source cuts.');

  for (const overlay of overlays.toSorted((a, b) => (a.at ?? 0) - (b.at ?? 0))) {
    const at = overlay.at ?? Number.NaN;
    const [start, end] = [snap(at), snap(at + overlay.dur)];
    if (!(start >= 0 && end > start && end <= total + SAME_TIME))
      throw new Error('Invalid documentary coverage');
    video = cover(video, overlay, { start, end });
  }
  return { video: video.sort((a, b) => a.tlStart - b.tlStart), audio, speech, total };
};
