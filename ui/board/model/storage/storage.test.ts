/*
 * Runs the Storage functions on two made-up sources, one of 300 seconds and one of 20, and checks
 * the sessions, orders and sections that come out. Small builders make the files, clips and
 * candidates, and clips are compared by shortened ids, so that one list shows both content and
 * order. Filling and adding are also checked by identity: where there is nothing to do, the very
 * session that went in must come back. No state passes from one test to the next.
 */
import { expect, test } from 'vitest';
import type { StorageSession } from '../../../../common/films/board-edits.ts';
import type { Review, StorageClip } from '../../../../common/films/review.ts';
import { type BoardFile, filesByCloudName } from '../board-source.ts';
import { sectionClusters } from '../section-clusters.ts';
import { storageClipId } from './clip.ts';
import { addHiddenRowsToStorage, storageSessionFromReview } from './fill.ts';
import { nearestStorageClips } from './nearest-clips.ts';
import { brollReturnSection, EMPTY_BROLL_SESSION, storageReturnOrder } from './session.ts';

/**
 * Without a duration the source counts as not yet measured, which the first test relies on.
 */
const file = (name: string, duration?: number): BoardFile => ({
  path: `/day/${name}`,
  name,
  cloudName: name,
  duration,
});
const files = filesByCloudName([file('long.mp4', 300), file('short.mp4', 20)]);
const clip = (name: string, start: number, sectionId = 'party'): StorageClip => ({
  file: `/day/${name}`,
  name,
  start_in_file: start,
  duration: 2,
  sectionId,
});
const candidate = (name: string, start: number, end: number, moment_start?: number) => ({
  ...{ file: name, start, end, moment_start },
  section_id: 'dance',
});
const ids = (clips: StorageClip[] = []) => clips.map((one) => storageClipId(one).slice(5));

test('Storage is filled once, when every candidate is known with its length', () => {
  const review: Review = {
    selector: { moment_policy: 'duration_5_10_v1' },
    storage_candidates: [
      candidate('short.mp4', 18, 20.05),
      candidate('short.mp4', 18.1, 20.06),
      candidate('long.mp4', 41, 43, 40),
      candidate('long.mp4', 41, 42, 40),
    ],
  };
  // One source without a length holds back the whole filling, though the other is measured.
  const unmeasured = filesByCloudName([file('long.mp4', 300), file('short.mp4')]);
  expect(storageSessionFromReview(undefined, review, unmeasured)).toBeUndefined();
  expect(storageSessionFromReview(undefined, {}, files)).toBeUndefined();

  const filled = storageSessionFromReview(undefined, review, files);
  // Four candidates leave two clips: the pairs at 18 and 18.1 and at 41 and 41 each count once.
  expect(ids(filled?.batch)).toEqual(['long.mp4@41.000', 'short.mp4@18.000']);
  // The moment begins at 40, before the cut at 41, and is widened to five seconds. The section
  // comes out as `party` although the candidate says `dance`.
  expect(filled?.batch[0]).toMatchObject({ rangeStart: 40, rangeEnd: 45, sectionId: 'party' });
  // A copied review must not fill Storage again, so `toBe` asks for the same session object.
  expect(storageSessionFromReview(filled, { ...review }, files)).toBe(filled);
});

test("a shot's alternatives lie in Storage, among what was filmed with them", () => {
  const row = { file: 'short.mp4', section_id: 'party', start: 5, end: 7 };
  const review: Review = {
    selections: [3, 4].map((rank) => ({
      ...row,
      section_rank: rank,
      key: `k${rank}`,
      start: rank,
    })),
    tovix_edit: { replacements: { 1: [3, 4] } },
  };
  const clusters = sectionClusters([{ id: 'party' }], { review, files }, []);
  const session = { ...EMPTY_BROLL_SESSION, batch: [clip('short.mp4', 9), clip('long.mp4', 1)] };
  // The row of rank 4 starts at 4 and is occupied, so of the two alternatives only the one at 3
  // may be added.
  const around = { review, files, clusters, occupied: new Set(['/day/short.mp4@4.000']) };
  const added = addHiddenRowsToStorage(session, around);
  // The new clip goes before the later clip of its own file, not to the end of the batch.
  expect(ids(added?.batch)).toEqual(['long.mp4@1.000', 'short.mp4@3.000', 'short.mp4@9.000']);
  expect(addHiddenRowsToStorage(added, around)).toBe(added);
  expect(addHiddenRowsToStorage(EMPTY_BROLL_SESSION, around)).toBe(EMPTY_BROLL_SESSION);
});

test('a clip that left Storage keeps its place and its section', () => {
  const session: StorageSession = {
    ...EMPTY_BROLL_SESSION,
    batch: [clip('a', 3), clip('a', 1), clip('a', 5)],
    returnOrder: { party: ['/day/a@1.000', '/day/a@2.000', '/day/a@3.000'] },
  };
  // The clip at 2 is out of the batch and holds the middle place. The clips still there fill the
  // other saved places in their present order, 3 and then 1, and 5, which had no place, goes last.
  const order = ['/day/a@3.000', '/day/a@2.000', '/day/a@1.000', '/day/a@5.000'];
  expect(storageReturnOrder(session)).toEqual({ party: order });
  // The saved order of `party` knows the clip at 2, which outweighs the `outdoor` it carries. The
  // clip at 7 is in no order and keeps its own section.
  expect(brollReturnSection(session, clip('a', 2, 'outdoor'))).toBe('party');
  expect(brollReturnSection(session, clip('a', 7, 'outdoor'))).toBe('outdoor');
});

test('what was filmed nearest comes first, another file after all of its own', () => {
  // Seen from 10, the starts at 5 and 16 are 5 and 6 seconds away, so the earlier one wins
  // narrowly.
  const clips = [clip('long.mp4', 299), clip('short.mp4', 16), clip('short.mp4', 5)];
  const nearest = nearestStorageClips(clips, clip('short.mp4', 10), files);
  expect(ids(nearest)).toEqual(['short.mp4@5.000', 'short.mp4@16.000', 'long.mp4@299.000']);
});
