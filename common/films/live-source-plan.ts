/*
 * Decides whether a chapter can play straight from its source files, and lists them in order if
 * so. The slices must run from second 0, each from its file's start, and each sound lane must be
 * the unaltered sound of a slice. One failed test empties the list.
 */
import type { LiveChapterResult } from './live-chapter.ts';
import type { AudioLane, VideoSlice } from './timeline-slices.ts';

const PLAYED_BY_PAGES = /\.(?:mp4|mov|m4v|webm)$/i;

export interface LiveSourceFile {
  path: string;
  duration: number;
}

const lengthOf = ({ tlStart, tlEnd }: VideoSlice): number => tlEnd - tlStart;

/**
 * Compared exactly, without tolerance: after a slice from 0 to 10 the next must start at 10, so a
 * gap or an overlap fails.
 */
const isWholeFile = (slice: VideoSlice, index: number, all: VideoSlice[]): boolean => {
  const before = all[index - 1];
  return (
    PLAYED_BY_PAGES.test(slice.file) &&
    slice.srcIn === 0 &&
    Number.isFinite(lengthOf(slice)) &&
    lengthOf(slice) > 0 &&
    slice.tlStart === (before ? before.tlStart + lengthOf(before) : 0)
  );
};

const isSoundOf = (lane: AudioLane, slice: VideoSlice): boolean =>
  lane.file === slice.file &&
  lane.tlStart === slice.tlStart &&
  lane.tlEnd === slice.tlEnd &&
  lane.srcIn === 0 &&
  (lane.speed ?? 1) === 1 &&
  (lane.gainDb ?? 0) === 0;

/** The original files that a Live chapter plays in turn; none when it needs a film of its own. */
export const liveSourceFiles = (
  chapter: Partial<LiveChapterResult> | null | undefined,
): LiveSourceFile[] => {
  const { video = [], audio = [], preparedFiles = [], sync = [], hasRecorder } = chapter ?? {};
  // An absent `sourcePlayable` passes, only false fails; a chapter without video gives an empty
  // list either way.
  const playsItself =
    !hasRecorder &&
    preparedFiles.every(({ sourcePlayable }) => sourcePlayable !== false) &&
    sync.every(({ status }) => status !== 'synced') &&
    video.every(isWholeFile) &&
    audio.every((lane) => video.some((slice) => isSoundOf(lane, slice)));
  return playsItself ? video.map((slice) => ({ path: slice.file, duration: lengthOf(slice) })) : [];
};
