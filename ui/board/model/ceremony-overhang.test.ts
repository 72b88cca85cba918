/*
 * Checks how many seconds the main cameras run on after the recorder, and which records give none.
 */
import { expect, test } from 'vitest';
import { type CeremonySync, ceremonyCameraOverhang } from './ceremony-overhang.ts';

/**
 * Only `a` counts: `lost` has no offset and `wrong` is rejected.
 */
const sync: CeremonySync = {
  recorder: {},
  recDuration: 3600,
  mains: ['a', 'lost', 'wrong'],
  offsets: { a: 10, wrong: 900 },
  durations: { a: 3595, lost: 5000, wrong: 5000 },
  drift: { a: 0.001 },
  syncRejected: { wrong: true },
};

// Camera `a` ends at 10 + 3595 * 1.001 = 3608.595, which is 8.595 past 3600 but within 3700.
test.each<[string, CeremonySync | null, number]>([
  ['past the recorder', sync, 8.595],
  ['within its recording', { ...sync, recDuration: 3700 }, 0],
  ['with sound of their own', { ...sync, cameraAudio: ['a'] }, 0],
  ['without a recorder', { ...sync, recorder: undefined }, 0],
  ['at a party', { ...sync, kind: 'party' }, 0],
  ['nowhere', null, 0],
])('cameras that film %s', (_case, record, seconds) => {
  expect(ceremonyCameraOverhang(record)).toBeCloseTo(seconds, 6);
});
