/*
 * Checks the way of a footage scan: files are cut into units, each unit gets a limit of moments,
 * the answers become a review with groups of duplicates, and a stored session is matched with the
 * footage of now. The helpers take the place of the scan itself. They number units from 1 across a
 * test's files, and the ids in answers and groups are those numbers, so a changed duration or
 * order of files shifts them.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { QualityReview, ScanUnit } from '../../../common/films/footage-scan.ts';
import { groupsFromScanShots, mergeGroupPairs } from './duplicate-groups.ts';
import {
  applyReviewTags,
  autoTagFromReview,
  buildQualityReview,
  isQualityReviewValid,
  remapDuplicateNameUnits,
  sectionPotential,
} from './quality-review.ts';
import { scanCandidates, splitScanBatches } from './scan-plan.ts';
import {
  buildDuplicateMap,
  footageSignature,
  isDupScanComplete,
  normalizeDupScan,
  signatureCovers,
} from './scan-records.ts';

const file = (path: string, duration: number, tag: string | null = 'party'): FootageFile => ({
  path,
  name: path.split('/').at(-1) as string,
  duration,
  tag,
});

/** The units that a scan makes of these files, as the session stores them: without paths. */
const planOf = (...files: FootageFile[]): ScanUnit[] => {
  const units: Omit<ScanUnit, 'id'>[] = files.flatMap(({ name, duration = 0 }) => {
    // From 20 s on a file is cut into ranges of 10 s with a shorter rest, so 25 s gives 0-10,
    // 10-20 and 20-25; anything shorter stays one unit.
    const isLong = duration >= 20;
    const starts = isLong
      ? Array.from({ length: Math.ceil(duration / 10) }, (_, i) => i * 10)
      : [0];
    return starts.map((start) => ({
      name,
      isLong,
      ts: start,
      start,
      end: isLong ? Math.min(duration, start + 10) : duration,
    }));
  });
  return units.map((unit, index) => ({ id: index + 1, ...unit }));
};

const reviewOf = (files: FootageFile[], potential = 1, groups: number[][] = []): QualityReview => {
  const plan = planOf(...files);
  // Each unit gets the same potential, so a caller may not pass more than its weakest unit can
  // hold: a higher answer makes buildQualityReview throw.
  const quality = plan.map(({ id }) => ({ shot: id, potential, section: 'party' }));
  return buildQualityReview(quality, plan, groups);
};

// At 40 s the first range holds the moments at 0 and 5, the next those at 10 and 15, and so on. At
// 41 s the last range is 40-41: the grid has a point at 40, but a moment begun there would run
// past the end.
test.each([
  ['a short clip holds one', 12, [1]],
  ['less than a moment holds none', 1.9, [0]],
  ['each range under 30 s holds one', 25, [1, 1, 1]],
  ['a long clip has one every 5 s', 40, [2, 2, 2, 2]],
  ['a rest too short for a moment holds none', 41, [2, 2, 2, 2, 0]],
])('moments of a unit: %s', (_case, duration, expected) => {
  const candidates = scanCandidates(planOf(file('/a.mp4', duration)));
  expect(candidates.map(({ max_moments }) => max_moments)).toEqual(expected);
});

test('cards that repeat a file name do not change what the other clip may hold', () => {
  // The 700 s clip makes 70 units, so the slice begins at the other clip's five. The units have no
  // paths, and only the second start at 0 shows that another source begins; taken as one source,
  // the 47 s clip would get its grid from a length of 700 s.
  const plan = planOf(file('/a/C0001.MP4', 700), file('/b/C0001.MP4', 47));
  const [first, ...rest] = scanCandidates(plan).slice(70);
  expect([first, ...rest].map((unit) => unit?.max_moments)).toEqual([2, 2, 2, 2, 2]);
  const quality = plan.map(({ id }) => ({ shot: id, potential: id > 70 ? 2 : 1 }));
  expect(buildQualityReview(quality, plan).units).toHaveLength(75);
});

