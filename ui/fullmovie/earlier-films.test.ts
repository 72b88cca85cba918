/*
 * Checks that a chapter's film, once another one has replaced it, is saved as a project of its own
 * and then let go by the chapter. The helper builds a film store and a storage in memory, starts
 * the keeping and leaves the chapter between two films: the first in lastFilm, the second not made
 * yet. Each test then calls finish(), waits for the pending requests and looks at what was saved
 * and what the store still holds.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { NO_BOARD } from '../../common/films/film-board.ts';
import type { FlowState } from '../../common/films/flow.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { smallReview } from '../../tests/support/board.ts';
import { settle } from '../../tests/support/open-board.ts';
import { lastFilmOf } from '../film/last-film.ts';
import { NEW_SONG } from '../film/model/song-list.ts';
import { restoreFilm } from '../film/record.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import { keepEarlierFilms } from './earlier-films.ts';

const song = (name: string) => [{ ...NEW_SONG, path: `/${name}.mp3`, duration: 9 }];
/**
 * Both films use the same path, so the tag is what tells whose clips were saved.
 */
const clip = (tag: string) => [{ path: '/a.mp4', name: 'a.mp4', tag }];
const made = (jobId: string, name: string, tag: string): Partial<FlowState> => ({
  ...{ cloudJobId: jobId, review: smallReview(), generateState: 'done' },
  made: { songs: song(name), files: clip(tag), sections: [], speech: null },
  drafts: [{ round: 1, moviePath: `/${name}.mp4`, picks: [], total: 4, createdAt: '2026-06-20' }],
});

/** A chapter whose first film is kept once a second one is there. */
const openChapter = () => {
  const first = {
    ...made('job_11111111', 'a', 'outdoor'),
    songs: song('a'),
    files: clip('outdoor'),
  };
  const film = createStore(() => restoreFilm({ ...first, chapterStorageId: 'outro_1' }));
  const saved: ProjectRecord[] = [];
  const disk = { isFull: false };
  const request = async ({ op, project }: { op: string; project: ProjectRecord }) => {
    if (disk.isFull) throw new Error('The disk is full.');
    // The trip through JSON takes a copy as it is at this moment and drops undefined fields, as
    // stored text would.
    if (op === 'save') saved.push(JSON.parse(JSON.stringify(project)));
    const list = saved.map(({ id, flow }) => ({
      id,
      cloudJobId: flow.cloudJobId,
      lastMovie: '/a',
    }));
    return op === 'list' ? list : undefined;
  };
  const storage = { writesOf: () => ({ request }) } as unknown as ProjectStorage;
  const chapter = { movieId: 'movie', name: () => 'Outro', film };
  // This comes before the states below are set: its subscription has to see the second film
  // arrive.
  keepEarlierFilms(chapter, { storage, getUserId: () => 'usr_1' });
  film.setState({ ...NO_BOARD, lastFilm: lastFilmOf(film.getState()) });
  film.setState({ songs: song('b'), files: clip('party'), weddingDate: '2026-06-20' });
  return { film, saved, disk, finish: () => film.setState(made('job_22222222', 'b', 'party')) };
};

test('a chapter’s film that another one replaces is a project with its own music and clips', async () => {
  const { film, saved, finish } = openChapter();
  await settle();
  // A film waiting in lastFilm is not saved yet; the second one has to be made first.
  expect(saved).toEqual([]);
  finish();
  await settle();
  expect(saved).toMatchObject([
    {
      ...{
        id: 'proj_11111111',
        weddingId: 'movie',
        name: '20.06.2026 · Earlier Outro',
        renamed: true,
      },
      flow: {
        ...{ projectId: 'proj_11111111', cloudJobId: 'job_11111111' },
        formerChapter: { name: 'Outro', movieId: 'movie' },
        ...{ songs: song('a'), files: clip('outdoor'), drafts: [{ moviePath: '/a.mp4' }] },
      },
    },
  ]);
  // A film of these is part of a movie.
  expect(saved[0]?.flow).not.toHaveProperty('chapterStorageId');
  expect(film.getState()).toMatchObject({ cloudJobId: 'job_22222222', lastFilm: null });
});

test('a replaced film that finds no room stays with its chapter until there is some', async () => {
  const { film, saved, disk, finish } = openChapter();
  // The storage now refuses the list request already, so the keeping fails before it saves and
  // lastFilm stays.
  disk.isFull = true;
  finish();
  await settle();
  expect(film.getState().lastFilm?.cloudJobId).toBe('job_11111111');
  disk.isFull = false;
  // Room alone starts nothing: the keeping looks again when the store changes, and this change
  // makes it do so.
  film.setState({ isRenewed: true });
  await settle();
  expect([saved.length, film.getState().lastFilm]).toEqual([1, null]);
});
