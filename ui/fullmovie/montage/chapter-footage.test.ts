/*
 * Checks how two chapters of one movie share clips through the wedding's footage. Each chapter is
 * a handful of plain stores in place of a whole flow; clips put into one are reported to the
 * movie, which the other follows.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import type { Flow } from '../../veloran/flow/flow.ts';
import { createMovie } from '../movie.ts';
import { createChapterFootage } from './chapter-footage.ts';

const storage = { writesOf: () => ({}) } as unknown as ProjectStorage;

test('clips tagged in one chapter are offered in the others of their section, once', async () => {
  const movie = createMovie({ projectId: null, initial: null, storage, getUserId: () => 'usr_1' });
  const openChapter = (id: string, ...sections: string[]) => {
    const record = {
      files: [],
      sharedOfferedPaths: [],
      sections: sections.map((section) => ({ id: section })),
    };
    const film = createStore(() => record as unknown as FlowState);
    // With what at null no film is being made, so shared clips may come in.
    const making = createStore(() => ({ what: null }));
    const footage = { state: createStore(() => ({ confirmed: false })) };
    createChapterFootage(movie, { film, making, footage } as unknown as Flow).follow();
    return {
      isLookedAt: () => footage.state.getState().confirmed,
      paths: () => film.getState().files.map(({ path }) => path),
      put: (tags: Record<string, string | null>) => {
        const files = Object.entries(tags).map(([path, tag]) => ({ path, name: path, tag }));
        film.setState({ files });
        movie.reportsOf(id).onChange({ flow: film.getState() });
      },
    };
  };
  const intro = openChapter('opening', 'preparation', 'outdoor');
  const outro = openChapter('closing', 'outdoor');
  // Only the walk may go over: the closing has no "preparation" section, and the cake has no tag.
  intro.put({ '/dress.mp4': 'preparation', '/walk.mp4': 'outdoor', '/cake.mp4': null });
  // Straight after the report nothing has come over yet, hence the waiting on the next line.
  expect(outro.isLookedAt()).toBe(false);
  await vi.waitFor(() => expect(outro.paths()).toEqual(['/walk.mp4']));
  expect(outro.isLookedAt()).toBe(true);
  // The closing drops the walk. It was offered once, so when the opening reports it again, only
  // the kiss may arrive.
  outro.put({});
  intro.put({ '/walk.mp4': 'outdoor', '/kiss.mp4': 'outdoor' });
  await vi.waitFor(() => expect(outro.paths()).toEqual(['/kiss.mp4']));
});
