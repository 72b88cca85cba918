/*
 * Follows a finished film from the click on save to the file on disk, and checks what the list and
 * the toasts tell meanwhile. A ceremony is rendered here from its original recordings where
 * possible, with the service's film as the fallback. The desktop bridge is a fake whose answers
 * the tests change through shared variables, and news of a render is sent by hand through `tell`.
 * Timers are fake, since how long a message stays is part of the behaviour.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DISK_FULL, type FilmCopyRequest } from '../../../common/bridge/deliveries.ts';
import type { ZazeHdProgress } from '../../../common/bridge/full-movie.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';
import { createDownloads } from './downloads.ts';

// Vitest lifts this above the imports, so the storage is already replaced when the modules that
// use it load.
vi.mock('../storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { available: false },
}));

const job: CloudJob = {
  jobId: 'j1',
  name: '12.06.2026 — Ceremony',
  status: 'done',
  createdAt: 1,
  settings: { mode: 'zaze' },
  uploads: [],
  uploadsComplete: true,
  resultUrl: 'film',
  edlUrl: 'edl',
  syncUrl: 'sync',
};

/**
 * The answer for a path where a different file lies than the one that was noted.
 */
const OTHER = { exists: false, isOther: true as const };
const saved = { ok: true as const, path: '/film.mp4' };
/**
 * Set when the code under test subscribes; a test has to call follow, or begin a save that
 * listens, before it can send news.
 */
let tell: (news: ZazeHdProgress) => void;
let running: { active: boolean; jobId: string | null; pct: number };
const downloadUrlToFile = vi.fn(async () => saved);
const zazeRenderHd = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  // Forgets the calls of the test before, which the call counts below depend on.
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  running = { active: false, jobId: null, pct: 0 };
  openCloudPage({
    // Reads `running` when it is asked, so a test may change it after the page is open.
    zazeHdStatus: async () => ({ ...running, outPath: null }),
    onZazeHdProgress: (listen) => {
      tell = listen;
      return () => {};
    },
    fetchJson: async (url) => ({ ok: true, data: url }),
    checkFilesExist: async (paths) => paths.map(() => true),
    // Of 2 bytes.
    resolveMediaPaths: async (paths, marks) =>
      paths.map((path, at) =>
        marks?.[at]?.bytes === 1 ? { path, ...OTHER } : { path, exists: true },
      ),
    revealFile: async () => {},
    downloadUrlToFile,
    zazeRenderHd,
  });
  const cameras = [{ id: 'a', name: 'A', role: 'primary' as const, files: ['/a.mp4'] }];
  // The project is tied to the job by its id j1; its camera file is what the render gets as
  // localFiles.
  useProjectsAndJobs.setState({
    projects: [{ cloudJobId: 'j1', type: 'zaze', zaze: { cameras } }],
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a ceremony is rendered from its originals; if that fails, the service’s film is saved', async () => {
  const { save, follow, state } = createDownloads();
  zazeRenderHd.mockResolvedValueOnce({ ok: true, outPath: '/hd.mp4' });
  await save(job);
  expect(state.getState().j1).toEqual({ phase: 'saved', film: '/hd.mp4' });
  expect(zazeRenderHd.mock.calls[0]?.[0]).toMatchObject({ title: '', localFiles: ['/a.mp4'] });
  expect(downloadUrlToFile).not.toHaveBeenCalled();

  const stopFollowing = follow();
  // News of a cancelled render arrives, but the answer itself is a plain failure without the code
  // 'cancelled'. The answer decides, so the service's film is fetched.
  zazeRenderHd.mockImplementationOnce(async () => {
    tell({ jobId: 'j1', phase: 'video', pct: 40 });
    tell({ jobId: 'j1', phase: 'cancelled' });
    return { ok: false, error: 'No file' };
  });
  downloadUrlToFile.mockImplementationOnce(async () => {
    // Checked at the moment the download begins: the 40 percent of the failed render must be gone
    // by then.
    expect(state.getState().j1).toEqual({ phase: 'saving' });
    return saved;
  });
  await save(job);
  expect(state.getState().j1).toEqual({ phase: 'saved', film: '/film.mp4' });
  stopFollowing();

  // Here the answer says 'cancelled', so nothing is fetched in its place and the film goes back to
  // idle.
  zazeRenderHd.mockResolvedValueOnce({ ok: false, code: 'cancelled' });
  await save(job);
  expect(state.getState().j1).toEqual({ phase: 'idle' });
  // The one call is that of the fallback above.
  expect(downloadUrlToFile).toHaveBeenCalledOnce();
});

