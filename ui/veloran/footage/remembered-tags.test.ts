import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { followRememberedTags } from './remembered-tags.ts';

const clip = (path: string, more: Partial<FootageFile> = {}): FootageFile => ({
  path,
  name: path,
  ...more,
});

test('clips come with the section that they have in another film, unless the user decided here', async () => {
  const film = createStore(() => ({ files: [] }) as unknown as FlowState);
  const findFilms = vi.fn(async () => [
    { files: ['/a', '/b', '/c'].map((path) => clip(path, { tag: 'party', taggedAt: 1 })) },
  ]);
  const stop = followRememberedTags(film, findFilms);
  const files = [clip('/a'), clip('/b', { tagTouched: true }), clip('/c', { tag: 'ceremony' })];
  film.setState({ files });
  await vi.waitFor(() => expect(film.getState().files[0]?.tag).toBe('party'));
  expect(film.getState().files.map(({ tag }) => tag)).toEqual(['party', undefined, 'ceremony']);
  film.setState({ files: film.getState().files.map((file) => ({ ...file, size: 1 })) });
  expect(findFilms).toHaveBeenCalledTimes(1);
  stop();
});
