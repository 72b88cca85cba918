/*
 * Checks what the exports of a round ask of the desktop bridge, and what the user is told of the
 * result. answering installs a bridge that records requests and replies to each in the same way,
 * and open builds a board with one song and one rotation set by hand. Progress and success are
 * read from the board's notice, failures from the toast list. Clock and globals are replaced for
 * each test and restored after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DISK_FULL, WRITE_PROTECTED } from '../../../common/bridge/deliveries.ts';
import type { EditorOpenResult } from '../../../common/bridge/timelines.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { openBoard } from '../../../tests/support/open-board.ts';
import { restoreFilm } from '../../film/record.ts';
import { dismissToast, useToastList } from '../../kit/toasts.tsx';
import {
  exportRoundFilm,
  openRoundInFinalCut,
  openRoundInPremiere,
  openRoundInResolve,
} from './round-exports.ts';

beforeEach(() => {
  // Fake timers let failures() skip an hour without waiting.
  vi.useFakeTimers();
  // The platform decides the wording: the expected texts below speak of Explorer.
  vi.stubGlobal('navigator', { platform: 'Win32' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The toast list is shared by the whole module, so a toast left behind would show up in the next
  // test.
  useToastList.setState([], true);
});

/** What is said of failures an hour later, when whoever was elsewhere comes back. */
const failures = () => {
  // The hour in milliseconds. Toasts that close by themselves are gone by then, and what is left
  // has to be closed by the user.
  vi.advanceTimersByTime(3_600_000);
  return useToastList.getState().map(({ message }) => message);
};

type Asked = Record<string, unknown>;

/** A back-end that answers every export alike. */
const answering = (answer?: () => Promise<EditorOpenResult>) => {
  // The list is returned empty and fills as requests arrive, so a test reads it after its exports.
  const asked: Asked[] = [];
  const take = (request: Asked) => {
    asked.push(request);
    return answer?.();
  };
  const editors = { openTimelineInEditor: take, openTimelineInResolve: take };
  // Every path exists except /gone.mp4, which tests use for a missing file.
  const checkFilesExist = async (paths: string[]) => paths.map((path) => path !== '/gone.mp4');
  const films = { openTimelineInFcp: take, exportDraftMovie: take, checkFilesExist };
  const desktopBridge = { ...editors, ...films, resolveMediaPaths: async () => [] };
  // Without an answer there is no bridge at all, which is a different case from a bridge that
  // fails.
  vi.stubGlobal('window', { desktopBridge: answer && desktopBridge, addEventListener() {} });
  return asked;
};

/**
 * The picks cover the conversions: 450 degrees has to arrive as 90, a missing speed as 1, and flag
 * 1 marks the second pick, as counting starts at 0.
 */
const round: DraftRound = {
  round: 3,
  createdAt: '',
  picks: [
    { file: '/day/A1.mp4', name: 'A1.mp4', start: 12, dur: 1.6, speed: 0.5, rotation: 450 },
    { file: '/day/B1.mp4', name: 'B1.mp4', start: 3, dur: 2, rotation: null },
  ],
  total: 160,
  documentary: { duration: 40 },
  moviePath: '/round-3.mp4',
  songPath: '/kept/bed.wav',
  flags: [1],
};

const open = () => {
  const { songs, files } = restoreFilm({ songs: [{ path: '/song.mp3' }] });
  const board = openBoard(
    { songs, files, weddingDate: '2025-05-03' },
    { title: () => 'First dance' },
  ).board;
  // The second pick has no rotation of its own, so the 180 set here must reach the editors. The
  // key is the JSON text of the file name and 'source'.
  board.edit((edits) => ({
    ...edits,
    shotRotations: { [JSON.stringify(['B1.mp4', 'source'])]: 180 },
  }));
  return board;
};

/**
 * The editor opened the timeline by itself.
 */