// Each batch aims at the units left divided by the batches left, and a tie closes it. With 7 files
// the first aims at 1.4 and takes 1, the second at 1.5 and takes 1, the third at 5/3 and takes 2.
// Fewer files than batches give one batch each, and no files give no batch.
test.each([
  [3, [1, 1, 1]],
  [7, [1, 1, 2, 1, 2]],
  [12, [2, 2, 3, 2, 3]],
  [0, []],
])('%i files of one unit make batches of %j', (count, sizes) => {
  const units = Array.from({ length: count }, (_, id) => ({ id: id + 1, name: `${id}.mp4` }));
  expect(splitScanBatches(units).map((batch) => batch.length)).toEqual(sizes);
});

// The 5 links [5, 9] and [3, 5] across two batches. Ids below 1 are dropped, and so is the 4,
// which has no partner.
test('groups of several batches join, and lone or impossible ids are ignored', () => {
  expect(
    mergeGroupPairs([
      [[5, 9], [4]],
      [[3, 5]],
      [
        [0, -2],
        [12, 11],
      ],
    ]),
  ).toEqual([
    [3, 5, 9],
    [11, 12],
  ]);
});

test('a group becomes files when all are short, else moments on a grid of 10 s', () => {
  // The units are 1 for a.mp4, 2 for b.mp4 and 3 to 5 for long.mp4, so id 4 is the range that
  // starts at 10. No unit has the id 99, and it falls out of its group.
  const plan = planOf(file('/a.mp4', 5), file('/b.mp4', 6), file('/long.mp4', 25));
  expect(
    groupsFromScanShots(
      [
        [2, 1],
        [1, 2, 4, 99],
      ],
      plan,
    ),
  ).toEqual({
    file_groups: [['a.mp4', 'b.mp4']],
    moment_groups: [[{ file: 'a.mp4' }, { file: 'b.mp4' }, { file: 'long.mp4', start: 10 }]],
  });
});

test.each([
  ['one entry is missing', []],
  ['the unit is unknown', [{ shot: 7, potential: 1 }]],
  ['more than the unit can hold', [{ shot: 1, potential: 2 }]],
  ['not a whole number', [{ shot: 1, potential: 0.5 }]],
  ['nothing at all', [null]],
])('a quality answer is refused when %s', (_case, quality) => {
  // The plan is a single unit with the id 1 that can hold one moment; each case breaks one rule
  // against it and ends in the same message.
  expect(() => buildQualityReview(quality, planOf(file('/a.mp4', 10)))).toThrow(
    'Footage check incomplete. Try again.',
  );
});

test('files of one name are told apart by their length, or not at all', () => {
  const different = [file('/a/C1.MP4', 12), file('/b/C1.MP4', 47.3)];
  // The lengths 12 and 47.3 make one unit and five, which is enough to give each unit its path.
  const mapped = remapDuplicateNameUnits(reviewOf(different), different);
  expect(mapped.units.map((unit) => unit.file)).toEqual([
    '/a/C1.MP4',
    ...Array(5).fill('/b/C1.MP4'),
  ]);
  expect(isQualityReviewValid(reviewOf(different), different)).toBe(true);

  const alike = [file('/a/C1.MP4', 12), file('/b/C1.MP4', 12)];
  const review = reviewOf(alike);
  // With equal lengths no unit can be given to one of the two files, so the same review object
  // comes back and does not count as valid for them.
  expect(remapDuplicateNameUnits(review, alike)).toBe(review);
  expect(isQualityReviewValid(review, alike)).toBe(false);
});

test('a review has to reach the end of every file', () => {
  const scanned = [file('/a.mp4', 12)];
  const review = reviewOf(scanned);
  // The scan ended at 12 s: a file that is 0.09 s longer still passes, one that is 0.2 s longer
  // does not.
  expect(isQualityReviewValid(review, [file('/a.mp4', 12.09)])).toBe(true);
  expect(isQualityReviewValid(review, [file('/a.mp4', 12.2)])).toBe(false);
  expect(isQualityReviewValid(review, [...scanned, file('/new.mp4', 3)])).toBe(false);
});

