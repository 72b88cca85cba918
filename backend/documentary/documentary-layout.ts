import type {
  Breath,
  CoverShot,
  SpeechClip,
  SpeechOverlay,
  TimeSpan,
} from '../../common/films/documentary.ts';
import { shotStart } from '../../common/films/shot-start.ts';
import type { VideoSlice } from '../../common/films/timeline-slices.ts';
import type { ColorGrade } from '../../common/picture/color-grade.ts';

/** Where the speeches, and the shots between and over them, lie in their film: on whole frames. */

/** Times that differ by less are one. */
export const SAME_TIME = 1e-7;

export interface ShownPiece extends VideoSlice {
  color?: ColorGrade;
}

/** A stretch of a speech as it is heard. */
export interface SpokenRange {
  clip: SpeechClip;
  clipIndex: number;
  range: TimeSpan;
  /** Seconds of the film. */
  at: { tlStart: number; tlEnd: number };
}

export interface DocumentaryLayout {
  video: ShownPiece[];
  speech: SpokenRange[];
  /** Seconds. */
  total: number;
}

const snap = (seconds: number, fps: number): number => Math.round(seconds * fps) / fps;

const insert = ({ file, start, speed = 1, rotation, color }: CoverShot) => ({
  ...{ file, rotation, color, srcIn: shotStart(start, speed), speed, kind: 'broll' as const },
});

/** The speeches in their order, with the shots that stand between them. */
export const layDocumentary = (
  clips: SpeechClip[],
  breaths: Breath[],
  fps: number,
): DocumentaryLayout => {
  const video: ShownPiece[] = [];
  const speech: SpokenRange[] = [];
  let total = 0;
  /** The next so many frames. */
  const take = (frames: number) => {
    const tlStart = total;
    total = snap(total + Math.max(1, frames) / fps, fps);
    return { tlStart, tlEnd: total };
  };

  const showBreath = (clipIndex: number): void => {
    const shots = breaths.filter(({ afterClip }) => afterClip === clipIndex);
    for (const shot of shots.flatMap((breath) => breath.shots))
      video.push({ ...insert(shot), ...take(Math.round(shot.dur * fps)) });
  };

  const speak = (clip: SpeechClip, clipIndex: number, range: TimeSpan): void => {
    if (!(range.start >= 0 && range.end > range.start)) throw new Error('Invalid dialogue range');
    const length = range.end - range.start;
    const start = shotStart(range.start, 1, fps);
    // The small part keeps a range of whole frames from gaining one by a rounding error.
    const at = take(Math.ceil(length * fps - 1e-9));
    video.push({ ...at, file: clip.path, srcIn: start, speed: 1, kind: 'speech' });
    speech.push({ clip, clipIndex, range: { start, end: start + length }, at });
  };

  showBreath(-1);
  for (const [index, clip] of clips.entries()) {
    for (const range of clip.ranges) speak(clip, index, range);
    showBreath(index);
  }
  return { video, speech, total };
};

const cover = (
  video: ShownPiece[],
  overlay: SpeechOverlay,
  { start, end }: TimeSpan,
): ShownPiece[] => [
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

/** Coverage takes the place of the picture only: the speech goes on below it. */
export const coverPicture = (
  { video, total }: DocumentaryLayout,
  overlays: SpeechOverlay[],
  fps: number,
): ShownPiece[] => {
  let covered = video;
  for (const overlay of overlays.toSorted((a, b) => (a.at ?? 0) - (b.at ?? 0))) {
    const at = overlay.at ?? Number.NaN;
    const [start, end] = [snap(at, fps), snap(at + overlay.dur, fps)];
    if (!(start >= 0 && end > start && end <= total + SAME_TIME))
      throw new Error('Invalid documentary coverage');
    covered = cover(covered, overlay, { start, end });
  }
  return covered.toSorted((a, b) => a.tlStart - b.tlStart);
};
