/*
 * Checks how a film's speech follows its script, its board and its recorders, up to the request
 * that a build is made with. Each test opens a documentary over a bare film store, while a cloud
 * page answers for the service and the desktop bridge. It then changes the script or the board and
 * looks at what prepare, onPrepareBuild, hasChanged or the script's state make of it. Time is
 * faked, so a wait passes only when a test moves the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { DocumentaryEdit, DocumentaryPlan } from '../../../common/films/documentary.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import type { Song } from '../../../common/films/songs.ts';
import type { StoredSoundMap } from '../../../common/films/sound-map.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { memoryKeeper } from '../../../tests/support/open-board.ts';
import { stockedBoard } from '../../../tests/support/stocked-board.ts';
import { createBoardChanges } from '../../board/changes.ts';
import { isChanged, resetBoard } from '../../board/edits/reset-board.ts';
import { switchRoundWorkspace } from '../../board/model/round-workspaces.ts';
import { shownDocumentary } from '../../board/model/shown-documentary.ts';
import { documentaryEditFromDraft } from '../../documentary/model/edit.ts';
import { removeDocumentaryItem } from '../../documentary/model/edit-items.ts';
import { EMPTY_SCRIPT } from '../../documentary/stored-script.ts';
import { NO_SPEECH, speechOfPlan } from '../../film/model/round-speech.ts';
import { footageSignature } from '../../film/model/scan-records.ts';
import { restoreFilm } from '../../film/record.ts';
import { pause } from '../../shared/pause.ts';
import { createPreferences } from '../flow/preferences.ts';
import { createFootage, type FootageState } from '../footage/footage.ts';
import { createFilmDocumentary, type FilmDocumentary } from './film-documentary.ts';

let page: CloudPage;
let events: EventTarget;
/**
 * Paths that checkFilesExist reports as missing. Nothing empties the set between tests, so a test
 * that adds a path clears it again.
 */
const gone = new Set<string>();
/** What the service says of each call. */
let service: { enabled: boolean; broll: unknown };

beforeEach(() => {
  // Comes before the page and the film are opened, so that the timers they set are already the
  // fake ones.
  vi.useFakeTimers();
  // By default the choice succeeds with nothing chosen, which lets a build run through to its
  // request.
  service = { enabled: true, broll: { status: 'done', result: { breaths: [], overlays: [] } } };
  page = openCloudPage({
    documentaryBrollPrepare: async () => ({ types: [], clips: [], candidates: [], images: [] }),
    checkFilesExist: async (paths) => paths.map((path) => !gone.has(path)),
  });
  // Listeners put on the window go to a new target for each test, so one test's events do not
  // reach those of another.
  events = new EventTarget();
  Object.assign(window, {
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
  });
  // A test can replace this function to play a failing service; a call without an answer here gets
  // undefined.
  page.answers = ({ method, path }) => {
    if (path === '/documentary/availability')
      return { enabled: service.enabled, types: ['Speeches', 'Vows'] };
    // The choice takes two calls: the post gives the id 'choice', and the result is then read
    // under that id from service.broll.
    if (method === 'POST' && path.startsWith('/documentary/broll')) return { id: 'choice' };
    return path === '/documentary/result/choice' ? service.broll : undefined;
  };
});
/**
 * What stops each film from following its store. The list is emptied as it is run through, while
 * the fake timers and the stubbed globals are still in place.
 */