test('what shows the same moment counts once in a section', () => {
  // The units are 1 to 3, 4 to 7, 8 and 9, so the group [8, 9] joins the two short clips. The
  // party has 1 + 4 + 1 = 6.
  const files = [file('/a.mp4', 25), file('/b.mp4', 40), file('/c.mp4', 5), file('/d.mp4', 5)];
  // The 25 s clip counts once, the long one in full, and the two short ones are the same.
  expect(sectionPotential(files, reviewOf(files, 1, [[8, 9]]))).toEqual(new Map([['party', 6]]));
  // Duplicates are only counted once within a section: with the last clip moved to the ceremony,
  // both members of the group count.
  const apart = files.map((entry, index) => (index === 3 ? { ...entry, tag: 'zaze' } : entry));
  expect(sectionPotential(apart, reviewOf(apart, 1, [[8, 9]]))).toEqual(
    new Map([
      ['party', 6],
      ['ceremony', 1],
    ]),
  );
});

test('proposed tags never replace a decision of the user', () => {
  const files = [file('/a.mp4', 5, null), { ...file('/b.mp4', 5, null), tagTouched: true }];
  const sections = [{ id: 'party' }];
  const recommend = (list: FootageFile[]) => autoTagFromReview(list, reviewOf(files), sections);
  expect(recommend(files).map(({ tag }) => tag)).toEqual(['party', null]);
  // One touched file without a remembered tag holds back the whole list, although the
  // recommendation has a tag for a.mp4. The same array has to come back, not an equal copy.
  expect(applyReviewTags(files, 'key', recommend, true)).toBe(files);

  const untouched = [file('/a.mp4', 5, null), file('/b.mp4', 5, null)];
  const tagged = applyReviewTags(untouched, 'key', recommend, true);
  expect(tagged.map(({ tag, qualityReviewKey }) => [tag, qualityReviewKey])).toEqual([
    ['party', true],
    ['party', true],
  ]);
  expect(applyReviewTags(tagged, 'key', recommend, true)).toBe(tagged);

  // A touched file whose tag was remembered does not hold the others back; it stays as it is while
  // b.mp4 gets its proposal.
  const remembered = { ...file('/a.mp4', 5), rememberedTag: 'party', tagTouched: true };
  const second = [remembered, file('/b.mp4', 5, null)];
  const proposed = applyReviewTags(second, 'key', recommend, true);
  expect(proposed).toEqual([remembered, expect.objectContaining({ tag: 'party' })]);
});

test('a scan covers the footage it has seen, however the session was stored', () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((name) => file(`/${name}.mp4`, 5));
  const scanned = [a, b, c] as FootageFile[];
  // The older form of a session: a single scanId, and a signature made of names. Given the files
  // it was made for, normalizeDupScan turns these into a list of ids and a signature of paths.
  const session = normalizeDupScan(
    {
      status: 'done',
      scanId: 'scan_1',
      signature: 'a.mp4\u001fb.mp4\u001fc.mp4',
      fileGroups: [['a.mp4', 'b.mp4']],
      momentGroups: [],
      qualityReview: reviewOf(scanned),
    },
    scanned,
  );
  expect(session).toMatchObject({ scanIds: ['scan_1'], signature: footageSignature(scanned) });
  // Fewer files in another order are still covered, while d.mp4 was never scanned and breaks the
  // cover.
  const fewer = [c, a] as FootageFile[];
  expect(isDupScanComplete(session, fewer, true)).toBe(true);
  expect(signatureCovers(session, footageSignature([a, d] as FootageFile[]))).toBe(false);
  // One member alone is no group.
  expect(buildDuplicateMap(session, fewer)?.file_groups).toEqual([]);
  expect(buildDuplicateMap(session, scanned)?.file_groups).toEqual([['a.mp4', 'b.mp4']]);
});
