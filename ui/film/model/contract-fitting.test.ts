/*
 * Checks how section boundaries and song cuts are brought together, in both directions: a contract
 * refitted to moved sections, and sections laid over a cut map that stays. Small contracts are
 * written as strings of two-second shots, so the joins lie at 2, 4, 6 and so on. The last test
 * counts shots whose section goes by another name than in the list.
 */
import { expect, test } from 'vitest';
import type { Section } from '../../../common/films/sections.ts';
import type { ContractSlot, SlotKind, SongContract } from '../../../common/films/song-contract.ts';
import {
  contractMatchesSections,
  fitSectionsToCutMap,
  recountContractSlots,
  refitContractToSections,
  slotKindsBySection,
} from './contract-fitting.ts';

/** Shots of two seconds each, halves and quarters as written, in sections by their initials. */
const slotsOf = (shots: string): ContractSlot[] =>
  shots.split(' ').map((shot, index) => ({
    start: index * 2,
    end: index * 2 + 2,
    section: shot[0],
    kind: (shot[1] === 'q' ? 'quarter' : 'half') as SlotKind,
  }));

/**
 * Takes one cut more than there are sections: 0, 6, 12 makes a from 0 to 6 and b from 6 to 12.
 * Three sections are the most it can name.
 */
const sectionsAt = (...cuts: number[]): Section[] =>
  ['a', 'b', 'c'].slice(0, cuts.length - 1).map((id, index) => ({
    id,
    label: id.toUpperCase(),
    start: cuts[index],
    end: cuts[index + 1],
  }));

const contractOf = (shots: string, ...cuts: number[]): SongContract => ({
  slots: slotsOf(shots),
  content_sections: sectionsAt(...cuts),
});

const spans = (sections: { start?: number; end?: number }[] | undefined) =>
  sections?.map(({ start, end }) => [start, end]);

const film = contractOf('a a a b b b', 0, 6, 12);

// The boundary wanted at 7.2 is 0.8 from the join at 8 and 1.2 from 6; the one at 5 is as far from
// 4 as from 6. In the fast pair the nearest join, 4, lies between two quarters, so it is passed
// over.
test.each<[string, SongContract, number[], number[][] | null]>([
  [
    'lands on the nearest join',
    film,
    [0, 7.2, 12],
    [
      [0, 8],
      [8, 12],
    ],
  ],
  [
    'takes the earlier of two joins',
    film,
    [0, 5, 12],
    [
      [0, 4],
      [4, 12],
    ],
  ],
  [
    'allows the ends a hair',
    film,
    [0, 6, 12.02],
    [
      [0, 6],
      [6, 12.02],
    ],
  ],
  ['refuses another length', film, [0, 6, 12.04], null],
  [
    'does not split a fast pair',
    contractOf('a aq aq a b b', 0, 8, 12),
    [0, 4.1, 12],
    [
      [0, 8],
      [8, 12],
    ],
  ],
])('a moved boundary %s', (_case, contract, cuts, expected) => {
  const fitted = refitContractToSections(contract, sectionsAt(...cuts));
  expect(spans(fitted?.sections) ?? null).toEqual(expected);
  // A refused refit has nothing more to check.
  if (!fitted) return;
  expect(contractMatchesSections(fitted.contract, fitted.sections)).toBe(true);
  // The counts have to follow the shots that changed section, not stay as they were before the
  // move.
  expect(fitted.contract.content_sections.map(({ slot_count }) => slot_count)).toEqual(
    ['a', 'b'].map((id) => fitted.contract.slots.filter(({ section }) => section === id).length),
  );
});

test('a chapter keeps its boundaries while its cuts snap', () => {
  const chapter = { ...film, preserve_requested_boundaries: true };
  const wanted = sectionsAt(0, 7.2, 12);
  const fitted = refitContractToSections(chapter, wanted);
  // The very same sections come back, while the contract holds both the cut at 8 and the 7.2 that
  // was asked for.
  expect(fitted?.sections).toBe(wanted);
  expect(fitted?.contract.content_sections[0]).toMatchObject({ end: 8, requested_end: 7.2 });
});

test('sections are laid over cuts that stay, and end with their song', () => {
  const ending = { schema: 1, fps: 25, video_end: 12, audio_end: 12, output_end: 12 };
  const map = { slots: film.slots, songEnding: ending };
  // 3.1 goes to the cut at 4. 4.9 is nearest to 4 as well, but that one is taken, so it gets 6.
  // The last end stays at 30 although the cuts stop at 12.
  const { sections, contract } = fitSectionsToCutMap(map, sectionsAt(0, 3.1, 4.9, 30), film);
  expect(spans(sections)).toEqual([
    [0, 4],
    [4, 6],
    [6, 30],
  ]);
  expect(contract).toMatchObject({ slot_count: 6, timeline_end: 12, song_ending: ending });
  const onBar = contractOf('a a b b c c', 0, 2.9, 8, 12);
  // 2.9 is nearer to 2, yet 4 is expected: the earlier contract has the same boundary at 2.9, and
  // its shots change from a to b at 4.
  const other = fitSectionsToCutMap(map, sectionsAt(0, 2.9, 10.2, 12), onBar);
  expect(spans(other.sections)).toEqual([
    [0, 4],
    [4, 10],
    [10, 12],
  ]);
  // One shot has no cut inside it, so two sections cannot be parted.
  const single = { slots: film.slots.slice(0, 1), songEnding: null };
  expect(() => fitSectionsToCutMap(single, sectionsAt(0, 1, 2), film)).toThrow(
    'No cut boundary available',
  );
  expect(() => fitSectionsToCutMap({ slots: [], songEnding: null }, [], film)).toThrow(
    'Missing cut map',
  );
});

test('shots are counted under the names that older films gave their sections', () => {
  // The shots say "zaze" and the section says "ceremony", and both shots still have to be counted.
  const slots = slotsOf('a a').map((slot) => ({ ...slot, section: 'zaze' }));
  const review = { song_contract: { slots, content_sections: [{ id: 'ceremony' }] } };
  expect(recountContractSlots(null, review, false)?.content_sections[0]?.slot_count).toBe(2);
  expect(recountContractSlots(film, review, true)).toBe(film);
  // The result is keyed by the id as the caller wrote it, capital letter included.
  expect(slotKindsBySection(review.song_contract, [{ id: 'Ceremony' }])).toEqual({
    Ceremony: ['half', 'half'],
  });
});
