/*
 * Checks who is told at the start of an unfinished last film, and what takes that notice back. The
 * project storage is mocked, so each test decides which films are listed and which flow is loaded.
 * Opening the film or changing the account goes through the real stores, whose subscribers run at
 * once, so the toast list can be read right after.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { ProjectIndexEntry } from '../../common/projects/highlights-project.ts';
import { testToken } from '../../tests/support/application.ts';
import { smallReview } from '../../tests/support/board.ts';
import { restoreFilm } from '../film/record.ts';
import { useToastList } from '../kit/toasts.tsx';
import { useSession } from '../service/session.ts';
import type { Highlights } from '../veloran/flow/highlights.ts';
import { tellOfUnfinishedFilm, useOpenFilm } from './open-film.ts';

/**
 * Hoisted along with the mock, whose factory could otherwise run before this constant has a value.
 */
const { request } = vi.hoisted(() => ({ request: vi.fn() }));
vi.mock('../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { request },
}));

/**
 * Unfinished unless changed: it has a cloud job and no movie yet.
 */
const film = (changes: Partial<ProjectIndexEntry>): ProjectIndexEntry => ({
  ...{ id: 'proj_1', projectId: 'proj_1', hasBoard: false, firstClip: '/a.mp4' },
  ...{ cloudJobId: 'job_1', lastMovie: null, ...changes },
});

const answer = (films: ProjectIndexEntry[], flow: StoredFlow = { cloudJobId: 'job_1' }) =>
  request.mockImplementation(async ({ op }) => (op === 'list' ? films : { flow }));

beforeEach(() => {
  // Without the true, zustand would merge the empty list into the old one instead of replacing it.
  useToastList.setState([], true);
});

const emptyBoard = { review: smallReview(), initialRoundPreparedJobId: 'job_1' };

// Each row gives the listed films, the stored flow and the number of notices. The first two rows
// hold the same two kinds of film in opposite order: the first in the list decides.
test.each<[string, Parameters<typeof answer>, number]>([
  ['is at the service', [[film({}), film({ lastMovie: '/1.mp4' })]], 1],
  ['has its first round', [[film({ lastMovie: '/1.mp4' }), film({})]], 0],
  ['has a board without rounds', [[film({})], { cloudJobId: 'job_1', ...emptyBoard }], 0],
  ['was never sent', [[film({ cloudJobId: null })]], 0],
  ['does not exist', [[]], 0],
])(
  'who starts while the last film %s hears of it only if it is unfinished',
  async (_how, [films, flow], told) => {
    answer(films, flow);
    await tellOfUnfinishedFilm();
    expect(useToastList.getState()).toHaveLength(told);
  },
);

test('who has opened the film is no longer told of it', async () => {
  answer([film({})]);
  await tellOfUnfinishedFilm();
  const open = createStore(() => restoreFilm({ projectId: 'proj_1' }));
  // The notice asks the open flow for nothing but its film's projectId, so a bare store is enough.
  useOpenFilm.setState({ flow: { film: open } as unknown as Highlights });
  expect(useToastList.getState()).toEqual([]);
  // Left open, proj_1 would keep the next test from raising its notice.
  useOpenFilm.setState({ flow: null });
});

test('the next account hears nothing of the film', async () => {
  const signIn = (owner: string) => {
    const tokens = { access_token: testToken(owner), refresh_token: '', token_type: 'bearer' };
    useSession.setState({ tokens });
  };
  signIn('ana');
  answer([film({})]);
  await tellOfUnfinishedFilm();
  signIn('ben');
  expect(useToastList.getState()).toEqual([]);
});
