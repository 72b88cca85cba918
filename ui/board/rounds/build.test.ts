/*
 * Runs a whole board against renders that a test finishes by hand, and checks what ends up in the
 * film's state. The film that openBoard gives by default still awaits its first round, so a build
 * starts unasked and takes renders.asked[0]; with initialRoundPreparedJobId set to the job, a
 * test's own generate comes first. Calling settle lets the asynchronous planning reach the render,
 * and finish then delivers a path, or null for a failure. Paths put in renders.gone count as
 * offline from then on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { MusicBed } from '../../../common/films/songs.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { documentaryEditFromDraft } from '../../documentary/model/edit.ts';
import { isFirstRoundPending } from '../../film/first-round.ts';
import { planInputSignature } from '../../film/model/plan-signature.ts';
import { NO_SPEECH, speechOfBoard, speechOfPlan } from '../../film/model/round-speech.ts';
import { restoreFilm } from '../../film/record.ts';

/**
 * Renewed before each test, so the places in renders.asked count from 0 again and no offline path
 * carries over.
 */
let renders: ReturnType<typeof openRenders>;

beforeEach(() => {
  renders = openRenders();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

// An unrelated change of the film, here its date, calls the first-round watcher again. It must not
// ask for a second render, because the job and attempt are the same as those already tried.
test('the first round builds itself, once, and tells how far it is', async () => {
  const { board, film, firstRound, paths } = openBoard();
  await settle();
  film.setState({ weddingDate: '2026-05-01' });
  renders.tell({ scope: 'highlights', fraction: 0.42, stage: 'Rendering shots' });
  // The fraction 0.42 becomes a percentage, which floating point may miss by a hair, hence
  // toBeCloseTo.
  expect(firstRound.state.getState().pct).toBeCloseTo(42, 1);
  expect(board.build.state.getState().status).toBe('Rendering shots… 42%');
  await renders.asked[0]?.finish('/round1.mp4');
  expect(renders.asked).toHaveLength(1);
  expect(renders.asked[0]).toMatchObject({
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
  // The new round is also put in the dock, as part of keeping it.
  expect(board.view.getState().dockRound).toBe('/round1.mp4');
  // Nobody made it by hand, so nobody takes it back.
  board.undo();
  expect(paths()).toEqual(['/round1.mp4']);
});

// A failed try stays remembered under its job and attempt number, so the date change finds the
// same pair and does nothing. A retry raises the attempt, which makes a new pair and lets one more
// build through.
test('a first round that fails says why, and is built again only when asked to', async () => {
  const { film, firstRound, paths } = openBoard();
  await settle();
  await renders.asked[0]?.finish(null);
  expect(firstRound.state.getState()).toMatchObject({
    status: 'error',
    error: 'The disk is full.',
  });
  film.setState({ weddingDate: '2026-05-01' });
  await settle();
  expect(renders.asked).toHaveLength(1);
  firstRound.retry();
  await settle();
  await renders.asked[1]?.finish('/round1.mp4');
  expect(paths()).toEqual(['/round1.mp4']);
});

// These faults are found before build.generate is called, so no render is asked for and the text
// goes straight to the first round's state. None of the cases has a fixedSectionMap, so missing or
// extra shots count as a failure here instead of opening the board.
test.each<[string, Partial<FlowState>, string]>([
  ['no shots', { review: { ...smallReview(), selections: [] } }, 'The server returned no cuts'],
  ['too few shots', { boardEdits: { removed: ['A1@2'] } }, 'Round 1 is missing 1 shots'],
  ['too many shots', { boardEdits: { added: ['A1@6'] } }, 'Round 1 has 1 extra shots'],
  ['no music', { songs: [] }, 'The project music is unavailable'],
])('a review with %s does not become a film', async (_case, changes, error) => {
  const { firstRound } = openBoard(changes);
  await settle();
  expect(renders.asked).toEqual([]);
  expect(firstRound.state.getState().error).toContain(error);
});

// The missing shot is the same fault as above, but with a fixedSectionMap and no chapter it can be
// mended on the board. The outcome is therefore settled as ok although nothing was rendered, which
// ends the wait for the first round.
test('a board whose cuts follow other music opens before its first round: only there shots are chosen', async () => {
  const boardEdits = { removed: ['A1@2'], fixedSectionMap: { slots: [], songEnding: null } };
  const { film, firstRound } = openBoard({ boardEdits });
  await settle();
  expect(renders.asked).toEqual([]);
  expect(firstRound.state.getState().status).toBe('done');
  expect(isFirstRoundPending(film.getState())).toBe(false);
});

test('a round made by hand is one step, and what was changed meanwhile stays', async () => {
  const { board, film, paths } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/round1.mp4');
  // Not awaited, since it resolves when the render is finished further down. The status is set
  // before generate first waits, so the second call is already refused.
  const build = board.build.generate();
  expect(await board.build.generate()).toEqual({
    ok: false,
    error: 'A film is already being built',
  });
  // Lets the plan read the edits first. The rotation made after it is thus a change during the
  // render, which has to be merged into the new round's edits instead of being overwritten by
  // them.
  await settle();
  // The film arrives right behind the edit.
  board.edit((edits) => ({ ...edits, shotRotations: { shot: 90 } }));
  await renders.asked[1]?.finish('/round2.mp4');
  expect(await build).toEqual({ ok: true, path: '/round2.mp4' });
  expect(paths()).toEqual(['/round1.mp4', '/round2.mp4']);
  // Read anew at each call, because selecting a round or undoing replaces the edits.
  const turned = () => film.getState().boardEdits.shotRotations;
  expect(turned()).toEqual({ shot: 90 });

  // Each round has its own edits, those of before it was made too.
  await settle();
  vi.stubGlobal('document', { dispatchEvent: () => true });
  const [first, second] = film.getState().drafts as [DraftRound, DraftRound];
  board.rounds.select(first);
  expect(turned()).toBeUndefined();
  await settle();
  board.rounds.select(second);
  expect(turned()).toEqual({ shot: 90 });
  // These two take back the two selections, the later one first.
  board.undo();
  board.undo();

  // The third takes back the round in a single step, although keeping it changed the rounds, the
  // edits and the view. The rotation was a step of its own before that, so it stays.
  board.undo();
  expect(paths()).toEqual(['/round1.mp4']);
  expect(film.getState().boardEdits.shotRotations).toEqual({ shot: 90 });
});

// The clip leaves the film's list of files and the picks of its rounds are emptied, so neither can
// supply it to the second build. The cuts still have to name the same files in the same order.
test('a clip that was taken out for the next film is still in the rounds of the one on the board', async () => {
  const { board, film } = openBoard();
  await settle();
  await renders.asked[0]?.finish('/round1.mp4');
  const filesOf = (place: number) => renders.asked[place]?.cuts.map(({ file }) => file);
  const [taken] = filesOf(0) ?? [];
  film.setState({
    files: film.getState().files.filter(({ path }) => path !== taken),
    // Only the record of the film knows it.
    drafts: film.getState().drafts.map((round) => ({ ...round, picks: [] })),
  });
  // This render is left unfinished: the cuts it was asked with are all that is compared.
  void board.build.generate();
  await settle();
  expect(filesOf(1)).toEqual(filesOf(0));
});

// What onPrepareBuild answers is handed to the render, and because it is not null,
// onBuildCompleted runs when the render is done.
test('a round opens with what was prepared for it, and is there once that is kept', async () => {
  const documentary = { soundUnavailable: true };
  const kept = vi.fn(async () => {});
  const asked: FilmSpeech = { ...NO_SPEECH, types: ['Vows'] };
  const hooks = {
    onPrepareBuild: async () => documentary,
    // A copy, as the speech is read before the render starts and the test changes the original
    // while it runs. The round must keep Vows and not pick up Speeches.
    asked: () => structuredClone(asked),
    onBuildCompleted: kept,
  };
  const { film, paths } = openBoard({}, { hooks });
  await settle();
  expect(renders.asked[0]).toMatchObject({ documentary });
  expect(kept).not.toHaveBeenCalled();
  // Chosen for the round after it.
  asked.types = ['Speeches'];
  await renders.asked[0]?.finish('/round1.mp4');
  expect([kept.mock.calls.length, paths()]).toEqual([1, ['/round1.mp4']]);
  expect(speechOfBoard(film.getState()).types).toEqual(['Vows']);
});

// When a film comes back with soundUnavailable, the edit it was planned with is kept in place of
// one derived from the result. Otherwise the change would be lost with the speech that failed.
test('a round that cannot have its speech keeps what was changed of it, and names what is missing', async () => {
  const clip = {
    path: '/vows.mp4',
    text: 'I do',
    start: 0,
    end: 2,
    ranges: [{ start: 0, end: 2 }],
  };
  const plan = { clips: [clip], music: '/drive/Calm.mp3', recorders: [] };
  const changed = documentaryEditFromDraft({ duration: 2, plan });
  const hooks = {
    onPrepareBuild: vi.fn(async () => ({ plan })),
    asked: () => speechOfPlan(plan),
    onBuildCompleted: async () => {},
  };
  const { board, film } = openBoard({}, { hooks });
  await settle();
  await renders.asked[0]?.finish('/round1.mp4');
  board.edit((edits) => ({ ...edits, documentaryEdit: changed }));
  // Taken away after the first round was made, so that one is built with its speech and the second
  // lacks it.
  renders.gone.add('/drive/Calm.mp3');
  void board.build.generate();
  await settle();
  await renders.asked[1]?.finish('/round2.mp4', { soundUnavailable: true });
  // The round exists all the same; the error stands beside it and is worked out from the files of
  // the prepared speech that are missing now.
  expect(board.build.state.getState().error?.message).toContain('1 file is offline: Calm.mp3');
  expect(film.getState().boardEdits.documentaryEdit).toEqual(changed);
  void board.build.generate();
  await settle();
  // The next build is prepared from the changed edit again, which shows that the failed one did
  // not replace it.
  expect(hooks.onPrepareBuild).toHaveBeenLastCalledWith(
    expect.anything(),
    changed,
    expect.any(Function),
  );
});

// The mixer's own error says nothing of which song. When a song's path proves to be missing, that
// error gives way to one that names the file; with none missing it would be passed on as it is.
test('music that cannot be mixed names the song that is away', async () => {
  const bed = { build: () => Promise.reject(new Error('Music file is unavailable')) };
  const { board } = openBoard({}, { bed });
  await settle();
  renders.gone.add('/song.mp3');
  await board.build.generate();
  expect(board.build.state.getState().error?.message).toContain('1 file is offline: song.mp3');
});

// The key in roundAsked ties the two pages together: the second board finds it in the restored
// state and asks for the render with the same key and cuts.
test('a round that was rendered when its page was left is finished by the next one', async () => {
  const made = { initialRoundPreparedJobId: 'job_1' };
  const onAccepted = vi.fn();
  const { board, film, close } = openBoard(made, { onAccepted });
  void board.build.generate();
  await settle();
  // Taken while the build is still running, since roundAsked is cleared as soon as a build ends,
  // whether it succeeds or not.
  const left = film.getState();
  close();
  const next = openBoard({ ...left }, { onAccepted });
  await settle();
  const [first, again] = renders.asked;
  // The closed board gets its film too, but stops before keeping the round or calling onAccepted.
  // That is why onAccepted is counted once over both boards.
  await first?.finish('/round1.mp4');
  expect([again?.requestKey, again?.cuts]).toEqual([first?.requestKey, first?.cuts]);
  await again?.finish('/round1.mp4');
  expect(next.paths()).toEqual(['/round1.mp4']);
  expect(next.film.getState().roundAsked).toBeNull();
  expect(onAccepted).toHaveBeenCalledOnce();
});

// The signature of the old song marks the cuts as out of step. A failed fitting ends the build
// before any music is mixed; a successful one is checked again after mixing, as the songs may have
// changed by then.
test('no round is built before the film follows its music, also when that changes once more', async () => {
  const sections = [{ id: 'preparation', start: 0, end: 4 }];
  const planOf = (songs: { path: string }[]) => planInputSignature(songs, sections);
  const mixed: string[] = [];
  let misfit: string | null = 'The new music could not be timed yet.';
  const { board, film } = openBoard(
    {
      ...{ initialRoundPreparedJobId: 'job_1', sections },
      boardPlanInput: planOf([{ path: '/old.mp3' }]),
    },
    {
      fitToMusic: async () => {
        // Signs the cuts with the songs as they are at this moment, so a later change of songs
        // makes the two differ again.
        if (misfit === null) film.setState(({ songs }) => ({ boardPlanInput: planOf(songs) }));
        return misfit;
      },
      bed: {
        build: async () => {
          const { songs } = restoreFilm({ songs: [{ path: '/newer.mp3' }] });
          // Changes the songs in the middle of mixing. The first mix therefore no longer matches
          // the cuts and is followed by another fitting; the second sets the same path, so the
          // signatures agree and the loop ends.
          film.setState({ songs });
          mixed.push('/newer.wav');
          return { path: '/newer.wav' } as MusicBed;
        },
      },
    },
  );
  expect(await board.build.generate()).toEqual({ ok: false, error: misfit });
  expect(board.build.state.getState()).toMatchObject({ status: null, error: { message: misfit } });
  expect(mixed).toEqual([]);
  misfit = null;
  void board.build.generate();
  // One film at a time, and one that a reload would bring back.
  expect(await board.build.generate()).toMatchObject({ error: 'A film is already being built' });
  expect(film.getState().roundAsked).toBeTruthy();
  await settle();
  // One mix that was overtaken by the change of songs, and one that the film is built with.
  expect(mixed).toHaveLength(2);
  expect(renders.asked).toMatchObject([{ songPath: '/newer.wav' }]);
  expect(film.getState().boardPlanInput).toBe(planOf(film.getState().songs));
});

// A refusal is returned as text and not thrown, so it is shown as a notice as well as in the
// outcome.
test('a film with shots missing or left over is refused in words', async () => {
  const { board } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  const refuse = async (edits: FlowState['boardEdits']) => {
    // Replaces the edits altogether, so the second case does not build on the first.
    board.edit(() => edits);
    const outcome = await board.build.generate();
    expect(board.notice.text.getState()).toBe((outcome as { error: string }).error);
    return (outcome as { error: string }).error;
  };
  // Three shots are taken out and one is added, which leaves 2 to choose.
  expect(await refuse({ removed: ['A1@2', 'A2@1', 'B1@3'], added: ['A1@6'] })).toBe(
    'Choose 2 more shots before Generate',
  );
  // One out and one in leaves the total at three, yet the added shot is still extra: it does not
  // fill the place of the one removed. Extra shots are named before missing ones.
  expect(await refuse({ removed: ['B1@3'], added: ['A1@6'] })).toBe(
    'Remove 1 extra shot before Generate',
  );
});

// The error carries the section that ran out of replacements, and keepCurrentEdit reads it from
// there. It has to be called while the error stands, hence the second build after the edit has
// cleared it.
test('shots that cannot be replaced can be kept', async () => {
  const { board, film } = openBoard({ initialRoundPreparedJobId: 'job_1' });
  board.edit((edits) => ({ ...edits, excluded: ['B1@3'] }));
  await board.build.generate();
  expect(board.build.state.getState()).toMatchObject({
    status: null,
    error: { sectionId: 'outdoor', recoverable: true },
  });
  board.edit((edits) => ({ ...edits, excluded: ['B1@3', 'gone'] }));
  expect(board.build.state.getState().error).toBeNull();
  await board.build.generate();
  board.build.keepCurrentEdit();
  expect(board.build.state.getState().error).toBeNull();
  // The mark on B1@3 is lifted because that shot is in the failed section; gone matches no shot on
  // the board, so its mark is left alone.
  expect(film.getState().boardEdits.excluded).toEqual(['gone']);
});
