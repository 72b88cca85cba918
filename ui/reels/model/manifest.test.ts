/*
 * Checks what normalizing a manifest keeps, which replacements swap two shots, and how far the
 * history goes back. One manifest serves all tests but the last, which works because a replacement
 * leaves its input as it was.
 */
import { expect, test } from 'vitest';
import { createReelBoardHistory, normalizeReelManifest, replaceReelPrimary } from './manifest.ts';

const shot = (candidate_id: string) => ({ candidate_id, source_path: `/${candidate_id}.mp4` });
const shots = (count: number) => Array.from({ length: count }, (_, index) => shot(`r${index + 1}`));
const manifest = normalizeReelManifest({
  slots: [
    { slot_id: '7', primary: shot('p'), reserves: shots(14), kind: 'bar' },
    { slot_id: 8, primary: { source_path: '/no-id.mp4' }, reserves: shots(1) },
    { slot_id: 9 },
  ],
});

test('a manifest keeps what its slots know, and ten reserves', () => {
  expect(manifest.slots[0]).toMatchObject({ kind: 'bar', reserves: { length: 10 } });
  expect(manifest.slots[2]?.reserves).toEqual([]);
  expect(normalizeReelManifest(null)).toEqual({ slots: [] });
});

test('a reserve and the shot in use change places', () => {
  const [slot] = replaceReelPrimary(manifest, 7, 'r3').slots;
  expect(slot?.primary).toEqual(shot('r3'));
  expect(slot?.reserves.map(({ candidate_id }) => candidate_id).slice(0, 4)).toEqual([
    ...['r1', 'r2', 'p', 'r4'],
  ]);
  expect(manifest.slots[0]?.primary).toEqual(shot('p'));
});

// The third reserve list position matters little here: r11 was among the fourteen given but not
// among the ten kept, so it counts as unknown.
test.each([
  ['an unknown slot', 70, 'r1'],
  ['an unknown shot', 7, 'r11'],
  ['a shot in use that has no name', 8, 'r1'],
  ['a slot that shows nothing', 9, 'r1'],
])('%s changes nothing', (_what, slot, candidate) => {
  // Asks for the very same object, not an equal one.
  expect(replaceReelPrimary(manifest, slot, candidate)).toBe(manifest);
});

test('a hundred steps can be taken back, and what was taken back is gone after a new one', () => {
  const history = createReelBoardHistory(0);
  for (let step = 1; step <= 101; step++) history.commit(step);
  // The 101 commits exceed the hundred steps by one, so the way back to 0 is lost and the last
  // undo stays at 1.
  for (let step = 0; step < 101; step++) history.undo();
  expect(history.current()).toBe(1);
  expect(history.redo()).toBe(2);
  history.commit(50);
  // Committing at 2 drops the steps ahead: redo stays at 50, and undo returns to 2.
  expect([history.redo(), history.undo()]).toEqual([50, 2]);
});
