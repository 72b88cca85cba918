import { expect, test, vi } from 'vitest';
import type { ProjectIndexEntry } from '../../common/projects/records.ts';
import { useToastList } from '../kit/toasts.tsx';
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