const opened = async (): Promise<EditorOpenResult> => ({ ok: true, opened: true, file: '/a.xml' });

test('each editor is asked for the round as it was cut', async () => {
  const asked = answering(opened);
  const board = open();
  await openRoundInPremiere(board, round);
  await openRoundInResolve(board, round);
  // Without a song of its own the round falls back on the song of the project.
  await openRoundInFinalCut(board, { ...round, songPath: undefined });
  await exportRoundFilm(board, round);

  // What the three editors have in common. An end is start plus duration: 12 and 1.6 give 13.6, 3
  // and 2 give 5.
  const film = {
    clips: [
      {
        ...{ file: '/day/A1.mp4', inSec: 12, outSec: 13.6, duration: 1.6, speed: 0.5 },
        ...{ rotation: 90, includeSourceAudio: true, sourceAudioMuted: true },
      },
      {
        ...{ file: '/day/B1.mp4', inSec: 3, outSec: 5, duration: 2, speed: 1, flagged: true },
        ...{ rotation: 180, includeSourceAudio: true, sourceAudioMuted: true },
      },
    ],
    songs: [{ path: '/kept/bed.wav', name: 'bed.wav', inSec: 0, outSec: 120, tlStartSec: 0 }],
    songEnding: undefined,
    editableFilm: true,
    label: 'First dance',
    documentary: { duration: 40 },
  };
  // The wedding date 2025-05-03 is turned round to day, month, year.
  const name = '03.05.2025 - First dance - Round 3';
  // In the order of the calls above. Premiere gets the bare date as name and the round as a
  // number, and only Resolve gets the list of flags. The film export names each source file once.
  expect(asked).toEqual([
    { ...film, name: '03.05.2025', round: 3, format: 'xmeml', editor: 'premiere' },
    { ...film, name, flagged: [1] },
    { ...film, name, songs: [{ ...film.songs[0], path: '/song.mp3', name: 'song.mp3' }] },
    {
      moviePath: '/round-3.mp4',
      sources: ['/song.mp3', '/day/A1.mp4', '/day/B1.mp4', '/kept/bed.wav'],
      suggestedName: name,
    },
  ]);
});

test('no timeline shows another wedding’s clips that lie in the places of a film’s own', async () => {
  const asked = answering(opened);
  const board = open();
  // Both paths are reported as not existing, but only A1 also fails the file check and belongs
  // elsewhere. So one file counts as offline, and no request may go out.
  Object.assign(window.desktopBridge ?? {}, {
    resolveMediaPaths: async (paths: string[]) =>
      paths.map((path) => ({
        path,
        exists: false,
        ...(path === '/day/A1.mp4' && { isOther: true }),
      })),
    checkFilesExist: async (paths: string[]) => paths.map((path) => path !== '/day/A1.mp4'),
  });
  await openRoundInResolve(board, round);
  expect([asked, failures()]).toEqual([
    [],
    [expect.stringContaining('Resolve open failed. 1 file is offline: A1.mp4')],
  ]);
});

/**
 * The timeline file was written, but the user has to import it by hand.
 */
const waiting = async (): Promise<EditorOpenResult> => ({ ok: true, manual: true, file: '/a.xml' });
const failing = async (): Promise<EditorOpenResult> => ({ ok: false, error: 'The disk is full' });
/**
 * The call itself is rejected, so there is no result with an error text to show.
 */
const broken = () => Promise.reject(new Error('Not offered'));
const BY_HAND =
  'Resolve: file ready in Explorer — File → Import Timeline · Studio? Enable external scripting (local) for one-click';

