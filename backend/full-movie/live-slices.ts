import type { PreparedFile } from '../../common/films/live-chapter.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { type RecorderUnderClip, recorderPieces } from './recorder-pieces.ts';

export interface LiveSlices {
  video: VideoSlice[];
  audio: AudioLane[];
  duration: number;
}

const recordersOf = ({ recorderMatches = [] }: PreparedFile): RecorderUnderClip[] =>
  recorderMatches.map(({ recorder: { path, duration }, offset, drift }) => ({
    ...{ file: path, duration, offset, drift },
  }));

/** The recorders under a clip, and its own sound wherever none of them ran. */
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

/** Whole recordings one behind the other. */
export const liveSlices = (files: PreparedFile[]): LiveSlices => {
  const slices: LiveSlices = { video: [], audio: [], duration: 0 };
  for (const clip of files) {
    const cursor = slices.duration;
    if (!(clip.duration > 0 && Number.isFinite(clip.duration)))
      throw new Error('This video file could not be read.');
    slices.duration = cursor + clip.duration;
    slices.video.push({
      ...{ file: clip.path, tlStart: cursor, tlEnd: slices.duration, srcIn: 0 },
    });
    slices.audio.push(...soundOf(clip, cursor));
  }
  return slices;
};
