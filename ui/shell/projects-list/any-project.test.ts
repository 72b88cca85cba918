/*
 * Guards the project list against damaged records. Sample projects of the different kinds are
 * copied once for each member at any depth, with that member null. The copies that count as sound,
 * and so would open, go through the functions that the list and its dialogs use. The test fails if
 * one of these throws; what they return is not looked at.
 */
import { expect, test } from 'vitest';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { isSoundProject } from '../../../common/projects/project-shapes.ts';
import { chapterDateRecords, shownMovieName, undatedPaths } from '../projects/movie-dates.ts';
import { contentsOf } from './contents.ts';
import { filmsWithoutJob } from './films-without-job.ts';
import { firstSourceOf } from './first-clip.ts';
import { fullMovieStatusSummary } from './movie-status.ts';
import { buildProjectRows } from './rows.ts';
import { goodsOfProject } from './what-goes.ts';

const files = [{ path: '/a.mp4', name: 'a.mp4' }];
const cameras = [{ id: 'a', name: 'A', files: ['/a.mp4'] }];
const flow = { files, songs: [{ path: '/a.mp3' }], drafts: [], cloudJobId: 'job_1' };
const live = { cameras, result: { jobId: 'job_1' }, runState: { status: 'done' } };
const uncut = { files: ['/a.mp4'], result: {} };

/**
 * A movie whose film is its own, with no chapters.
 */
const own = { cameras, songs: flow.songs, runState: live.runState, result: live.result };
/**
 * Each of these becomes a movie with that chapter alone, so a failure in one kind cannot hide
 * behind another.
 */
const chapters = [
  { id: 'opening', flow },
  { id: 'old', intro: flow },
  { id: 'party', engine: 'party', live },
  { id: 'speeches', engine: 'uncut', uncut },
];

/**
 * Eight projects in all: six movies (one with files only, one with its own film, four with a
 * chapter), a reel and a media pool.
 */
const projects = [
  ...[{ files }, own, ...chapters.map((chapter) => ({ chapters: [chapter] }))].map((zaze) => ({
    ...{ type: 'zaze', id: 'movie', name: 'The day', weddingDate: '2026-06-20', zaze },
  })),
  {
    ...{ type: 'reel', id: 'reel', name: 'Reel' },
    reel: { clips: [{ id: 'a', ...files[0] }], picked: ['a'], length: 30, songPath: '/a.mp3' },
  },
  {
    ...{ id: 'pool', name: 'The day', mpClips: files, cloudJobId: 'job_2', songPath: '/a.mp3' },
    madeFilms: { job_2: { clips: { 'a.mp4': '/a.mp4' }, songs: [{ path: '/a.mp3' }] } },
  },
] as unknown as LegacyProject[];

/** The project once for each of its members, which is null there. */
const withNulls = (value: unknown): unknown[] => {
  if (typeof value !== 'object' || value === null) return [];
  // For { a: { b: 1 } } this gives { a: null } and { a: { b: null } }. Each change is made in a
  // copy, since the samples share objects such as the flow.
  return Object.entries(value).flatMap(([name, member]) =>
    [null, ...withNulls(member)].map((changed) =>
      Array.isArray(value) ? value.with(Number(name), changed) : { ...value, [name]: changed },
    ),
  );
};

const listAll = (project: LegacyProject) => {
  const all = [project];
  const lists = { films: [], projects: all, jobs: [] };
  const records = chapterDateRecords(all);
  undatedPaths(records);
  buildProjectRows(all, []);
  filmsWithoutJob([], all, []);
  // The id is fixed, so for the reel and the pool this asks about a project that is not in the
  // list.
  goodsOfProject('movie', lists);
  firstSourceOf(project);
  contentsOf(project);
  if (project.type !== 'zaze') return;
  fullMovieStatusSummary(project);
  shownMovieName(project, records);
};

test('a project that opens is listed, whatever of it is null', () => {
  const failed = projects.flatMap(withNulls).flatMap((project) => {
    // Such a project would not open, so the list owes it nothing.
    if (!isSoundProject(project)) return [];
    try {
      listAll(project as LegacyProject);
      return [];
    } catch (error) {
      // The head of the stack tells where it failed, yet is short enough to compare.
      return [`${error instanceof Error ? error.stack?.split('\n').slice(0, 3).join(' ') : error}`];
    }
  });
  // Many copies fail at the same place; the set shows each place once.
  expect([...new Set(failed)]).toEqual([]);
});
