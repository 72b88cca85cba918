/*
 * Tests the pool from outside, through its methods and what its host hears. Each test opens a pool
 * whose host normally feeds every reported change back through adopt, so an edit makes the full
 * round before it is checked. Tags are written as strings with one letter per clip, which makes
 * the state before and after easy to compare. No test calls open, so nothing here depends on an
 * element, key listeners or measuring.
 */
import { expect, test, vi } from 'vitest';
import type { FootageFile } from '../../../../common/films/footage.ts';
import type { Section } from '../../../../common/films/sections.ts';
import { preserveTagStamps } from '../../../projects/library/footage-tags.ts';
import { createPool } from './pool.ts';
import type { FootagePoolProps } from './props.ts';

/**
 * The first letters have to differ, because filesOf and tagsOf know a section by its letter alone.
 * Together they cover 0 to 30 without a gap, which the tests on music rely on.
 */
const SECTIONS: Section[] = [
  { id: 'outdoor', label: 'Outdoor', start: 0, end: 10 },
  { id: 'ceremony', label: 'Ceremony', start: 10, end: 20 },
  { id: 'party', label: 'Party', start: 20, end: 30 },
];

const NO_KEYS = { shiftKey: false, metaKey: false, ctrlKey: false };
const SHIFT = { ...NO_KEYS, shiftKey: true };
const CTRL = { ...NO_KEYS, ctrlKey: true };

/** Tags by the files' first letters: "o" is a clip of the section outdoor, "-" one without. */
const filesOf = (tags: string): FootageFile[] =>
  [...tags].map((letter, index) => ({
    path: `/card/C${index}.MP4`,
    name: `C${index}.MP4`,
    duration: 5,
    tag: SECTIONS.find(({ id }) => id.startsWith(letter))?.id ?? null,
    sourceTag: null,
  }));

/**
 * The way back from filesOf, read from the tag itself, so a section added later shows its letter
 * too, such as "r" for reception.
 */
const tagsOf = (files: FootageFile[]): string => files.map(({ tag }) => tag?.[0] ?? '-').join('');

/** A pool whose host keeps what it is told and draws the pool with it, as the flow does. */
const openPool = (tags: string, options: Partial<FootagePoolProps> = {}) => {
  const reports: FootageFile[][] = [];
  // The options are spread last, so a test can replace the callbacks as well as the data.
  let props: FootagePoolProps = {
    files: filesOf(tags),
    sections: SECTIONS,
    // Must not be called while createPool still runs, since draw is declared after it.
    onFilesChange: (files) => {
      reports.push(files);
      draw({ files: preserveTagStamps(props.files, files) });
    },
    onSectionsChange: (sections) => draw({ sections }),
    ...options,
  };
  // A list in memory in place of the user's storage.
  let own = SECTIONS;
  const pool = createPool(props, {
    read: () => own,
    write: (sections) => {
      own = sections;
    },
  });
  // Does what a new draw of the host does: merges the change into the props and lets the pool
  // adopt them.
  const draw = (changed: Partial<FootagePoolProps>) => {
    props = { ...props, ...changed };
    pool.adopt(props);
  };
  // Looked up by place at each call, because ids belong to the pool and places shift when files
  // come or go.
  const idOf = (index: number) => pool.clips.getState()[index]?.id ?? 0;
  return {
    pool,
    draw,
    reports,
    // Functions and not values, since each draw replaces the props object.
    files: () => props.files,
    sections: () => props.sections ?? [],
    tags: () => tagsOf(props.files),
    idOf,
    press: (index: number, keys = NO_KEYS) => pool.pressCard(idOf(index), keys),
  };
};

type Opened = ReturnType<typeof openPool>;