test('no ceremony is rendered from another wedding’s recordings in the places of its own', async () => {
  const cameras = [{ id: 'a', name: 'A', role: 'primary' as const, files: ['/a.mp4'] }];
  // The project noted 1 byte for this file, while the fake disk holds one of 2 bytes. The path
  // exists but the recording is another, so the service's film is saved.
  const zaze = { cameras, sources: { '/a.mp4': { bytes: 1 } } };
  useProjectsAndJobs.setState({ projects: [{ cloudJobId: 'j1', type: 'zaze', zaze }] });
  const { save, state } = createDownloads();
  await save(job);
  expect(state.getState().j1).toEqual({ phase: 'saved', film: '/film.mp4' });
  expect(zazeRenderHd).not.toHaveBeenCalled();
});

test('a film that renders already is followed, not begun again', async () => {
  const { save, follow, state } = createDownloads();
  running = { active: true, jobId: 'j1', pct: 40 };
  follow();
  // Lets the answer about the running render arrive without moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  expect(state.getState().j1).toEqual({ phase: 'saving', pct: 40 });
  // The render under way belongs to this job, so saving again joins it; the news that follows
  // still moves the percentage.
  await save(job);
  tell({ jobId: 'j1', phase: 'audio', pct: 88 });
  expect(state.getState().j1).toEqual({ phase: 'saving', pct: 88 });
  tell({ jobId: 'j1', phase: 'cancelled' });
  // News that comes in late, after the cancelling, must not bring the film back to 'saving'.
  tell({ jobId: 'j1', phase: 'video', pct: 50 });
  expect(state.getState().j1).toEqual({ phase: 'idle' });
  expect(zazeRenderHd).not.toHaveBeenCalled();
});

test('a saved film is told for a moment, one that was broken off until it is tried again', async () => {
  const { save, state } = createDownloads();
  // Without the ceremony's mode and its two extra addresses, this film is downloaded as it is.
  const plain = { ...job, settings: {}, edlUrl: undefined, syncUrl: undefined };
  await save(plain);
  vi.advanceTimersByTime(2000);
  // Saving again after 2 seconds starts the time anew. At 3 seconds the message is still there,
  // and 3 seconds after the second save it is gone.
  await save(plain);
  vi.advanceTimersByTime(1000);
  expect(state.getState().j1?.phase).toBe('saved');
  vi.advanceTimersByTime(2000);
  expect(state.getState().j1?.phase).toBe('idle');

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The cast is needed because the mock's type is drawn from its default answer, which knows
  // success alone.
  downloadUrlToFile.mockResolvedValueOnce({ ok: false, error: 'aborted' } as never);
  await save(plain);
  vi.advanceTimersByTime(60_000);
  expect(state.getState().j1?.phase).toBe('error');
});

test('whoever has left the list hears how a download ended, for as long as it takes', async () => {
  const plain = { ...job, name: 'Maya & Tom', settings: {}, edlUrl: undefined, syncUrl: undefined };
  const { save, show } = createDownloads();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const saveTwice = async () => {
    // The second argument replaces the list outright, so each pair of saves starts without toasts.
    useToastList.setState([], true);
    await save(plain);
    downloadUrlToFile.mockResolvedValueOnce({ ok: false, error: 'ENOSPC: no space' } as never);
    await save(plain);
    return useToastList.getState().map(({ message }) => message);
  };
  // While the list is shown it tells the outcome itself, so there are no toasts; after `leave` the
  // same two saves give one each.
  const leave = show();
  expect(await saveTwice()).toEqual([]);
  leave();
  const failure = `“Maya & Tom” could not be saved. ${DISK_FULL}`;
  expect(await saveTwice()).toEqual(['“Maya & Tom” is saved.', failure]);
  // After an hour the success has gone, but the failure still stands.
  vi.advanceTimersByTime(3_600_000);
  expect(useToastList.getState()).toMatchObject([{ message: failure }]);
});

test('a film that is on this computer in HD is saved from there, not as the service’s draft', async () => {
  const { save, state } = createDownloads();
  const exportDraftMovie = vi.fn(async (_: FilmCopyRequest) => {
    return { ok: true as const, file: '/desk/film.mp4' };
  });
  // Read at each call, so the second save below finds the HD film gone.
  let exists = true;
  Object.assign(window.desktopBridge ?? {}, {
    hdOutputPath: async () => ({ ok: true, outPath: '/hd.mp4', exists, wasMade: true }),
    exportDraftMovie,
  });
  const film = {
    ...job,
    settings: {},
    edlUrl: undefined,
    syncUrl: undefined,
    renderSpecUrl: 'plan',
  };
  // The HD film is copied from /hd.mp4 to the place that the copy reports, and that place is what
  // the state names.
  await save(film);
  expect(state.getState().j1).toEqual({ phase: 'saved', film: '/desk/film.mp4' });
  expect(exportDraftMovie.mock.calls[0]?.[0].moviePath).toBe('/hd.mp4');
  expect(downloadUrlToFile).not.toHaveBeenCalled();
  // That the film was once made is not enough: with its file gone, the service's film is
  // downloaded.
  exists = false;
  await save(film);
  expect(downloadUrlToFile).toHaveBeenCalledOnce();
});
