import { expect, test } from 'vitest';
import type { BeatMap, Song } from '../../../../common/films/songs.ts';
import { defaultStory } from '../../../film/model/story-layout.ts';
import { createEdits } from './edits.ts';
import type { SectionsEditorProps } from './given.ts';
import { createLayout } from './layout.ts';
import { createEditorView } from './state.ts';

const songOf = (duration: number): Song => ({
  ...{ path: '/song.mp3', name: 'song', duration, trimStart: 0, trimEnd: 0 },
  ...{ startTime: 0, fadeIn: 0, fadeOut: 0 },
});

const heard = (...turns: number[]): BeatMap => ({
  ...{ bpm: 120, beats: [], downbeats: [], multi_song: false, music_regions: [] },
  segments: turns.map((start) => ({ start, end: start + 1, label: 'verse' })),
});

/** An editor without a page, whose host keeps what it is sent. */
const open = (more: Partial<SectionsEditorProps> = {}) => {
  const view = createEditorView({
    songs: [songOf(100)],
    analysis: null,
    analysisState: 'running',
    sections: [],
    // Runs only after `give` below is assigned: the first list is sent by the `layout.check()`
    // that follows it.
    onSectionsChange: (sections) => give({ sections }),
    ...more,
  });
  const layout = createLayout(view);
  const edits = createEdits(view, layout);
  // Checking may send new sections, which come back here and are checked again; it ends once the
  // layout answers with the same list.
  const give = (change: Partial<SectionsEditorProps>) => {
    view.state.setState(({ given }) => ({ given: { ...given, ...change } }));
    layout.check();
  };
  layout.check();
  const sections = () => view.state.getState().given.sections;
  return {
    edits,
    give,
    sections,
    // Two letters of the id, then the span: 'pr0-20' is a section from 0 to 20 seconds.
    story: () =>
      sections()
        .map(({ id, start, end }) => `${id.slice(0, 2)}${start}-${end}`)
        .join(' '),
  };
};

const EVEN = 'pr0-20 ou20-40 re40-60 ce60-80 pa80-100';

test('an empty story is laid out evenly, then once on the turns of its music', () => {
  const { give, story, edits } = open();
  expect(story()).toBe(EVEN);
  give({ analysis: heard(18, 41, 60, 83) });
  expect(story()).toBe('pr0-18 ou18-41 re41-60 ce60-83 pa83-100');
  // The layout sends its lists straight to the host, past the history, so there is nothing to take
  // back.
  expect(edits.undo()).toBe(false);
  // The length is still 100, so the story counts as fitted and a second analysis moves nothing.
  give({ analysis: heard(25) });
  expect(story()).toBe('pr0-18 ou18-41 re41-60 ce60-83 pa83-100');
});

test('a story in the user’s own order is left alone', () => {
  const { give, story, edits } = open();
  edits.move(0, 1);
  give({ analysis: heard(18, 41) });
  expect(story()).toBe('ou0-20 pr20-40 re40-60 ce60-80 pa80-100');
  // There is no place before the first, so this records no step: the one undo below already takes
  // back the swap.
  edits.move(0, -1);
  edits.undo();
  expect(story()).toBe(EVEN);
  expect(edits.undo()).toBe(false);
});

test('a hundred edits can be taken back, and fit music that became shorter', () => {
  const { give, edits, sections, story } = open();
  // Swaps the first two sections back and forth, so each pass is a real change; the history keeps
  // the last 100 of the 101.
  for (let times = 0; times < 101; times++) edits.move(times % 2, (times + 1) % 2);
  let steps = 0;
  while (edits.undo()) steps += 1;
  expect(steps).toBe(100);
  edits.remove(4);
  give({
    songs: [songOf(70)],
    sections: sections().slice(0, 3).with(2, { id: 're', start: 40, end: 70 }),
  });
  // Brings back a list that ends at 100 and fits it to 70: the section from 60 to 80 now ends at
  // 70, and the one from 80 is gone.
  edits.undo();
  expect(story()).toMatch(/ re40-60 ce60-70$/);
});

test.each([
  ['at its middle', [], 0, 'cu90-100'],
  ['where the song stands', [91], 89.5, 'cu89.5-100'],
  ['where the music turns', [90.4], 0, 'cu90.4-100'],
])('the last section is split for a new one %s', (_where, turns, playhead, expected) => {
  // The last section runs from 80 to 100, so its middle is 90. The turn at 0.5 is far from it and
  // must not attract the split.
  const { edits, story } = open({ sections: defaultStory(100), analysis: heard(...turns, 0.5) });
  edits.add({ type: 'custom', customName: 'Family' }, playhead);
  expect(story().endsWith(expected)).toBe(true);
});

test('a full list takes no more, and the last section stays', () => {
  const { edits, story } = open({ maxSections: 5 });
  edits.add({ type: 'kiseh' }, 0);
  expect(story()).toBe(EVEN);
  // Four removals leave one section; the other five calls change nothing.
  for (let times = 0; times < 9; times++) edits.remove(0);
  expect(story()).toBe('pa0-100');
});

test('as a part of another page the sections always cover the song', () => {
  const parts = ['a', 'b', 'c'].map((id, index) => ({
    id,
    start: index * 40,
    end: index * 40 + 40,
  }));
  const { give, story } = open({ embedded: true, sections: parts });
  expect(story()).toBe('a0-40 b40-80 c80-100');
  give({ songs: [songOf(60)] });
  expect(story()).toBe('a0-40 b40-60');
});