// Each row holds a name, the tags before, what is done and the tags after.
test.each<[string, string, (opened: Opened) => void, string]>([
  ['a press tags with the first section', '---', ({ press }) => press(1), '-o-'],
  ['a press without an active section takes the tag away', 'oc-', ({ press }) => press(1), 'o--'],
  [
    'a press tags a clip whose section is gone',
    '-c-',
    ({ draw, press }) => {
      // Ceremony is gone, so its tag no longer counts and the press gives outdoor.
      draw({ sections: SECTIONS.slice(0, 1) });
      press(1);
    },
    '-o-',
  ],
  [
    'a range from a tagged clip to another takes the section for all of it',
    'pc-p',
    ({ pool, press }) => {
      pool.toggleSection('party');
      // Set directly, because a press on clip 0 would take away the party tag it already has.
      pool.state.setState({ anchor: pool.clips.getState()[0]?.id });
      press(2, SHIFT);
    },
    'pppp',
  ],
  [
    'a range that ends on the section loses only that section',
    'pcp-',
    ({ pool, press }) => {
      pool.toggleSection('party');
      // The first press takes party from clip 0 and the second gives it back, which leaves the tag
      // as it was but makes this clip the anchor. The range then takes party from clips 0 and 2
      // and leaves ceremony on clip 1.
      press(0);
      press(0);
      press(2, SHIFT);
    },
    '-c--',
  ],
  [
    'a range leaves out what a filter hides',
    'c-cc',
    ({ pool, press }) => {
      pool.toggleSection('party');
      // Hides the untagged clip 1, so the range from 0 to 3 passes over it.
      pool.state.setState({ taggedOnly: true });
      press(0);
      press(3, SHIFT);
    },
    'p-pp',
  ],
  [
    'Shift without a first clip tags one clip',
    '----',
    ({ pool, press }) => {
      pool.toggleSection('party');
      press(2, SHIFT);
    },
    '--p-',
  ],
  [
    'a press on one of the selected clips tags them all',
    'o--p',
    ({ pool, press }) => {
      // Presses with Ctrl select and leave the tags alone. Clip 3 has party already but 0 and 1 do
      // not, so all three end up with it.
      for (const index of [0, 1, 3]) press(index, CTRL);
      pool.toggleSection('party');
      press(1);
    },
    'pp-p',
  ],
  [
    'and when all have the section, it takes it from them',
    'p-p',
    ({ pool, press }) => {
      for (const index of [0, 2]) press(index, CTRL);
      pool.toggleSection('party');
      press(2);
    },
    '---',
  ],
  ['without a selection all tags are cleared', 'ocp', ({ pool }) => pool.clearTags(), '---'],
])('%s', (_case, before, act, after) => {
  const opened = openPool(before);
  act(opened);
  expect(opened.tags()).toBe(after);
  // Keeps a row from passing when the host was never told.
  expect(opened.reports.length).toBeGreaterThan(0);
});

test('an afternoon of tagging is taken back step by step, and done again', () => {
  const { pool, press, tags, reports } = openPool('-'.repeat(40));
  pool.toggleSection('party');
  const seen = [tags()];
  for (let step = 0; step < 100; step++) {
    // 7 and 40 have no common factor, so each round of 40 presses meets every clip once. In 100
    // presses each clip is pressed two or three times, so tags are taken away as well as given.
    press((step * 7) % 40);
    seen.push(tags());
  }
  // Leaves out the newest state, which is the current one, and so goes back over 100 steps to the
  // untagged start.
  for (const before of seen.toReversed().slice(1)) {
    expect(pool.step('undo')).toBe(true);
    expect(tags()).toBe(before);
  }
  expect(pool.step('undo')).toBe(false);
  // Goes on until step says there is nothing left. The 100 presses, 100 undos and 100 redos make
  // the 300 reports below; the refused steps add none.
  while (pool.step('redo'));
  expect(tags()).toBe(seen.at(-1));
  // What the host gives back is no news for it.
  expect(reports).toHaveLength(300);

  // A new edit after an undo gives up the steps that could have been redone.
  pool.step('undo');
  press(0);
  expect(pool.step('redo')).toBe(false);
});

test('taking a step back neither loses nor returns what was no step', () => {
  const { pool, press, draw, files } = openPool('---');
  press(0);
  const [first, second, third] = files();
  const found = { path: '/card/C9.MP4', name: 'C9.MP4', duration: 3, tag: null, sourceTag: null };
  // The host itself drops the second file and adds another, which is no edit of the pool and must
  // outlast the undo.
  draw({ files: [first, third, found].map((file) => file as FootageFile) });
  pool.setClips((clips) => clips.map((clip) => ({ ...clip, duration: 8 })), {
    recordHistory: false,
  });
  // Takes back only the press: the tag goes, while the duration of 8 and the host's list stay.
  pool.step('undo');
  expect(files()).toMatchObject([
    { path: first?.path, tag: null, duration: 8 },
    { path: third?.path, duration: 8 },
    { path: found.path, duration: 8 },
  ]);
  expect(files()).not.toContainEqual(expect.objectContaining({ path: second?.path }));
});

