/*
 * Checks how tags on footage are stamped, remembered across films and copied into another flow,
 * using plain objects and fixed times instead of the clock. The remembered-tags cases run two
 * functions in sequence: latestTagsByPath gathers the tags, then applyRememberedTags puts them on
 * an untagged file. Where nothing changes, toBe demands the very same array, not just an equal
 * one.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import {
  applyRememberedTags,
  collectStoredFlows,
  filesWithTags,
  latestTagsByPath,
  preserveTagStamps,
} from './footage-tags.ts';

const file = (path: string, more: Partial<FootageFile> = {}): FootageFile => ({
  path,
  name: path,
  ...more,
});

test('a decision on a tag is stamped once', () => {
  const before = [file('a', { tag: 'ceremony', taggedAt: 5, tagTouched: true }), file('b')];
  const next = [file('a', { tag: 'party' }), file('b'), file('c', { tag: 'party' }), file('d')];
  const stamped = preserveTagStamps(before, next, 9);
  expect(stamped).toEqual([
    file('a', { tag: 'party', taggedAt: 9, tagTouched: true }),
    file('b'),
    file('c', { tag: 'party', taggedAt: 9, tagTouched: true }),
    file('d'),
  ]);
  // No tag differs between the two lists, so the time 10 is not used and the list itself comes
  // back.
  expect(preserveTagStamps(stamped, stamped, 10)).toBe(stamped);
  // The new list lost its stamps but the tag is the same, so time 5 and the touched mark return
  // from the earlier list instead of 9.
  expect(preserveTagStamps(before, [file('a', { tag: 'ceremony' })], 9)).toEqual([before[0]]);
  // Taking a tag away is a decision as well, so the file without a tag is still marked as touched.
  expect(preserveTagStamps(before, [file('a')], 9)[0]).toMatchObject({ tagTouched: true });
});

// Each row gives the entries that separate films hold for path a, then the fields an untagged a
// should end up with. In the third row the null tag is remembered because it was submitted, but a
// null tag is not copied, so a stays open.
test.each<[string, Partial<FootageFile>[], Partial<FootageFile>]>([
  [
    'a submitted tag beats a later one',
    [
      { tag: 'party', taggedAt: 9 },
      { tag: 'ceremony', submittedAt: 3 },
      { tag: 'x', taggedAt: 8 },
    ],
    { tag: 'ceremony', rememberedTag: 'ceremony', taggedAt: 3, tagTouched: true },
  ],
  [
    'the later of two tags wins, the first of two at one time',
    [
      { tag: 'party', taggedAt: 2 },
      { tag: 'couple', taggedAt: 4, moments: [5] },
      { tag: 'x', taggedAt: 4 },
    ],
    { tag: 'couple', rememberedTag: 'couple', taggedAt: 4, moments: [5] },
  ],
  ['what one film left out is open in another', [{ tag: null, submittedAt: 3 }], {}],
  [
    'a tag without a time gets the present one',
    [{ tag: 'party' }],
    { tag: 'party', rememberedTag: 'party', taggedAt: 77 },
  ],
])('remembered tags: %s', (_case, entries, expected) => {
  const remembered = latestTagsByPath(entries.map((entry) => ({ files: [file('a', entry)] })));
  expect(applyRememberedTags([file('a')], remembered, 77)).toEqual([file('a', expected)]);
  // None of these may change: the first was decided without a tag, the second has its own tag, and
  // nothing is remembered for the path b.
  const decided = [file('a', { tagTouched: true }), file('a', { tag: 'own' }), file('b')];
  expect(applyRememberedTags(decided, remembered)).toBe(decided);
});

test('files are copied for another flow with their tags and without its job’s names', () => {
  const flow = {
    files: [file('/x/c.mp4', { tag: 'party' })],
    submittedFiles: [
      file('/x/a.mp4', { name: '', tag: 'Party', submittedAt: 4, cloudName: 'f1', moments: [5] }),
      file('/x/a.mp4', { tag: 'party' }),
      file('/x/b.mp4', { tag: 'couple' }),
    ],
  };
  // submittedFiles is read instead of files, so c.mp4 is missing. Party matches party without
  // regard to case, the second a.mp4 is dropped as a duplicate path, and the empty name is filled
  // from the path.
  expect(filesWithTags(flow, ['party'])).toEqual([
    {
      path: '/x/a.mp4',
      name: 'a.mp4',
      duration: 0,
      tag: 'Party',
      sourceTag: null,
      submittedAt: 4,
      tagTouched: true,
      moments: [5],
    },
  ]);
  expect(filesWithTags(flow, [])).toEqual([]);
});

test('an owner’s flows are found in every place, what cannot be read is passed over', () => {
  const files = [file('a')];
  const stored: Record<string, unknown> = {
    'flow.current.usr_a': { files, name: 'current' },
    'flow.other.usr_a': { files, name: 'other' },
    'flow.other.usr_b': { files, name: 'theirs' },
    'flow.empty.usr_a': { files: [] },
    projects: [
      null,
      { flow: { files, name: 'project' } },
      {
        type: 'zaze',
        zaze: { chapters: [{ flow: { files, name: 'chapter' }, uncut: { footage: files } }] },
      },
    ],
  };
  // The broken key has no entry, so JSON.stringify gives undefined and getItem answers with '{',
  // which cannot be parsed.
  const keys = [...Object.keys(stored), 'flow.broken.usr_a'];
  const storage = {
    length: keys.length,
    key: (index: number) => keys[index] ?? null,
    getItem: (key: string) => JSON.stringify(stored[key]) ?? '{',
  };
  const found = collectStoredFlows(storage, {
    flowPrefix: 'flow',
    ownerSuffix: '.usr_a',
    projectsKey: 'projects',
    exceptKey: 'flow.current.usr_a',
  });
  // Flows under their own keys come before those inside projects. The flow being edited, the other
  // owner's flow and the one with no files are left out.
  expect(found.map((flow) => ('name' in flow ? flow.name : 'uncut'))).toEqual([
    'other',
    'project',
    'chapter',
    'uncut',
  ]);
});
