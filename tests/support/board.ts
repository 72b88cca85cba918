/*
 * Provides a small, consistent film for tests of the board. The review names its cuts by rank: 1,
 * 2 and 3 fill the song's three slots in that order, and 101 is offered as a replacement for 1.
 * Its file names match the cloud names of the files below, which is how boardSource joins the two.
 */
import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { Review } from '../../common/films/review.ts';
import {
  type BoardFile,
  type BoardSource,
  filesByCloudName,
} from '../../ui/board/model/board-source.ts';

/** Three cuts in two sections, and one shot more. */
export const smallReview = (): Review => ({
  selections: [
    { section_rank: 1, key: 'A1@2', file: 'A1.mp4', section_id: 'preparation', start: 2, end: 4 },
    { section_rank: 2, key: 'A2@1', file: 'A2.mp4', section_id: 'preparation', start: 1, end: 3 },
    { section_rank: 3, key: 'B1@3', file: 'B1.mp4', section_id: 'outdoor', start: 3, end: 5 },
    { section_rank: 101, key: 'A1@6', file: 'A1.mp4', section_id: 'preparation', start: 6, end: 8 },
  ],
  tovix_edit: { order: [1, 2, 3], replacements: { 1: [101] } },
  song_contract: {
    bpm: 120,
    auto_slow: false,
    slots: [
      { section: 'preparation', start: 0, end: 1, kind: 'half' },
      { section: 'preparation', start: 1, end: 2, kind: 'half' },
      { section: 'outdoor', start: 2, end: 4, kind: 'full' },
    ],
    content_sections: [
      { id: 'preparation', start: 0, end: 2 },
      { id: 'outdoor', start: 2, end: 4 },
    ],
    song_ending: { schema: 1, fps: 25, video_end: 4, audio_end: 4.5, output_end: 5 },
  },
});

/**
 * One entry for each file name that the review's selections use. A cut from a new file needs its
 * name here as well.
 */
const files = ['A1', 'A2', 'B1'].map(
  (name): BoardFile => ({
    path: `/day/${name}.mp4`,
    name: `${name}.mp4`,
    cloudName: `${name}.mp4`,
  }),
);

/**
 * The default review is made anew for each call, so a test may change its own. One frame rate
 * applies to all three files, and none has an in-camera slow rate.
 */
export const boardSource = (
  edits: BoardEdits = {},
  review: Review = smallReview(),
  fps = 25,
): BoardSource => ({
  review,
  edits,
  files: filesByCloudName(files),
  rates: {
    fpsByPath: Object.fromEntries(files.map(({ path }) => [path, fps])),
    inCameraSlowByPath: {},
  },
});