test.each([
  [openRoundInPremiere, opened, 'Sent to Premiere'],
  [openRoundInPremiere, waiting, 'File ready in Explorer'],
  [openRoundInResolve, opened, 'Sent to Resolve · timeline ready'],
  [openRoundInResolve, waiting, BY_HAND],
  [openRoundInFinalCut, opened, 'Sent to Final Cut'],
  [openRoundInFinalCut, waiting, 'Final Cut not found — file ready in Explorer'],
])('%o is answered by %o: %s', async (openRound, answer, text) => {
  answering(answer);
  const board = open();
  const said: string[] = [];
  // Subscribed before the call, or the line about opening would be missed.
  board.notice.text.subscribe((line) => said.push(line));
  await openRound(board, round);
  // Exactly two lines are expected, first the progress and then the result.
  expect(said).toEqual([expect.stringMatching(/^Opening in .+…$/), text]);
  expect(failures()).toEqual([]);
});

const NAME = '03.05.2025 - First dance - Round 3';

// An error given in the answer is repeated to the user; a rejected call or a missing bridge gets
// the general request to try again.
test.each([
  [openRoundInPremiere, failing, 'Premiere export failed. The disk is full'],
  [openRoundInPremiere, broken, 'Premiere export failed. Please try again.'],
  [openRoundInResolve, failing, 'Resolve open failed. The disk is full'],
  [openRoundInFinalCut, undefined, 'Final Cut open failed. Please try again.'],
  [exportRoundFilm, broken, 'Film export failed. Please try again.'],
  [
    exportRoundFilm,
    async () => ({ ok: false as const, error: WRITE_PROTECTED }),
    `Film export failed. ${WRITE_PROTECTED}`,
  ],
  [
    exportRoundFilm,
    async () => ({ ok: false as const, error: DISK_FULL }),
    `Film export failed. ${DISK_FULL}`,
  ],
])(
  '%o that ends as %o says why until that is closed, or it is tried again',
  async (leave, answer, text) => {
    answering(answer);
    const board = open();
    await leave(board, round);
    // The progress line must be gone, or the board would still seem to be opening the editor.
    expect(board.notice.text.getState()).toBe('');
    expect(failures()).toEqual([`${NAME}: ${text}`]);
    // The same export now succeeds, and that has to take away the toast of the earlier failure.
    answering(opened);
    await leave(board, round);
    expect(failures()).toEqual([]);
  },
);

test('a timeline that lacks a recorder says which drive it needs', async () => {
  answering(failing);
  const board = open();
  // The missing file is named only in the recorder match of the documentary's plan, not among the
  // picks, so the plan has to be searched as well.
  const match = { start: 0, end: 9, offset: 0, recorder: '/gone.mp4' };
  const recorderSync = { originalPath: '/day/A1.mp4', matches: [match] };
  const clips = [{ path: '/day/A1.mp4', text: '', ranges: [], recorderSync }];
  await openRoundInPremiere(board, { ...round, documentary: { duration: 9, plan: { clips } } });
  // Read directly instead of through failures(), because the action on the toast is checked too.
  const [notice] = useToastList.getState();
  expect(notice?.message).toContain('1 file is offline: gone.mp4');
  expect(notice?.action?.label).toBe('Relink…');
  if (notice) dismissToast(notice.id);
});

test('a film that is gone is made again for its export, which a second click does not repeat', async () => {
  const asked = answering(opened);
  const board = open();
  const prepareMovie = async () => ({ ok: true, path: '/found.mp4' }) as const;
  const lost = { ...round, moviePath: '/gone.mp4' };
  // Both exports start before either has finished, and the expected list has a single entry, so
  // the second must not send a request of its own.
  await Promise.all([1, 2].map(() => exportRoundFilm({ ...board, prepareMovie }, lost)));
  expect(asked).toMatchObject([{ moviePath: '/found.mp4' }]);
  const error = 'Connect the source drive.';
  // The film cannot be made this time, so the reason given by prepareMovie is shown and the bridge
  // is not asked again.
  await exportRoundFilm({ ...board, prepareMovie: async () => ({ ok: false, error }) }, lost);
  expect(failures()).toEqual([`${NAME}: Film export failed. ${error}`]);
  expect(asked).toHaveLength(1);
});