const opened: (() => void)[] = [];
afterEach(() => {
  for (const close of opened.splice(0)) close();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const FILES = [{ path: '/a.mp4', name: 'a.mp4', duration: 60 }];

/**
 * The utterance spans 1 to 9 in '/a.mp4', the same range that the clips of scriptOf have.
 */
const map = {
  ...{ schema: 'tovix_audio_map_v1', signature: 's', _mapPath: '/map.json' },
  files: [{ ...FILES[0], utterances: [{ start: 1, end: 9, text: 'Dear friends' }] }],
} as unknown as StoredSoundMap;

/**
 * The text is the clip's id as well, so two plans with different words differ in both.
 */
const scriptOf = (text: string): DocumentaryPlan => ({
  ...{ types: ['Speeches'], music: '', recorders: [] },
  clips: [{ id: text, path: '/a.mp4', text, ranges: [{ start: 1, end: 9 }] }],
});

/**
 * The changes are spread last and so override the film's defaults. Handing the same kept map to a
 * second call opens a film on what the first one stored.
 */
const openFilm = (changes: Partial<FlowState> = {}, kept = new Map<string, string>()) => {
  const film = createStore<FlowState>(() => ({
    ...restoreFilm({ projectId: 'proj_1', files: FILES }),
    audioScan: { status: 'done', signature: footageSignature(FILES), error: '', map },
    ...changes,
  }));
  const hear = vi.fn(async () => null);
  const onOwnSpeech = vi.fn();
  const board = createBoardChanges(film);
  const documentary = createFilmDocumentary({
    ...{ film, hear, onOwnSpeech },
    ...{ storage: { readItem: async (key) => kept.get(key) ?? null } },
    keep: (key) => ({
      ...memoryKeeper().keep(key),
      // Writes into the map that readItem reads from, so a stored script can be loaded again.
      set: (value) => void kept.set(key, JSON.stringify(value)),
    }),
    place: { keyOf: (name) => `${name}.usr_1`, chapter: () => null },
    footage: {
      ...createFootage(film, async () => []),
      state: createStore<FootageState>(() => ({ reach: 'online', confirmed: true })),
    },
    preferences: createPreferences({ ...memoryKeeper(), key: 'wishes' }),
  });
  const close = documentary.follow();
  opened.push(close);
  /** As the script editor does. */
  const write = (plan: DocumentaryPlan) => {
    // The plan is in the script before its status is noted, so the sound never hears 'done' about
    // an old plan.
    documentary.script.change(() => ({ plan }));
    documentary.sound.noteScript('done', vi.fn());
  };
  return { film, documentary, hear, write, close, kept, board, onOwnSpeech };
};
/**
 * Ten milliseconds of faked time also let pending promises run, enough for a film to load its
 * script and ask what the service offers.
 */
const settle = () => vi.advanceTimersByTimeAsync(10);
/** As a film is noted that was asked for with this speech. */
const madeWith = ({ asked }: FilmDocumentary) => ({
  made: { songs: [], sections: [], files: [], speech: asked() },
});
const CUTS = [{ file: '/b.mp4', start: 0, dur: 2 }];

test('a film without a sound type asks for nothing but what the service offers', async () => {
  const { documentary, hear } = openFilm();
  await settle();
  expect(documentary.inUse.getState()).toBe(false);
  // Without a sound type prepare does not look for a plan at all, which is why hear has no call
  // below. The hook then stops at the null that prepare gives.
  await expect(documentary.prepare()).resolves.toBeNull();
  await expect(documentary.hooks.onPrepareBuild(CUTS, null)).resolves.toBeNull();
  expect([documentary.hasChanged(), hear.mock.calls.length]).toEqual([false, 0]);
  expect(page.calls.map(({ path }) => path)).toEqual(['/documentary/availability']);
});

test('a film waits for its script, is made with it, and again once that is another', async () => {
  const { film, documentary, write, kept } = openFilm({ review: smallReview() });
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  // A type is chosen but nothing is written yet, so the film already counts as changed while it
  // waits for its script.
  expect(documentary.sound.outlook.getState()).toMatchObject({ on: true, waiting: true });
  expect(documentary.hasChanged()).toBe(true);
  write(scriptOf('Dear friends'));
  // The editor is closed with its step.
  documentary.sound.noteScript('idle', vi.fn());
  await expect(documentary.prepare()).resolves.toEqual(scriptOf('Dear friends'));
  // Has to come after prepare, which sets what asked returns. hasChanged then compares the script
  // with this note.
  film.setState(madeWith(documentary));
  expect(documentary.hasChanged()).toBe(false);
  const request = await documentary.hooks.onPrepareBuild(CUTS, null);
  expect(request).toMatchObject({ plan: scriptOf('Dear friends'), selection: { breaths: [] } });

  // Opens the film a second time with the state and storage of the first, as after a restart.
  const again = openFilm(film.getState(), kept);
  await settle();
  expect(again.documentary.script.state.getState().types).toEqual(['Speeches']);
  expect(again.documentary.hasChanged()).toBe(false);
  again.write(scriptOf('Dear all'));
  expect(again.documentary.hasChanged()).toBe(true);

  // All of it was taken out of the script.
  again.write({ ...scriptOf(''), clips: [] });
  again.documentary.sound.noteScript('empty', vi.fn());
  expect(again.documentary.hasChanged()).toBe(true);
  // A plan without clips gives null, and prepare marks the speech it asked for as left out. Once
  // the film is noted with that, the empty script is no longer a change.
  await expect(again.documentary.prepare()).resolves.toBeNull();
  again.film.setState(madeWith(again.documentary));
  expect(again.documentary.hasChanged()).toBe(false);
});

// The board's edits name the open round by its path in the first case and carry no path in the
// second.
test.each([
  ['a round', '/2.mp4'],
  ['a round that was found again', undefined],
])(
  'whoever goes back to %s, or takes a step back to it, has the speech that it shows',
  async (_what, activeRoundPath) => {
    const speech = speechOfPlan(scriptOf('Dear friends'));
    const roundWith = (round: number, roundSpeech: FilmSpeech): DraftRound => ({
      ...{ round, moviePath: `/${round}.mp4`, total: 20, createdAt: '', picks: [] },
      documentary: roundSpeech.plan && { duration: 8, plan: roundSpeech.plan },
      boardWorkspace: { roundSlots: [], roundSpeech },
    });
    // Only the first round has speech. The board opens on the second, so each switch must either
    // bring speech in or take it away.
    const [first, second] = [roundWith(1, speech), roundWith(2, NO_SPEECH)];
    const { film, documentary, board, write, onOwnSpeech } = openFilm({
      ...{ review: smallReview(), drafts: [first, second] },
      boardEdits: { ...second.boardWorkspace, activeRoundPath },
    });
    await settle();
    // Each switch goes through board.edit, so it is one step that undo takes back.
    const goTo = (round: DraftRound) => {
      const { drafts, review } = film.getState();
      board.edit((edits) => switchRoundWorkspace(edits, round, drafts, review));
      return settle();
    };
    // Pairs the first line of the script with the lines that the board shows, as the two must
    // agree after each step. The first is false while no type is chosen.
    const opening = () => {
      const { types, plan } = documentary.script.state.getState();
      const { boardEdits, drafts } = film.getState();
      const shown = shownDocumentary(boardEdits, drafts)?.items.map(
        (item) => item.kind === 'speech' && item.clip.text,
      );
      return [types.length > 0 && plan?.clips[0]?.text, shown];
    };
    expect(opening()).toEqual([false, undefined]);
    await goTo(first);
    expect(opening()).toEqual(['Dear friends', ['Dear friends']]);
    expect(onOwnSpeech).toHaveBeenCalledOnce();
    // What is written then belongs to this round.
    write(scriptOf('Dear all'));
    expect(opening()).toEqual(['Dear all', ['Dear all']]);
    await goTo(second);
    expect(opening()).toEqual([false, undefined]);
    // Takes back the switch to the second round, so the words written on the first one return. The
    // next undo takes back the switch before it: writing in the script made no step of its own.
    board.undo();
    expect(opening()).toEqual(['Dear all', ['Dear all']]);
    board.undo();
    expect(opening()).toEqual([false, undefined]);
  },
);

test('a round that is reset has its own speech again, until that is taken back', async () => {
  const plan = scriptOf('Dear friends');
  // The speech that the round keeps has an empty script, so 'Dear friends' has to come back from
  // its plan.
  const round: DraftRound = {
    ...{ round: 1, moviePath: '/1.mp4', total: 20, createdAt: '', picks: [] },
    documentary: { duration: 8, plan },
    boardWorkspace: {
      roundSlots: [],
      roundSpeech: { ...speechOfPlan(plan), script: EMPTY_SCRIPT },
    },
  };
  const { film, documentary, board, write } = openFilm({
    ...{ review: smallReview(), drafts: [round] },
    boardEdits: { ...round.boardWorkspace, activeRoundPath: round.moviePath },
  });
  await settle();
  write(scriptOf('Dear all'));
  const said = () => documentary.script.state.getState().plan?.clips[0]?.text;
  // The reset is a single step of the board that also changes the script, so one undo brings back
  // 'Dear all'.
  board.edit(resetBoard({ ...stockedBoard().board, review: film.getState().review }, round));
  expect(said()).toBe('Dear friends');
  expect(isChanged(film.getState(), round)).toBe(false);
  board.undo();
  expect(said()).toBe('Dear all');
});

test('the speech that is kept on an earlier round is as the board had changed it', async () => {
  const roundWith = (round: number, ...texts: string[]): DraftRound => {
    // Joins one clip for each text, so a round can have several lines.
    const plan = { ...scriptOf(''), clips: texts.flatMap((text) => scriptOf(text).clips) };
    return {
      ...{ round, moviePath: `/${round}.mp4`, total: 20, createdAt: '', picks: [] },
      documentary: { duration: 8, plan },
      boardWorkspace: { roundSlots: [], roundSpeech: speechOfPlan(plan) },
    };
  };
  const [first, second] = [roundWith(1, 'I do'), roundWith(2, 'Dear friends', 'Who is that?')];
  const { film, board, onOwnSpeech } = openFilm({
    ...{ review: smallReview(), drafts: [first, second] },
    boardEdits: { ...second.boardWorkspace, activeRoundPath: second.moviePath },
  });
  await settle();
  const spoken = () => {
    const { boardEdits, drafts } = film.getState();
    return shownDocumentary(boardEdits, drafts) as DocumentaryEdit;
  };
  // The items count from zero: 'speech-1' is 'Who is that?', and 'Dear friends' stays.
  const documentaryEdit = removeDocumentaryItem(spoken(), 'speech-1');
  board.edit((edits) => ({ ...edits, documentaryEdit }));
  const { drafts, review } = film.getState();
  board.edit((edits) => switchRoundWorkspace(edits, first, drafts, review));
  await settle();
  // Going to the first round brought in its own 'I do' and handed this callback to onOwnSpeech.
  // Calling it puts the speech of the round just left in its place, without the line that was
  // removed there.
  onOwnSpeech.mock.lastCall?.[0].keepOther();
  const texts = spoken().items.map((item) => item.kind === 'speech' && item.clip.text);
  expect(texts).toEqual(['Dear friends']);
});

test('a round of an earlier version has its speech also where its cuts are fitted as soon as it is shown', async () => {
  // These workspaces have no roundSpeech, so the speech can only be found in the round's
  // documentary.
  const drafts = [1, 2].map((round) => ({
    ...{ round, moviePath: `/${round}.mp4`, total: 20, createdAt: '', picks: [] },
    documentary: round === 1 ? { duration: 8, plan: scriptOf('Dear friends') } : null,
    boardWorkspace: { roundSlots: [] },
  }));
  const { film, documentary, close } = openFilm({ review: smallReview(), drafts });
  await settle();
  // Zustand calls its listeners in the order they subscribed. Closing here and following again
  // further down puts the test's listener ahead of the documentary's.
  close();
  film.subscribe(({ boardEdits }) => {
    // Sets the state from within a notification, so later listeners hear of this second change
    // first, with a previous state that already has the new round. The check on hasNewCuts ends
    // the recursion after one pass.
    if (!boardEdits.hasNewCuts) film.setState({ boardEdits: { ...boardEdits, hasNewCuts: true } });
  });
  opened.push(documentary.follow());
  film.setState({ boardEdits: { roundSlots: [], activeRoundPath: '/1.mp4' } });
  // Looked at without settling: the script must have followed by the time setState returns.
  expect(documentary.script.state.getState().types).toEqual(['Speeches']);
});

test('who wants other speech than the last film had, and has not seen its script, is sent to it', async () => {
  const made: DocumentaryPlan = { ...scriptOf('I do'), types: ['Vows'] };
  const round = { round: 1, moviePath: '/1.mp4', total: 20, createdAt: '', picks: [] };
  const drafts = [{ ...round, documentary: { duration: 8, plan: made } }];
  const { documentary } = openFilm({ review: smallReview(), drafts });
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  // The last film's plan is for Vows while Speeches is wanted now, and no proposal was noted. The
  // build is refused rather than made with the old words.
  await expect(documentary.hooks.onPrepareBuild(CUTS, null)).rejects.toThrow('Open Tag');
});

test('a film whose speech could not be proposed says so, and has what was written before', async () => {
  const { documentary } = openFilm();
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  const lookAgain = vi.fn();
  // The callback goes in with the status, and retry calls it further down to look for proposals
  // again.
  documentary.sound.noteScript('failed', lookAgain);
  expect(documentary.sound.outlook.getState().without).toBe('proposals');
  documentary.retry();
  expect(lookAgain).toHaveBeenCalledOnce();
  // A written plan is enough by itself: the outlook no longer reports a lack, although the
  // proposals failed.
  documentary.script.change(() => ({ plan: scriptOf('Dear friends') }));
  expect(documentary.sound.outlook.getState().without).toBeNull();
  await expect(documentary.prepare()).resolves.toEqual(scriptOf('Dear friends'));
});

test('while the service is down a film is made without speech, but a board keeps what it has', async () => {
  // Set before the film opens, so that the first answer about availability already says no.
  service.enabled = false;
  const { documentary, write } = openFilm();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  write(scriptOf('Dear friends'));
  await expect(documentary.prepare()).resolves.toBeNull();
  expect(documentary.sound.outlook.getState().without).toBe('service');
  const plan = scriptOf('Dear friends');
  const edit = documentaryEditFromDraft({ duration: 8, plan }) as DocumentaryEdit;
  // The same script gave null above. An edit that holds speech makes choosePlan return before it
  // considers the service, so the board's lines stay.
  const request = await documentary.hooks.onPrepareBuild(CUTS, edit);
  expect(request).toMatchObject({ plan: { clips: plan.clips }, manualSelection: {} });
});

test('a first round that is made once the film opens again waits for a service that is away', async () => {
  const answered = page.answers;
  // The faked clock drives Date.now too, so the service is away for the first minute of the test.
  const back = Date.now() + 60_000;
  page.answers = (call) =>
    Date.now() < back ? new Response('{}', { status: 503 }) : answered(call);
  const { documentary, write } = openFilm({ review: smallReview(), cloudJobId: 'job_1' });
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  write(scriptOf('Dear friends'));
  const preparing = documentary.hooks.onPrepareBuild(CUTS, null);
  // Goes fifteen seconds past the minute, which leaves room for another attempt once the service
  // answers.
  await vi.advanceTimersByTimeAsync(75_000);
  const { soundUnavailable, plan } = (await preparing) ?? {};
  // The build waited instead of giving up: the words are there and the sound is not marked as
  // unavailable.
  expect([soundUnavailable, plan?.clips[0]?.text]).toEqual([undefined, 'Dear friends']);
});

test('a choice that fails three times leaves the film without speech, and says so', async () => {
  const { documentary, write } = openFilm({ cloudJobId: 'job_1' });
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  write(scriptOf('Dear friends'));
  service.broll = { status: 'failed' };
  // A choice that fails does not reject the build. It resolves with soundUnavailable, and the film
  // is made without speech.
  const preparing = documentary.hooks.onPrepareBuild(CUTS, null);
  await settle();
  await expect(preparing).resolves.toMatchObject({ soundUnavailable: true });
  // Now the upload fails as well. onBuildCompleted catches that, because the film itself is
  // already on this computer.
  page.answers = ({ path }) => path.includes('/films/') && new Response('{}', { status: 503 });
  const progress: [number, string][] = [];
  await documentary.hooks.onBuildCompleted(
    { ok: true, path: '/film.mp4', documentary: null, soundUnavailable: true },
    (...report) => progress.push(report),
  );
  expect(documentary.error.getState()).toBe('Sound unavailable');
  // No share of the upload was reported before it failed, so the closing 1 is the only progress.
  expect(progress).toEqual([[1, 'Saving the film']]);
});

test('a film that is kept apart from the one made after it has the speech and recorder of its last round', async () => {
  const rounds = [
    scriptOf('Dear friends'),
    { ...scriptOf('Dear all'), recorders: ['/evening.wav'] },
  ];
  const drafts = rounds.map((plan, index) => ({
    ...{ round: index + 1, moviePath: `/${index}.mp4`, total: 20, createdAt: '', picks: [] },
    documentary: { duration: 8, plan },
  }));
  // Storage is empty, so the script has to come from the drafts. Both have speech, and the later
  // one wins with its recorder.
  const { documentary } = openFilm({ review: smallReview(), drafts });
  await settle();
  expect(documentary.script.state.getState()).toMatchObject({
    ...{ types: ['Speeches'], recorders: ['/evening.wav'], plan: rounds[1] },
  });
});

test.each([
  ['the first round of a film that opens again', { review: smallReview(), cloudJobId: 'job_1' }],
  ['a film that goes up again after a start', {}],
  [
    'a later round, the first with speech,',
    { review: smallReview(), cloudJobId: 'job_1', initialRoundPreparedJobId: 'job_1' },
  ],
])('%s waits for its recorders', async (_what, state) => {
  // Placing the recorders takes five seconds, during which their status is 'preparing' and prepare
  // holds the build back.
  page.bridge.documentaryRecordersPrepare = async () => {
    await pause(5000);
    return { prepared: [], report: [] };
  };
  const { documentary, write } = openFilm(state);
  await settle();
  const recorders = ['/evening.wav'];
  documentary.script.change(() => ({ types: ['Speeches'], recorders }));
  write({ ...scriptOf('Dear friends'), recorders });
  documentary.sound.recorders.start();
  const preparing = documentary.hooks.onPrepareBuild(CUTS, null);
  // The expectation is attached before the clock moves, so a rejection on the way would not go
  // unhandled. Awaiting it here would hang, since nothing else advances the time.
  const request = expect(preparing).resolves.toMatchObject({ selection: { breaths: [] } });
  await vi.advanceTimersByTimeAsync(6000);
  await request;
});

test('a round is heard by the recorders of now, also where its script was not opened since', async () => {
  const recorded = { path: '/bed.m4a', originalPath: '/a.mp4', name: 'a.mp4', duration: 60 };
  let isThere = false;
  // While the recorder is away it is reported as such and nothing is prepared. Once it is there,
  // the sound is tied to the clip by originalPath.
  page.bridge.documentaryRecordersPrepare = async ({ recorders: [path = ''] }) =>
    isThere
      ? { prepared: [{ ...recorded, matches: [] }], report: [] }
      : { prepared: [], report: [{ path, status: 'away' }] };
  const { film, documentary, write } = openFilm();
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'] }));
  write(scriptOf('Dear friends'));
  const edit = documentaryEditFromDraft({ duration: 8, plan: scriptOf('Dear friends') });
  const heardIn = async () =>
    (await documentary.hooks.onPrepareBuild(CUTS, edit))?.plan?.clips.map((clip) => clip.audioPath);
  // The recorders of the script and of the plan are both empty, so the clips are left as they are.
  expect(await heardIn()).toEqual([undefined]);
  // The plan still lists no recorders. The difference makes the next build look for recordings
  // without the script being opened.
  documentary.script.change(() => ({ recorders: ['/evening.wav'] }));
  await expect(heardIn()).rejects.toThrow('1 file is offline: evening.wav');
  isThere = true;
  expect(await heardIn()).toEqual(['/bed.m4a']);
  // The build itself wrote the found sound into the script, and that must not count as a change by
  // the user.
  film.setState(madeWith(documentary));
  expect(documentary.hasChanged()).toBe(false);
  // It was cleared away with other files that can be made again.
  gone.add('/bed.m4a');
  // The mock spreads this object on each call, so the next search gives the new path. The missing
  // '/bed.m4a' forces that search although the recorders are the same.
  recorded.path = '/again.m4a';
  expect(await heardIn()).toEqual(['/again.m4a']);
  gone.clear();
  documentary.script.change(() => ({ recorders: [] }));
  // With no recorders left the clips lose the sound they had from one.
  expect(await heardIn()).toEqual([undefined]);
});

test('another wedding’s recorder in the place of a film’s own is not heard until it is chosen', async () => {
  const lying = 8;
  // A file without a mark counts as the film's own, since the default makes it 8 === 8; a mark of
  // 7 does not match.
  const isOwn = (mark?: { bytes?: number } | null) => (mark?.bytes ?? lying) === lying;
  page.bridge.resolveMediaPaths = async (paths, marks) =>
    paths.map((path, at) => ({
      ...{ path, exists: isOwn(marks?.[at]) },
      ...(isOwn(marks?.[at]) ? { bytes: lying } : { isOther: true }),
    }));
  page.bridge.documentaryRecordersPrepare = async ({ recorders, known }) => {
    const away = recorders.filter((path) => !isOwn(known?.find((file) => file.path === path)));
    return { prepared: [], report: away.map((path) => ({ path, status: 'away' })) };
  };
  const night = '/night.wav';
  const { film, documentary } = openFilm();
  const { script, sound } = documentary;
  const heard = async () => {
    sound.recorders.start();
    await vi.advanceTimersByTimeAsync(5000);
    return [sound.recorders.state.getState().status, film.getState().sources];
  };
  await settle();
  script.change(() => ({ types: ['Speeches'], recorders: [night] }));
  // The film remembers seven bytes while the file at that path has eight, so it is another
  // recording under the same name.
  film.setState({ sources: { [night]: { bytes: 7 } } });
  expect(await heard()).toEqual(['away', { [night]: { bytes: 7 } }]);
  // The recorder has to leave the list and be added again to count as chosen. The film then notes
  // the eight bytes of the file that is there.
  script.change(() => ({ recorders: [] }));
  script.change(() => ({ recorders: [night] }));
  expect(await heard()).toEqual(['done', { [night]: { bytes: lying } }]);
});

test('a round is not made without its speech because a song lies on a drive that is away', async () => {
  const { documentary, write } = openFilm();
  await settle();
  documentary.script.change(() => ({ types: ['Speeches'], music: '/drive/Calm.mp3' }));
  write(scriptOf('Dear friends'));
  // Only the song is missing; the clip with the speech is still there. The build is refused by the
  // check of the finished request's files.
  gone.add('/drive/Calm.mp3');
  const away = '1 file is offline: Calm.mp3';
  await expect(documentary.hooks.onPrepareBuild(CUTS, null)).rejects.toThrow(away);
  gone.clear();
  // The refusal leaves nothing behind: the same call succeeds as soon as the drive is back.
  await expect(documentary.hooks.onPrepareBuild(CUTS, null)).resolves.toBeTruthy();
});

test('what lay beside the clips is found with them, for earlier rounds too', async () => {
  // Only paths under '/Lake/' exist, so a song or clip is moved only where its new place can be
  // confirmed.
  page.bridge.checkFilesExist = async (paths) => paths.map((path) => path.startsWith('/Lake/'));
  const songs = ['/day/Songs/1.mp3', '/music/2.mp3'].map((path) => ({ path }) as Song);
  const roundSongs = [{ path: '/day/Songs/3.mp3' } as Song];
  // Its clip was taken out of the footage since.
  const picks = [{ file: '/day/B/2.mp4' } as RoundPick];
  const round = { round: 1, moviePath: '/1.mp4', picks, total: 8, createdAt: '' };
  const drafts = [{ ...round, boardWorkspace: { roundSongs } }];
  // The last one's length told that another clip has its name by now.
  const files = ['/Lake/A/1.mp4', '/day/A/3.mp4'].map((path) => ({ path, name: path }));
  const { film, documentary } = openFilm({ songs, drafts, files });
  // One moved clip tells that '/day' became '/Lake', so '/day/Songs/1.mp3' is looked for at
  // '/Lake/Songs/1.mp3'. '/music/2.mp3' lies outside that folder and keeps its path.
  await documentary.moveFiles(new Map([['/day/A/1.mp4', '/Lake/A/1.mp4']]));
  const places = film.getState().songs.map(({ path }) => path);
  expect(places).toEqual(['/Lake/Songs/1.mp3', '/music/2.mp3']);
  const [earlier] = film.getState().drafts;
  expect(earlier?.boardWorkspace?.roundSongs?.[0]?.path).toBe('/Lake/Songs/3.mp3');
  expect(earlier?.picks[0]?.file).toBe('/Lake/B/2.mp4');
  // The film's own files are left alone, even '/day/A/3.mp4', for which the mock would confirm a
  // place under '/Lake/'.
  expect(film.getState().files).toEqual(files);
});
