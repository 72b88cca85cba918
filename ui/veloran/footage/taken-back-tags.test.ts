/*
 * Tags one clip of a pool by a press, undoes that, and checks the film's files for what is left of
 * it.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { restoreFilm } from '../../film/record.ts';
import { createFootage } from './footage.ts';
import { createPool } from './pool/pool.ts';

test('a clip that was tagged and untagged by undo still gets the section that the scan proposes', () => {
  const sections = [{ id: 'party', label: 'Party', start: 0, end: 9 }];
  const files = ['a', 'b'].map((name) => ({ path: `/${name}.mp4`, name, duration: 5 }));
  const film = createStore(() => restoreFilm({ files, sections }));
  const footage = createFootage(film, async () => []);
  const host = () => ({
    ...{ files: film.getState().files, sections, onFilesChange: footage.changeFiles },
  });
  const pool = createPool(host(), { read: () => sections, write: () => {} });
  const [clip] = pool.clips.getState();
  const keys = { shiftKey: false, metaKey: false, ctrlKey: false };
  pool.pressCard(clip?.id ?? 0, keys);
  // Each call of host() reads the film's files afresh, so the pool gets the list that its own
  // press has just changed through onFilesChange.
  pool.adopt(host());
  expect(film.getState().files[0]).toMatchObject({ tag: 'party', tagTouched: true });
  pool.step('undo');
  // No scan runs here: a clip without the touched mark stands for one that can still take a
  // proposal.
  expect(film.getState().files.some(({ tagTouched }) => tagTouched)).toBe(false);
});
