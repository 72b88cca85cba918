/*
 * Checks two promises of the saved state, each time with stores made of plain in-memory maps. A
 * choice passes from the older storage to the project only once, and a script is seeded once
 * without overriding what the user chose before.
 */
import { expect, test } from 'vitest';
import { createDocumentaryStateStore } from './project-state.ts';
import { seedDocumentaryState, selectedDocumentaryClips } from './saved-script.ts';

const memory = () => {
  const values = new Map<string, string>();
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  };
};

test('a choice of an earlier version is taken over once, and a removed one stays removed', () => {
  const [local, project] = [memory(), memory()];
  const store = createDocumentaryStateStore(local, project);
  local.setItem('music', '/old.mp3');
  expect(store.getItem('music')).toBe('/old.mp3');
  local.setItem('music', '/other.mp3');
  // The first read settled the value, so a later change in the local storage no longer shows.
  expect(store.getItem('music')).toBe('/old.mp3');
  store.removeItem('music');
  local.setItem('music', '/old.mp3');
  // A removed key reads as null yet still counts as present, which keeps the old local value from
  // coming back.
  expect([store.getItem('music'), store.hasItem('music')]).toEqual([null, true]);
});

test('a project gets its script back once, with the music chosen since', () => {
  const store = createDocumentaryStateStore(memory(), memory());
  // An empty string is a choice too: no music. The plan's song must not replace it.
  store.setItem('film:music', '');
  const plan = {
    ...{ music: '/song.mp3', recorders: ['/rec.wav'], types: ['Vows' as const] },
    clips: [{ path: '/a.mp4', text: 'I do', ranges: [{ start: 1, end: 2 }] }],
  };
  expect(seedDocumentaryState(store, 'film', 'types', plan)).toBe(true);
  expect(seedDocumentaryState(store, 'film', 'types', plan)).toBe(false);
  expect(JSON.parse(store.getItem('film:plan') ?? '')).toMatchObject({
    music: '',
    recorders: ['/rec.wav'],
  });
  // The plan gave only ranges, so the bounds were filled in while seeding. The lengths must match
  // as well: a clip listed twice would fail here.
  expect(selectedDocumentaryClips(store, 'film', plan)).toMatchObject([{ start: 1, end: 2 }]);
});
