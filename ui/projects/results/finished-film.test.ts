/*
 * Checks what becomes of a finished film when it is opened in Premiere, mailed, played or
 * revealed, mostly by the toasts the user would see. Each test sets up a page through
 * openCloudPage with just the bridge calls it needs, runs the real function and then reads
 * useToastList. Timers are fake, so the life of a toast can be tested without waiting. The toast
 * list is shared by the tests and is emptied after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OpenInEditorRequest } from '../../../common/bridge/timelines.ts';
import type { MadeSong } from '../../../common/films/made-film.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { fileManager } from '../../shared/file-manager.ts';
import { type FinishedFilm, openInPremiere, sendFilm } from './finished-film.ts';
import { playFile, revealInFolder } from './reveal.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // The second argument replaces the state. Merging an empty list into the old one would take
  // nothing away, and toasts would leak into the next test.
  useToastList.setState([], true);
  vi.unstubAllGlobals();
});

/** The second one alone, from its middle. */
const songs: MadeSong[] = [
  {
    ...{ track: 2, path: '/b.mp3', name: 'b.mp3', inSec: 5, outSec: 25, tlStartSec: 0 },
    ...{ fadeInSec: 1, fadeOutSec: 2 },
  },
];

/**
 * A remote film with a clip list, so openInPremiere takes the service's way. The “?” and “&” in
 * its address matter to the mail test.
 */
const film: FinishedFilm = {
  resultPath: 'https://films.example/film.mp4?a=1&b=2',
  cloudJob: { selectedClipsUrl: 'list' } as CloudJob,
  made: { clips: { 'tovix-f0002-C0001.mp4': '/card 2/C0001.mp4' }, songs },
};

test('the editor gets the service’s cuts of the user’s own files, and its songs where they play', async () => {
  const openTimelineInEditor = vi.fn(async (_: OpenInEditorRequest) => {
    return { ok: true as const, opened: true as const, file: '/film.xml' };
  });
  // The first row is found in made.clips by its base name, without “in/”, and becomes “/card
  // 2/C0001.mp4”. The second has no entry there and must keep its own name.
  const data = [{ file: 'in/tovix-f0002-C0001.mp4', duration: 2 }, { file: 'gone.mp4' }];
  openCloudPage({ fetchJson: async () => ({ ok: true, data }), openTimelineInEditor });
  await openInPremiere(film);
  expect(openTimelineInEditor.mock.calls[0]?.[0]).toMatchObject({
    clips: [{ file: '/card 2/C0001.mp4', duration: 2 }, { file: 'gone.mp4' }],
    songs,
  });
  // An editor that did open needs no word: the toast about a saved timeline is for an answer
  // without “opened”.
  expect(useToastList.getState()).toEqual([]);
});

// The last value of each row says whether the toast stays. A failure lasts until it is closed,
// while the hint about the saved timeline goes after 7 seconds, well within the minute that is
// advanced below.
test.each([
  ['Export failed: No room', { ok: false as const, error: 'No room' }, true],
  [
    `Timeline saved: shown in ${fileManager()} — import it via File → Import`,
    { ok: true as const, file: '/film.xml' },
    false,
  ],
])('who waits for the editor is told: %s', async (told, answer, isLasting) => {
  openCloudPage({
    fetchJson: async () => ({ ok: true, data: [] }),
    checkFilesExist: async (paths) => paths.map(() => true),
    openTimelineInEditor: async () => answer,
  });
  await openInPremiere(film);
  expect(useToastList.getState().map(({ message }) => message)).toEqual([told]);
  vi.advanceTimersByTime(60_000);
  expect(useToastList.getState()).toHaveLength(isLasting ? 1 : 0);
});

// The editor's own error must give way to the names of the missing files, which the user can do
// something about.
test('whose files are away is told which, with a way to them', async () => {
  openCloudPage({
    fetchJson: async () => ({ ok: true, data: [] }),
    openTimelineInEditor: async () => ({ ok: false, error: 'Cannot read original media' }),
    checkFilesExist: async (paths) => paths.map((path) => path !== '/b.mp3'),
  });
  await openInPremiere(film);
  expect(useToastList.getState()).toMatchObject([
    { message: expect.stringContaining('b.mp3'), action: { label: 'Relink…' } },
  ]);
});

test('no timeline is made of another card’s clips that lie in the places of a film’s own', async () => {
  const [clip = ''] = Object.values(film.made.clips);
  const openTimelineInEditor = vi.fn(async () => ({ ok: false, error: '' }) as const);
  openCloudPage({
    openTimelineInEditor,
    // Plays a disk where any file asked for with a known size turns out to be a different one.
    // Only the clip gets such a mark below, so the song counts as present.
    resolveMediaPaths: async (paths, marks = []) =>
      paths.map((path, at) =>
        marks[at]?.bytes ? { path, exists: false, isOther: true } : { path, exists: true },
      ),
  });
  await openInPremiere({ ...film, made: { ...film.made, sources: { [clip]: { bytes: 5 } } } });
  // The check has to come before the export: afterwards a timeline with the wrong pictures would
  // already exist.
  expect(openTimelineInEditor).not.toHaveBeenCalled();
  expect(useToastList.getState()).toMatchObject([
    { message: expect.stringContaining('1 clip is offline: C0001.mp4') },
  ]);
});

test('a film’s address survives its way through the mail program', () => {
  const openExternal = vi.fn(async (_: string) => ({ ok: true as const }));
  openCloudPage({ openExternal });
  sendFilm(film.resultPath);
  // Reading the body back through URL decodes it as a mail program would. An unencoded “&b=2”
  // would have ended the body early and failed the check.
  const mail = new URL(openExternal.mock.calls[0]?.[0] ?? '');
  expect(mail.searchParams.get('body')?.endsWith(`Watch it here: ${film.resultPath}`)).toBe(true);
});

test('a film whose drive is away or that no program plays, is told of: the system says nothing', async () => {
  const openFile = vi.fn(async () => {
    throw new Error("Couldn't open this file.");
  });
  // Read anew at every call of checkFilesExist, so switching it between the two plays turns a
  // missing film into one that is there but cannot be opened.
  let isThere = false;
  openCloudPage({ openFile, revealFile: openFile, checkFilesExist: async () => [isThere] });
  playFile('/drive/film.mp4');
  await vi.waitUntil(() => useToastList.getState().length > 0);
  expect(openFile).not.toHaveBeenCalled();
  isThere = true;
  playFile('/drive/film.mp4');
  await vi.waitFor(() =>
    expect(useToastList.getState().at(-1)?.message).toContain('No program on this computer'),
  );
  // The copy under a clear name that is shown of an old ceremony's film may find no room.
  revealInFolder('/drive/zaze_cut.mp4');
  await vi.waitFor(() =>
    expect(useToastList.getState().at(-1)?.message).toContain('could not be shown'),
  );
});
