/*
 * Checks the moments that footage offers against the shots a song gives each section, from the
 * plain counting rules up to the gate before a film is ordered. Small helpers build the clips,
 * contracts and evidence as plain records, and the cases then vary size, length, tag or grouping.
 * The last case covers the normalizing of a stored contract.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { RoundEvidence } from '../../../common/films/footage-scan.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import { scanOf } from '../../../tests/support/film.ts';
import { footageCheckRecord, missingFootageSections } from './capacity-allowance.ts';
import { firstScanGate } from './first-scan-gate.ts';
import {
  clipMomentCount,
  footageCapacityBySection,
  requiredClipCount,
} from './footage-capacity.ts';
import { collectRoundEvidence } from './round-evidence.ts';
import { normalizeSongContract } from './song-contract.ts';

/**
 * At 20 s a clip offers one moment, so clips and moments are equal in number unless a case sets
 * another length.
 */
const clip = (name: string, duration = 20, tag = 'party'): FootageFile => ({
  path: `/card/${name}`,
  name,
  duration,
  tag,
  size: 1000,
});

/**
 * The stored count of 0 makes slotsBySection count the slots instead.
 */
const contractOf = (slots: number, section = 'party'): SongContract => ({
  slots: Array.from({ length: slots }, (_, i) => ({ start: i, end: i + 1, kind: 'bar', section })),
  content_sections: [{ id: section, slot_count: 0 }],
});

const party: Section[] = [{ id: 'party', label: 'Party', start: 0, end: 10 }];

// Three moments for every two shots after the first: 4 shots give floor(9 / 2) + 1 = 5.
test.each([
  [0, 0],
  [1, 1],
  [2, 2],
  [3, 4],
  [4, 5],
  [6, 8],
  [10, 14],
])('%i shots need %i clips', (shots, clips) => {
  expect(requiredClipCount(shots)).toBe(clips);
});

// From 30 s a clip offers several moments. They lie further apart in longer clips: 45 s give 9,
// but 600 s only 60.
test.each([
  [0, 0],
  [29.9, 1],
  [30, 6],
  [45, 9],
  [600, 60],
])('a clip of %i s offers %i moments', (duration, moments) => {
  expect(clipMomentCount({ duration })).toBe(moments);
});

const three = ['a', 'b', 'c'].map((name) => clip(name));

// Four shots want 5 moments by the counting rule: 5 - 3 = 2 are missing, and 5 - 1 = 4 once the
// three clips count as one. The long source has 60, more than enough.
test.each([
  ['three short clips for four shots', three, [], { ready: 3, missing: 2 }],
  ['one long source instead', [clip('long', 600)], [], { ready: 60, missing: 0 }],
  ['the same moment filmed three times', three, [['a', 'b', 'c']], { ready: 1, missing: 4 }],
])('capacity: %s', (_case, files, groups, expected) => {
  const found = { file_groups: groups };
  const [row] = footageCapacityBySection(contractOf(4), files, party, { found });
  expect(row).toMatchObject({ needed: 4, ...expected });
});

test('a group of the same clips counts once in every section it is tagged to', () => {
  const files = [clip('a'), clip('b'), clip('c', 20, 'zaze')];
  const sections = [...party, { id: 'ceremony' }];
  const found = { file_groups: [['a', 'b', 'c']] };
  // The group counts once for party through a and b, and once for ceremony, which the tag of c
  // normalizes to.
  const rows = footageCapacityBySection(contractOf(4), files, sections, { found });
  expect(rows.map(({ ready }) => ready)).toEqual([1, 1]);
});

const evidenceOf = (...starts: number[]): RoundEvidence[] =>
  collectRoundEvidence(
    [
      {
        moviePath: '/round1.mp4',
        picks: starts.map((start) => ({ file: '/card/a', sectionId: 'party', start, dur: 2 })),
      },
    ],
    three,
    [],
  );

// Ten shots want 14 moments and three clips offer 3, hence 11. Three separate proven moments limit
// the shortage to 10 - 3 = 7.
test('moments the last film used count, as long as the source is the same file', () => {
  const missing = (files: FootageFile[], evidence: RoundEvidence[]) =>
    footageCapacityBySection(contractOf(10), files, party, { evidence })[0]?.missing;
  expect(missing(three, [])).toBe(11);
  // The moment at 1 s overlaps the first.
  expect(missing(three, evidenceOf(0, 1, 4, 8))).toBe(7);
  // The other size voids the evidence, and a single clip leaves 14 - 1 = 13.
  expect(missing([{ ...three[0], size: 2000 } as FootageFile], evidenceOf(0, 4, 8))).toBe(13);
});

test('once shown, a shortage moves by single files until the sections change', () => {
  const contract = contractOf(4);
  const first = missingFootageSections(contract, three, party);
  const record = footageCheckRecord(contract, three, party, first);
  const missing = (files: FootageFile[], sections = party) =>
    missingFootageSections(contract, files, sections, { allowance: record })[0]?.missing ?? 0;
  expect(missing(three)).toBe(2);
  expect(missing([...three, clip('new')])).toBe(1);
  expect(missing([...three, clip('empty', 0)])).toBe(2);
  expect(missing(three.slice(1))).toBe(3);
  // By the counting rules a clip of 45 s would be enough for all.
  expect(missing([...three, clip('long', 45)])).toBe(1);
  // The changed end sets the record aside, so the 3 + 9 moments count again and cover the four
  // shots.
  expect(missing([...three, clip('long', 45)], [{ ...party[0], id: 'party', end: 11 }])).toBe(0);
});

test('a film is ordered only with a finished scan and enough footage', () => {
  // With a quality review three shots need just 3 moments, not the 4 of the counting rule, so a
  // potential of 1 for each clip is enough.
  const gate = (potential: number, files = three) =>
    firstScanGate(scanOf(three, potential), files, party, contractOf(3), true);
  expect(gate(1).audit).toEqual({
    schema: 'tovix_first_scan_gate_v1',
    qualityVersion: 1,
    scanIds: ['scan_1'],
    completedAt: 1,
    sourceCount: 3,
    sections: [{ id: 'party', required: 3, available: 3 }],
    duplicateFileGroups: 0,
    duplicateMomentGroups: 0,
  });
  expect(() => gate(0)).toThrow(
    expect.objectContaining({
      code: 'insufficient_footage',
      shortages: [{ id: 'party', label: 'Party', needed: 3, ready: 0, missing: 3 }],
    }),
  );
  expect(() => gate(1, [...three, clip('unseen')])).toThrow(
    expect.objectContaining({ code: 'first_scan_required' }),
  );
});

test('a stored contract gets its beats, counts and the bounds that its cuts really have', () => {
  const stored: SongContract = {
    preserve_requested_boundaries: true,
    slots: [
      { start: 0.2, end: 2, kind: 'bar', section: 'zaze' },
      { start: 2, end: 4, kind: '2_bars', section: 'ceremony' },
    ],
    content_sections: [{ id: 'ceremony', start: 0, end: 4.1 }],
  };
  // Both slots count for ceremony, as zaze normalizes to it. The old bounds live on as the
  // requested ones, while start and end take the cuts at 0.2 and 4.
  const normalized = normalizeSongContract(stored);
  expect(normalized.slots.map(({ beats }) => beats)).toEqual([4, undefined]);
  expect(normalized.content_sections).toEqual([
    { id: 'ceremony', slot_count: 2, requested_start: 0, requested_end: 4.1, start: 0.2, end: 4 },
  ]);
});
