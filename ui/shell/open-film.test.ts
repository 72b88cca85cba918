import { expect, test, vi } from 'vitest';
import type { ProjectIndexEntry } from '../../common/projects/highlights-project.ts';
import { testToken } from '../../tests/support/application.ts';
import { useToastList } from '../kit/toasts.tsx';
import { useSession } from '../service/session.ts';
import { tellOfUnfinishedFilm } from './open-film.ts';

const { request } = vi.hoisted(() => ({ request: vi.fn() }));
vi.mock('../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { request },
}));

const film = (changes: Partial<ProjectIndexEntry>): ProjectIndexEntry => ({
  ...{ id: 'proj_1', projectId: 'proj_1', hasBoard: false, firstClip: '/a.mp4' },
  ...{ cloudJobId: 'job_1', lastMovie: null, ...changes },
});

test.each<[string, ProjectIndexEntry[], number]>([
  ['is at the service', [film({}), film({ lastMovie: '/1.mp4' })], 1],
  ['has its first round', [film({ lastMovie: '/1.mp4' }), film({})], 0],
  ['was never sent', [film({ cloudJobId: null })], 0],
  ['does not exist', [], 0],
])(
  'who starts while the last film %s hears of it only if it is unfinished',
  async (_how, films, told) => {
    useToastList.setState([], true);
    request.mockImplementation(async ({ op }) => (op === 'list' ? films : null));
    await tellOfUnfinishedFilm();
    expect(useToastList.getState()).toHaveLength(told);
  },
);

test('the next account hears nothing of the film', async () => {
  const signIn = (owner: string) => {
    const tokens = { access_token: testToken(owner), refresh_token: '', token_type: 'bearer' };
    useSession.setState({ tokens });
  };
  signIn('ana');
  useToastList.setState([], true);
  request.mockResolvedValue([film({})]);
  await tellOfUnfinishedFilm();
  signIn('ben');
  expect(useToastList.getState()).toEqual([]);
});
