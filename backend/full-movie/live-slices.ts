import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { PreparedFile } from '../../common/films/live-chapter.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { type RecorderUnderClip, recorderPieces } from './recorder-pieces.ts';

export interface LiveSlices {
  video: VideoSlice[];
  audio: AudioLane[];
  duration: number;
}

const recordersOf = ({ recorderMatches = [] }: PreparedFile): RecorderUnderClip[] =>
  recorderMatches.map(({ recorder: { path, duration, silences }, offset, drift }) => ({
    ...{ file: path, duration, silences, offset, drift },
  }));

/** The recorders under a clip, and its own sound wherever none of them recorded. */
const soundOf = (clip: PreparedFile, cursor: number): AudioLane[] => {
  const { path, duration, hasAudio } = clip;
  const lanes: AudioLane[] = [];
  const addCamera = (from: number, to: number) => {
    const place = { tlStart: cursor + from, tlEnd: cursor + to };
    if (hasAudio && to > from) lanes.push({ file: path, ...place, srcIn: from, gainDb: 0 });
  };
  let covered = 0;
  const pieces = recorderPieces(recordersOf(clip), duration);
  for (const { file, start, end, srcIn, speed } of pieces) {
    addCamera(covered, start);
    const place = { tlStart: cursor + start, tlEnd: cursor + end };
    lanes.push({ file, ...place, srcIn, speed, gainDb: 0 });
    covered = end;
  }
  addCamera(covered, duration);
  return lanes;
};

/** Lengths are told to a millionth of a second, which may be less than their last frame. */
const HAIR = 1e-4;

/**
 * Whole recordings one behind the other. Each ends with its last whole frame: the next would else begin
 * between two, where neither a film nor an editor can show it.
 */
export const liveSlices = (files: PreparedFile[]): LiveSlices => {
  const slices: LiveSlices = { video: [], audio: [], duration: 0 };
  let frames = 0;
  for (const file of files) {
    const cursor = slices.duration;
    if (!(file.duration > 0 && Number.isFinite(file.duration)))
      throw new Error('This video file could not be read.');
    const length = Math.max(1, Math.floor(file.duration * FILM_FPS + HAIR));
    const clip = { ...file, duration: length / FILM_FPS };
    frames += length;
    slices.duration = frames / FILM_FPS;
    slices.video.push({
      ...{ file: clip.path, tlStart: cursor, tlEnd: slices.duration, srcIn: 0 },
    });
    slices.audio.push(...soundOf(clip, cursor));
  }
  return slices;
};
