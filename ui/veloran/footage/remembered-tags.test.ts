/*
 * Checks which clips take over a section from the owner's other films and which are left alone.
 * Each test starts the follower on a store with a stubbed search, then waits for the one clip that
 * must get its tag. Only after that does it look at the clips that must have none: the search is
 * asynchronous, and an earlier look would prove nothing.
 */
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
  // With no files the first look has nothing to ask, so the one search counted below comes from
  // the files set later.
  const film = createStore(() => ({ projectId: 'proj_1', files: [] }) as unknown as FlowState);
  const findFilms = vi.fn(async () => [
    { files: ['/a', '/b', '/c'].map((path) => clip(path, { tag: 'party', taggedAt: 1 })) },
  ]);
  const stop = followRememberedTags(film, findFilms);
  // One clip is still open, one was decided by the user, one has a tag already; the search offers
  // "party" for all three.
  const files = [clip('/a'), clip('/b', { tagTouched: true }), clip('/c', { tag: 'ceremony' })];
  film.setState({ files });
  await vi.waitFor(() => expect(film.getState().files[0]?.tag).toBe('party'));
  expect(film.getState().files.map(({ tag }) => tag)).toEqual(['party', undefined, 'ceremony']);
  // The file objects are new, but no clip is undecided any more, so the paths to ask for are the
  // same as before and no second search starts.
  film.setState({ files: film.getState().files.map((file) => ({ ...file, size: 1 })) });
  expect(findFilms).toHaveBeenCalledTimes(1);
  stop();
});

test('tags that were taken off do not come back from the saved copy of the same film', async () => {
  // Shares its `projectId` with the open film, so its "party" must not return to `/a`.
  const saved = { projectId: 'proj_1', files: [clip('/a', { tag: 'party' })] };
  const other = { projectId: 'proj_2', files: [clip('/b', { tag: 'ceremony' })] };
  const film = createStore(
    () => ({ projectId: 'proj_1', files: [clip('/a'), clip('/b')] }) as unknown as FlowState,
  );
  const stop = followRememberedTags(film, async () => [saved, other]);
  // The tag from the other project shows that the answer has been worked in.
  await vi.waitFor(() => expect(film.getState().files[1]?.tag).toBe('ceremony'));
  expect(film.getState().files[0]?.tag).toBeUndefined();
  stop();
});

test('a chapter takes no tags of sections that it does not have', async () => {
  const files = [clip('/a'), clip('/b')];
  // `chapterStorageId` is what limits the tags to the listed sections: "outdoor" is among them,
  // "party" is not.
  const chapter = {
    projectId: 'proj_1',
    chapterStorageId: 'outro_1',
    sections: [{ id: 'outdoor' }],
    files,
  };
  const film = createStore(() => chapter as unknown as FlowState);
  const day = [clip('/a', { tag: 'party' }), clip('/b', { tag: 'outdoor' })];
  const stop = followRememberedTags(film, async () => [{ files: day }]);
  await vi.waitFor(() => expect(film.getState().files[1]?.tag).toBe('outdoor'));
  expect(film.getState().files[0]?.tag).toBeUndefined();
  stop();
});
