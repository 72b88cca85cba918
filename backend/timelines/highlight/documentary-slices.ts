import type {
  BuiltDocumentary,
  CoverShot,
  SpeechClip,
  SpeechOverlay,
  TimeSpan,
} from '../../../common/films/documentary.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { type DocumentaryOptions, SAME_TIME, speechLanes } from './speech-sound.ts';

/** The film of speeches, laid out from its cameras' and recorders' own files. */

export interface DocumentarySlices {
  video: VideoSlice[];
  audio: AudioLane[];
  /** Where somebody speaks. */
  speech: TimeSpan[];
  /** Seconds. */
  total: number;
}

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
  options: DocumentaryOptions = {},
): DocumentarySlices => {
  const { fps = 25 } = options;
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
    audio.push(...speechLanes(clip, { range, at }, options));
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
