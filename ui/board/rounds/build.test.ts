import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { DraftBuildRequest, DraftBuildResult } from '../../../common/bridge/renders.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { MusicBed } from '../../../common/films/songs.ts';
import type { DraftProgress } from '../../../common/progress/film-progress.ts';
import { boardSource, smallReview } from '../../../tests/support/board.ts';
import { restoreFilm } from '../../veloran/flow/record.ts';
import { createFirstRound } from '../../veloran/run/first-round.ts';
import { createBoard } from '../board.ts';

const MUSIC = { path: '/music.wav' } as MusicBed;

/** Films that the back-end is asked for, each with the way to finish it. */
let asked: (DraftBuildRequest & { finish: (path: string | null) => Promise<void> })[];
let tellProgress: (event: Partial<DraftProgress>) => void;

const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  asked = [];
  vi.stubGlobal('window', {
    desktopBridge: {
      onVeloranDraftProgress: (listener: typeof tellProgress) => {
        tellProgress = (event) => listener({ progressId: asked.at(-1)?.progressId, ...event });
        return () => {};
      },
      veloranBuildDraft: (request: DraftBuildRequest) =>
        new Promise<DraftBuildResult>((resolve, reject) => {
          const finish = (path: string | null) => {
            if (path) resolve({ ok: true, path, documentary: null, soundUnavailable: false });
            else reject(new Error('The disk is full.'));
            return settle() as Promise<void>;
          };
          asked.push({ ...request, finish });
        }),
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const openBoard = (changes: Partial<FlowState> = {}) => {
  const film = createStore<FlowState>(() => ({
    ...restoreFilm({
      review: smallReview(),
      cloudJobId: 'job_1',
      files: [...boardSource().files.values()],
      songs: [{ path: '/song.mp3' }],
      generateState: 'running',
    }),
    ...changes,
  }));
  const firstRound = createFirstRound(film);
  const rates = { fpsByPath: {}, inCameraSlowByPath: {}, probe: 'ready', gate: 'idle' } as const;
  const board = createBoard({
    film,
    firstRound,
    frameRates: { state: createStore(() => rates) },
    music: { buildBed: async () => MUSIC },
    storage: { getItem: () => null, setItem: () => {} },
  });
  board.follow();
  return { board, film, firstRound };
};

const pathsOf = ({ film }: ReturnType<typeof openBoard>) =>
  film.getState().drafts.map(({ moviePath }) => moviePath);

test('the first round builds itself, once, and tells how far it is', async () => {
  const opened = openBoard();
  const { board, film, firstRound } = opened;
  await settle();
  film.setState({ weddingDate: '2026-05-01' });
  tellProgress({ scope: 'highlights', fraction: 0.42, stage: 'Rendering shots' });
  expect(firstRound.state.getState().pct).toBeCloseTo(42, 1);
  expect(board.build.state.getState().status).toBe('Rendering shots… 42%');
  await asked[0]?.finish('/round1.mp4');
  expect(asked).toHaveLength(1);
  expect(asked[0]).toMatchObject({
    requestKey: 'initial-round:job_1',
    songPath: '/music.wav',
    round: 1,
  });
  expect(firstRound.state.getState().status).toBe('done');
  expect(film.getState()).toMatchObject({
    initialRoundPreparedJobId: 'job_1',
    generateState: 'done',
    drafts: [{ round: 1, total: 5, moviePath: '/round1.mp4' }],
    boardEdits: { activeRoundPath: '/round1.mp4', order: ['A1@2', 'A2@1', 'B1@3'] },
  });
  expect(board.view.getState().dockRound).toBe('/round1.mp4');
  // Nobody made it by hand, so nobody takes it back.
  board.undo();
  expect(pathsOf(opened)).toEqual(['/round1.mp4']);
});

test('a first round that fails says why, and is built again only when asked to', async () => {
  const opened = openBoard();
  await settle();
  await asked[0]?.finish(null);
  expect(opened.firstRound.state.getState()).toMatchObject({
    status: 'error',
    error: 'The disk is full.',
  });
  opened.film.setState({ weddingDate: '2026-05-01' });
  await settle();
  expect(asked).toHaveLength(1);
  opened.firstRound.retry();
  await settle();
  await asked[1]?.finish('/round1.mp4');
  expect(pathsOf(opened)).toEqual(['/round1.mp4']);
});

test.each<[string, Partial<FlowState>, string]>([
  ['no shots', { review: { ...smallReview(), selections: [] } }, 'The server returned no cuts'],
  ['too few shots', { boardEdits: { removed: ['A1@2'] } }, 'Round 1 is missing 1 shots'],
  ['too many shots', { boardEdits: { added: ['A1@6'] } }, 'Round 1 has 1 extra shots'],
  ['no music', { songs: [] }, 'The project music is unavailable'],
])('a review with %s does not become a film', async (_case, changes, error) => {
  const { firstRound } = openBoard(changes);
  await settle();
  expect(asked).toEqual([]);
  expect(firstRound.state.getState().error).toContain(error);
});

test('a round made by hand is one step, and what was changed meanwhile stays', async () => {
  const opened = openBoard();
  const { board, film } = opened;
  await settle();
  await asked[0]?.finish('/round1.mp4');
  const build = board.build.generate();
  expect(await board.build.generate()).toEqual({
    ok: false,
    error: 'A film is already being built',
  });
  board.edit((edits) => ({ ...edits, shotRotations: { shot: 90 } }));
  await settle();
  await asked[1]?.finish('/round2.mp4');
  expect(await build).toEqual({ ok: true, path: '/round2.mp4' });
  expect(pathsOf(opened)).toEqual(['/round1.mp4', '/round2.mp4']);
  expect(film.getState().boardEdits.shotRotations).toEqual({ shot: 90 });
  board.undo();
  expect(pathsOf(opened)).toEqual(['/round1.mp4']);
  expect(film.getState().boardEdits.shotRotations).toEqual({ shot: 90 });
});

test('a film with shots missing or left over is refused in words', async () => {
  const { board } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const refuse = async (edits: FlowState['boardEdits']) => {
    board.edit(() => edits);
    const outcome = await board.build.generate();
    expect(board.notice.text.getState()).toBe((outcome as { error: string }).error.toUpperCase());
    return (outcome as { error: string }).error;
  };
  expect(await refuse({ removed: ['A1@2', 'A2@1', 'B1@3'], added: ['A1@6'] })).toBe(
    'Choose 2 more shots before Generate',
  );
  expect(await refuse({ removed: ['B1@3'], added: ['A1@6'] })).toBe(
    'Remove 1 extra shot before Generate',
  );
});

test('shots that cannot be replaced can be kept', async () => {
  const { board, film } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  board.edit((edits) => ({ ...edits, excluded: ['B1@3'] }));
  await board.build.generate();
  expect(board.build.state.getState()).toMatchObject({
    status: null,
    error: { sectionId: 'outdoor', recoverable: true },
  });
  board.build.keepCurrentEdit();
  expect(board.build.state.getState().error).toBeNull();
  expect(film.getState().boardEdits.excluded).toEqual([]);
});
