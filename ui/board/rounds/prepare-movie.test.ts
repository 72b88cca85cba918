import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { Song } from '../../../common/films/songs.ts';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { NEW_SONG } from '../../film/model/song-list.ts';
import { exportRoundFilm } from '../exports/round-exports.ts';
import { followTimeline } from './timeline.ts';

let renders: ReturnType<typeof openRenders>;

// New for each test, so that the indices into `asked` start at 0 again.
beforeEach(() => {
  renders = openRenders();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

test('a lost film is made again as it was, with the song it had, for all who ask', async () => {
  const { board, film, paths } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/lost.mp4');
  film.setState({
    drafts: film.getState().drafts.map((round) => ({
      ...round,
      songPath: '/old-song.wav',
      movieAvailable: false,
    })),
  });
  // Changes the order on the board after the round was saved; the cuts asked for below must still
  // be those of the first request.
  board.edit((edits) => ({ ...edits, order: ['A2@1', 'A1@2', 'B1@3'] }));
  await settle();

  const stages: string[] = [];
  // Both calls come before the film is done and hold the same saved path, so they share one
  // flight: two requests in all, the first round's and this one.
  const [first, second] = [
    board.prepareMovie(({ stage }) => stages.push(stage)),
    board.prepareMovie(),
  ];
  await settle();
  expect(renders.asked).toHaveLength(2);
  expect(renders.asked[1]).toMatchObject({
    songPath: '/old-song.wav',
    requestKey: 'saved:job_1:1',
    cuts: renders.asked[0]?.cuts,
  });
  renders.tell({ scope: 'highlights', fraction: 0.4, stage: 'Rendering shots' });
  expect(stages).toEqual(['Rendering shots']);
  // Flags set during the render must survive it: `replaceFilm` lays just the path, availability,
  // song and picks over the round as it is by then.
  film.setState(({ drafts }) => ({ drafts: drafts.map((round) => ({ ...round, flags: [1] })) }));
  await renders.asked[1]?.finish('/found.mp4');
  expect(await first).toEqual({ ok: true, path: '/found.mp4' });
  expect(await second).toEqual({ ok: true, path: '/found.mp4' });

  // The edits still belong to the round, also in the steps that can be taken back.
  expect(film.getState().drafts[0]).toMatchObject({ movieAvailable: true, round: 1, flags: [1] });
  expect(film.getState().boardEdits.activeRoundPath).toBe('/found.mp4');
  // Undo brings back the order from before the edit, but not the old path, because the renaming
  // also reached the steps that can be taken back.
  board.undo();
  expect(paths()).toEqual(['/found.mp4']);
  expect(film.getState().boardEdits).toMatchObject({
    activeRoundPath: '/found.mp4',
    order: ['A1@2', 'A2@1', 'B1@3'],
  });
});

// The first two columns only fill the title. `song` is what `made` remembers, `songPath` the mix
// the round itself notes.
test.each([
  ['does not tell its music', 'the song that it was made with', '/then.mp3', undefined],
  ['does not tell its music', 'none where nobody knows that any more', null, undefined],
  ['has lost its music', 'the song that it was made with', '/then.mp3', '/lost.wav'],
])('a round that %s has %s, not the next film’s', async (_why, _what, song, songPath) => {
  const { board, film } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/lost.mp4');
  // Added to the bridge that is already there, so its other methods stay. The mixed path carries
  // the song's name, which shows below what was mixed.
  window.desktopBridge = Object.assign(window.desktopBridge ?? {}, {
    buildVeloranMusicBed: async ([mixed]: Song[]) => ({ ok: true, path: `${mixed?.path} mixed` }),
  }) as DesktopBridge;
  const songs = song ? [{ ...NEW_SONG, path: song }] : [];
  const told: (string | undefined)[] = [];
  followTimeline(board, (timeline) => told.push(timeline?.songs[0]?.path));
  film.setState(({ drafts, files, sections }) => ({
    drafts: drafts.map((round) => ({ ...round, songPath, boardWorkspace: undefined })),
    made: { songs, files, sections, speech: null },
  }));
  // Matters to the third case alone: its noted mix fails the check for presence, and the
  // remembered song is mixed anew.
  renders.gone.add('/lost.wav');
  const made = board.prepareMovie();
  await settle();
  expect(renders.asked[1]?.songPath).toBe(song ? `${song} mixed` : undefined);
  if (!songPath) expect(told.at(-1)).toBe(song ?? undefined);
  // Without a known song nothing was asked for, so there is nothing to finish here and the outcome
  // is already a refusal.
  await renders.asked[1]?.finish('/found.mp4');
  expect((await made).ok).toBe(song !== null);
});

test('a round that is chosen while a lost one is made stays in the monitor, and is made too', async () => {
  const { board, paths } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/one.mp4');
  const built = board.build.generate();
  await settle();
  await renders.asked[1]?.finish('/two.mp4');
  await built;

  const show = (dockRound: string) => board.arrange((view) => ({ ...view, dockRound }));
  show('/one.mp4');
  const first = board.prepareMovie();
  // The first call has already fixed its round, so docking another one now changes only what the
  // second call makes.
  show('/two.mp4');
  const second = board.prepareMovie();
  await settle();
  await renders.asked[2]?.finish('/one-again.mp4');
  await first;
  // The view moves to a remade film only if the dock still holds what it held at the call: here
  // '/two.mp4' has replaced '/one.mp4', so it stays.
  expect(board.view.getState().dockRound).toBe('/two.mp4');
  await renders.asked[3]?.finish('/two-again.mp4');
  expect(await second).toEqual({ ok: true, path: '/two-again.mp4' });
  expect(board.view.getState().dockRound).toBe('/two-again.mp4');
  expect(paths()).toEqual(['/one-again.mp4', '/two-again.mp4']);
});

test('a film that is made later is the one of before, and one that is generated anew meanwhile gets no round of it', async () => {
  // With this id the board asks for no first round by itself, so `asked[0]` is the preparation.
  const { board, film, paths } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  // Takes the film as it stands now; `make` renders that one even though the order is edited
  // before it is called.
  const make = board.holdMovie();
  board.edit((edits) => ({ ...edits, order: ['A2@1', 'A1@2', 'B1@3'] }));
  await settle();
  const preparing = make();
  await settle();
  expect(renders.asked[0]?.cuts.map(({ file }) => file)).toEqual([
    ...['/day/A1.mp4', '/day/A2.mp4', '/day/B1.mp4'],
  ]);
  // `prepare` compares the job id it held, job_1, with the film's after the render. They differ,
  // so the path is returned but no round is added.
  film.setState({ cloudJobId: 'job_2', initialRoundPreparedJobId: 'job_2' });
  await renders.asked[0]?.finish('/old.mp4');
  await preparing;
  expect(paths()).toEqual([]);
});

test('a film that got its first round meanwhile keeps it', async () => {
  const { board, paths } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const preparing = board.prepareMovie();
  await settle();
  const building = board.build.generate();
  await settle();
  // The later request finishes first and puts its round in the drafts. `keepFirstRound` then finds
  // the list filled and leaves it, while the caller still gets '/proposal.mp4'.
  await renders.asked[1]?.finish('/round1.mp4');
  await building;
  await renders.asked[0]?.finish('/proposal.mp4');
  expect(await preparing).toEqual({ ok: true, path: '/proposal.mp4' });
  expect(paths()).toEqual(['/round1.mp4']);
  expect(board.view.getState().dockRound).toBe('/round1.mp4');
});

test('what is missing for it is told', async () => {
  const { board } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  renders.gone.add('/day/B1.mp4');
  expect(await board.prepareMovie()).toEqual({
    ok: false,
    error: 'Connect the source drive to play or export this film.',
  });
  // B1 is still gone, yet the answer changes: with a shot removed there is no round to make, and
  // that is checked before the files are.
  board.edit((edits) => ({ ...edits, removed: ['A1@2'] }));
  expect(await board.prepareMovie()).toEqual({ ok: false, error: 'No saved edit is available.' });
  expect(renders.asked).toEqual([]);
});

test('a film that opens with speech is not made again without the music under that', async () => {
  const { board, film } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/lost.mp4');
  const clips = [{ path: '/day/A1.mp4', text: 'We do.', ranges: [{ start: 1, end: 3 }] }];
  const documentary = { duration: 2, plan: { clips, music: '/calm.mp3' } };
  film.setState(({ drafts }) => ({ drafts: drafts.map((round) => ({ ...round, documentary })) }));
  // The music under the speech counts among the round's files just as its clips do, so its loss
  // must stop the render; the one request left is the first round's.
  renders.gone.add('/calm.mp3');
  void board.prepareMovie();
  await settle();
  expect(renders.asked).toHaveLength(1);
});

test('no round is made of another wedding’s clips; one that was is not the film that is exported', async () => {
  const { board, film } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  film.setState(({ files }) => ({ files: files.map((file) => ({ ...file, bytes: 7 })) }));
  const exported: string[] = [];
  /** How large the clips are that lie in the places of the film's own. */
  let size = 9;
  // A path asked for without a size counts as there; one with a size must match what lies on the
  // disk.
  const isThere = (mark?: { bytes?: number } | null) => !mark?.bytes || mark.bytes === size;
  window.desktopBridge = Object.assign(window.desktopBridge ?? {}, {
    checkFilesExist: async (paths, marks) => paths.map((_path, at) => isThere(marks?.[at])),
    resolveMediaPaths: async (paths, marks) =>
      paths.map((path, at) =>
        isThere(marks?.[at]) ? { path, exists: true } : { path, exists: false, isOther: true },
      ),
    exportDraftMovie: async ({ moviePath }) => {
      exported.push(moviePath);
      return { ok: true, file: moviePath };
    },
  } satisfies Partial<DesktopBridge>) as DesktopBridge;
  // The film expects 7 bytes and 9 lie there, so the build is refused before any render is asked
  // for.
  expect(await board.build.generate()).toEqual({ ok: false, error: SOURCES_AWAY });
  expect(renders.asked).toEqual([]);

  // Nobody noticed then.
  film.setState(({ files }) => ({ files: files.map((file) => ({ ...file, bytes: 9 })) }));
  const built = board.build.generate();
  await settle();
  await renders.asked[0]?.finish('/theirs.mp4', { sourceBytes: [9, 9, 9] });
  await built;
  // Reads the round afresh each time, since remaking it changes its path.
  const exportFilm = () => {
    const [round] = film.getState().drafts;
    return round && exportRoundFilm(board, round);
  };
  await exportFilm();
  film.setState(({ files }) => ({ files: files.map((file) => ({ ...file, bytes: 7 })) }));
  // Now the film's own clips are back. The round notes 9 where the film has 7, and nothing of size
  // 9 is there any more, so this export renders anew first.
  size = 7;
  const exporting = exportFilm();
  await settle();
  await renders.asked[1]?.finish('/own.mp4', { sourceBytes: [7, 7, 7] });
  await exporting;
  // The remade round notes 7, the same as the film, so '/own.mp4' is exported again as it is.
  await exportFilm();
  expect(exported).toEqual(['/theirs.mp4', '/own.mp4', '/own.mp4']);
});
