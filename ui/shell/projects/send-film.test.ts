/*
 * Checks that three ways of exporting a film hand over the paths of its clips and songs as
 * `sources`. The storage mock lists one film and returns its flow for other requests, and both
 * exporting bridge functions end in the same `ask` spy, so one assertion serves all the rows.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { FilmCopyRequest } from '../../../common/bridge/deliveries.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { createDownloads } from '../../projects/results/downloads.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { useSavedFilms } from './saved-films.ts';
import { sendProjectFilm } from './send-film.ts';

const film = {
  ...{ id: 'lia', projectId: 'lia', cloudJobId: 'job_1', hasBoard: true },
  ...{ firstClip: null, lastMovie: null },
};
const flow = {
  files: [{ path: '/card/C0001.MP4', name: 'C0001.MP4' }],
  songs: [{ path: '/song.mp3', name: 'song' }],
};

vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    available: true,
    // Only `list` gives the index entry; any other operation gets the project with its flow, which
    // holds the paths.
    request: async ({ op }: { op: string }) => (op === 'list' ? [film] : { id: 'lia', flow }),
  },
}));
afterEach(() => vi.unstubAllGlobals());

const job: CloudJob = {
  ...{ jobId: 'job_1', name: 'Lia & Noa', status: 'done', createdAt: 1, settings: {} },
  ...{ uploads: [], uploadsComplete: true, resultUrl: 'film' },
};

test.each<[string, () => Promise<void>]>([
  ['sent', () => sendProjectFilm({ id: 'lia' }, { path: '/round.mp4', madeFor: ['lia'] })],
  ['saved from its list', () => createDownloads().save(job)],
  ['saved in HD', () => createDownloads().save({ ...job, renderSpecUrl: 'plan' })],
])('a film that is %s takes the place of none of its clips and songs', async (_how, save) => {
  // Answers as if the user had cancelled, so nothing is written.
  const ask = vi.fn(async (_film: Pick<FilmCopyRequest, 'sources'>) => ({
    ...{ ok: true as const, canceled: true as const },
  }));
  openMediaPoolPage({
    // With no earlier copy found, `sendProjectFilm` has to export instead of revealing one.
    findFilmCopy: async () => null,
    hdOutputPath: async () => ({ ok: true, outPath: '/hd.mp4', exists: true, wasMade: true }),
    exportDraftMovie: ask,
    downloadUrlToFile: async (film) => ask(film).then(() => ({ ok: false, cancelled: true })),
  });
  // `sendProjectFilm` exports only films listed in this store.
  useSavedFilms.setState({ films: [film] });
  await save();
  expect(ask.mock.calls[0]?.[0].sources).toEqual(['/card/C0001.MP4', '/song.mp3']);
});
