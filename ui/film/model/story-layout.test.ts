/*
 * Checks the even starting story, its fitting to turns of the music, and the adding and offering
 * of sections. Most cases start from five sections of 20 s each, so expected boundaries can be
 * read against 20, 40, 60 and 80. Where nothing may change, `toBe` demands the same array back.
 */
import { expect, test } from 'vitest';
import type { Section } from '../../../common/films/sections.ts';
import { moveBoundary } from './cut-joins.ts';
import { chosenSection, sectionOptions } from './section-choice.ts';
import { addToStory, defaultStory, fitStoryToMusic } from './story-layout.ts';

const cutsOf = (sections: Section[]) => sections.slice(0, -1).map(({ end }) => end);
const turnsAt = (...times: number[]) => times.map((time) => ({ time, label: '' }));
const even = defaultStory(100);

test.each([
  ['every turn is taken', even, [83, 18, 41, 60], [18, 41, 60, 83]],
  ['what has no turn near it stays', even, [50], [20, 50, 60, 80]],
  ['a turn just too far away', even, [32.01], [20, 32.01, 60, 80]],
  ['sections keep a second', even, [49, 49.5, 50], [20, 49, 60, 80]],
  ['turns at the very ends', even, [0.9, 99.2], [20, 40, 60, 80]],
  ['a story shaped by hand stays', moveBoundary(even, 0, 20.6), [18], [20.6, 40, 60, 80]],
])('the even story is fitted to its music: %s', (_case, sections, turns, expected) => {
  expect(cutsOf(fitStoryToMusic(sections, turnsAt(...turns), 100))).toEqual(expected);
});

test('a song shorter than a second for each section keeps the even story', () => {
  const short = defaultStory(4);
  expect(fitStoryToMusic(short, turnsAt(1.5), 4)).toBe(short);
});

const add = (sections: Section[], id: string, snap = (middle: number) => middle) =>
  addToStory(sections, { id }, snap).map(({ id, start, end }) => `${id} ${start}-${end}`);

// Reception, 40-60, is split at (41 + 59) / 2 = 50. With nothing before it, preparation takes the
// first half of outdoor instead. A snap to 100 is held at 99, so the new section keeps one second.
test('a new section takes its place in the story, in the time of the one before it', () => {
  expect(add(even, 'kiseh').slice(2, 4)).toEqual(['reception 40-50', 'kiseh 50-60']);
  expect(add(even, 'custom_1').slice(4)).toEqual(['party 80-90', 'custom_1 90-100']);
  expect(add(even.slice(1, 2), 'preparation')).toEqual(['preparation 20-30', 'outdoor 30-40']);
  expect(add(even, 'custom_1', () => 100).slice(4)).toEqual(['party 80-99', 'custom_1 99-100']);
});

test('a section that is there, or has no room, is not added', () => {
  const addTo = (sections: Section[], id: string) => addToStory(sections, { id }, (time) => time);
  expect(addTo(even, 'outdoor')).toBe(even);
  // This id normalizes to one that the story already has.
  expect(addTo(even, 'hupa')).toBe(even);
  // Each section lasts 1.98 s, too little for two of at least a second.
  const short = defaultStory(9.9);
  expect(addTo(short, 'kiseh')).toBe(short);
});

test('the project’s own sections are offered with what it calls them', () => {
  const project = [
    { id: 'custom_9', name: 'Family', color: '#123456' },
    { id: 'outdoor', label: 'Beach', color: '#111111' },
  ];
  const options = sectionOptions(project, true);
  expect(options.map(({ id, title, color }) => [id, title, color])).toEqual([
    ['preparation', 'Preparation', '#38bdf8'],
    ['outside_photoshoot', 'Beach', '#111111'],
    ['reception', 'Reception', '#34d399'],
    ['ceremony', 'Ceremony', '#f87171'],
    ['party', 'Party', '#c084fc'],
    ['custom', 'Custom', '#94a3b8'],
    ['custom_9', 'Family', '#123456'],
  ]);
  // `now` is fixed so that the id of a new custom section, `custom_7`, can be foretold; the
  // project's own sections get their stored ids back.
  const chosen = options.map(({ id, section }) =>
    chosenSection({ type: id, section }, { now: 7, place: 0 }),
  );
  expect(chosen[1]).toMatchObject({ id: 'outdoor', label: 'Beach', color: '#111111' });
  expect(chosen[5]).toEqual({ id: 'custom_7', label: 'Custom', color: '#94a3b8' });
  expect(chosen[6]).toMatchObject({ id: 'custom_9', label: 'Family', color: '#123456' });
});
