/*
 * Checks what pressing clips does to their tags, alone, with shift over a range, or within a
 * selection. Tags are written as strings with a letter per clip, and a helper replays a list of
 * presses, feeding each result into the next. This lets a case cover state that lasts between
 * presses, such as the active section and the anchor of a range.
 */
import { expect, test } from 'vitest';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { defaultSections } from './sections.ts';
import { pressClip, type Tagging } from './tagging.ts';

/**
 * Ids begin at 1, so clip 1 is the first letter; a letter that is not listed, such as the dash,
 * means no tag.
 */
const clipsWith = (tags: string): MediaPoolClip[] =>
  [...tags].map((letter, index) => ({
    ...{ id: index + 1, name: '', path: `/${index}`, duration: 1 },
    tag: { p: 'preparation', o: 'outdoor', r: 'reception' }[letter] ?? null,
  }));

const nothing: Tagging = {
  ...{ active: null, last: null, anchor: null, selected: new Set() },
  taggedOnly: false,
};

/** The tags after presses, a letter each; a press with shift is a negative id. */
const press = (tags: string, presses: number[], tagging: Partial<Tagging> = {}) => {
  let state = { ...nothing, ...tagging, clips: clipsWith(tags) };
  // The sign can carry the shift key because no clip has the id 0. Both the clips and the tagging
  // state come from the previous press.
  for (const id of presses)
    state = pressClip({ clips: state.clips, sections: defaultSections() }, state, {
      id: Math.abs(id),
      shift: id < 0,
    });
  // The three sections used here begin with different letters, so the first one is enough to tell
  // them apart.
  return { ...state, tags: state.clips.map(({ tag }) => tag?.[0] ?? '-').join('') };
};

const inOutdoor = { active: 'outdoor' };
const selecting = (...ids: number[]) => ({ selected: new Set(ids) });

// In the case with presses 1, 1, -4 the first two cancel out in the tags and leave the anchor at
// clip 1; the shift press then clears outdoor from clips 1 to 4, while preparation on clip 2 and
// clip 5 outside the range stay. With taggedOnly, the untagged clip 2 is not seen and the range
// passes over it.
test.each<[string, string, number[], Partial<Tagging>, string]>([
  ['takes the first section', '----', [2], {}, '-p--'],
  ['takes up the last section', '----', [2], { last: 'reception' }, '-r--'],
  ['untags without a section', 'r---', [1], {}, '----'],
  ['moves between sections', 'pr--', [1, 2], inOutdoor, 'oo--'],
  ['takes the tag back', 'o---', [1], inOutdoor, '----'],
  ['tags a range', '-p---', [1, -4], inOutdoor, 'oooo-'],
  ['untags the tagged ones of a range', 'op-oo', [1, 1, -4], inOutdoor, '-p--o'],
  ['tags what is seen of a range', 'p-pp', [1, -4], { ...inOutdoor, taggedOnly: true }, 'o-oo'],
  ['without an anchor is a plain press', '----', [-3], inOutdoor, '--o-'],
  ['tags a selection', 'op--', [1], { ...inOutdoor, ...selecting(1, 2, 4) }, 'oo-o'],
  ['untags a tagged selection', 'oo--', [1], { ...inOutdoor, ...selecting(1, 2) }, '----'],
  ['untags a selection without a section', 'opr-', [1], selecting(1, 3), '-p--'],
  ['beside a selection gives it up', '----', [3], { ...inOutdoor, ...selecting(1, 2) }, '--o-'],
])('a press %s', (_what, tags, presses, tagging, expected) => {
  expect(press(tags, presses, tagging).tags).toBe(expected);
});

test('a range begins at the same clip until another one is pressed alone', () => {
  // The shift press on clip 4 extends the range without moving its beginning.
  expect(press('-----', [2, -4], inOutdoor).anchor).toBe(2);
  expect(press('-----', [2, -4, 5], inOutdoor).anchor).toBe(5);
  // With no section active, the press takes one up but sets no anchor.
  expect(press('-----', [2], {}).anchor).toBeNull();
});

test('a clip remembers the section that it was moved out of, until it is untagged', () => {
  expect(press('p', [1], inOutdoor).clips[0]?.sourceTag).toBe('preparation');
  // The second press finds the clip already in the active section and so untags it, which clears
  // the remembered section too.
  expect(press('p', [1, 1], inOutdoor).clips[0]?.sourceTag).toBeNull();
});