test('a new section gets music too, and the next clip', () => {
  const { pool, press, tags, sections } = openPool('--');
  pool.addPoolSection({ type: 'reception' });
  // Adding the same type again must not make a second entry; the list below would then be one too
  // long. The new section takes the later half of party, 25 to 30.
  pool.addPoolSection({ type: 'reception' });
  expect(sections().slice(2)).toMatchObject([
    { id: 'party', start: 20, end: 25 },
    { id: 'reception', label: 'Reception', start: 25, end: 30 },
  ]);
  // The added section is active at once, so no toggle is needed before the press.
  press(1);
  expect(tags()).toBe('-r');
});

test('a removed section leaves its music to its neighbour, and its clips without a tag', () => {
  const { pool, tags, files, sections } = openPool('oocp');
  pool.removePoolSection('outdoor');
  expect(tags()).toBe('--cp');
  expect(files()[0]).toMatchObject({ tagTouched: true, taggedAt: expect.any(Number) });
  expect(sections()).toMatchObject([{ id: 'ceremony', start: 0, end: 20 }, { id: 'party' }]);
  pool.removePoolSection('party');
  // The last section cannot be removed. This call makes no step, which is why two undos are enough
  // to bring back everything.
  pool.removePoolSection('ceremony');
  expect(sections()).toMatchObject([{ id: 'ceremony', start: 0, end: 30 }]);
  pool.step('undo');
  pool.step('undo');
  expect(tags()).toBe('oocp');
  expect(sections()).toEqual(SECTIONS);

  const taking = openPool('oocp', { removeSectionFiles: true });
  taking.pool.removePoolSection('outdoor');
  expect(taking.tags()).toBe('cp');
});

test('proposed tags come once, in one step, and never after a decision by hand', () => {
  const propose = (tag: string) => (files: FootageFile[]) =>
    files.map((file) => (file.tag ? file : { ...file, tag }));
  const options = { recommendationsEnabled: true, recommendationKey: '' };
  const { pool, draw, tags } = openPool('---', { ...options, recommendFiles: propose('party') });
  expect(tags()).toBe('---');
  draw({ recommendationKey: 'scan-1' });
  expect(tags()).toBe('ppp');
  // The undo is drawn with the same key, so adopt does not propose the tags again.
  expect(pool.step('undo')).toBe(true);
  expect(tags()).toBe('---');

  const touched = openPool('---', { ...options, recommendFiles: propose('party') });
  // One decision by hand is enough: the two clips that were not pressed stay untagged as well.
  touched.press(0);
  touched.draw({ recommendationKey: 'scan-1' });
  expect(touched.tags()).toBe('o--');
});

test('a clip keeps its place among the marked moments of its length', () => {
  const { pool, idOf, files, press, tags } = openPool('--');
  // 20 is marked and unmarked again, and the rest comes out sorted.
  for (const second of [20, 5, 10, 20]) pool.handleToggleMoment(idOf(0), second);
  expect(files()[0]?.moments).toEqual([5, 10]);
  for (const second of [5, 10]) pool.handleToggleMoment(idOf(0), second);
  // Unmarking the last moment removes the property instead of leaving an empty list.
  expect(files()[0]).not.toHaveProperty('moments');
  expect(tags()).toBe('--');
  // Marked while a section is active, they are wanted there.
  press(1);
  pool.handleToggleMoment(idOf(0), 5);
  expect(tags()).toBe('oo');
});

test('a host that does not know the files as the pool does is told of its edits all the same', () => {
  // Only records the calls and draws nothing back, so the pool's own list has to carry the edit.
  const onFilesChange = vi.fn();
  const own = { ...filesOf('-')[0], cloudName: 'f-1', cameraId: 'a' } as FootageFile;
  const junk = { path: '/card/._C0.MP4', name: '._C0.MP4' };
  const { pool, press } = openPool('', { files: [junk, own], onFilesChange });
  expect(pool.clips.getState()).toHaveLength(1);
  press(0);
  // Compared as a whole, so the fields the pool does not use must come through and the file left
  // out of the pool must be missing.
  expect(onFilesChange.mock.lastCall?.[0]).toEqual([{ ...own, tag: 'outdoor', tagTouched: true }]);
});
