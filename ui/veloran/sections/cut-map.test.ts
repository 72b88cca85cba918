/*
 * Runs the cut map against a real film store and a service whose answers each test sets. A test
 * opens a film, changes its songs, sections or board edits, waits for the contract or the sync,
 * and then reads the store, the status and the requests that were sent. Where the board and the
 * film have to follow each other, or a request has to be repeated, the test starts follow first
 * and stops it at the end. Times are chosen so that expected cuts can be worked out by hand: shots
 * of two seconds in music of 24.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SlotKind, SongContract } from '../../../common/films/song-contract.ts';
import type { MusicBed, Song } from '../../../common/films/songs.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { settle } from '../../../tests/support/open-board.ts';
import { createBoardChanges } from '../../board/changes.ts';
import { switchRoundWorkspace } from '../../board/model/round-workspaces.ts';
import { moveBoundary } from '../../film/model/cut-joins.ts';
import { restoreFilm } from '../../film/record.ts';
import { createCutMap } from './cut-map.ts';

/**
 * Only requests to this path are counted by asked.
 */
const ASK = '/veloran/contract-from-analysis';
const SECONDS = 24;

// Failed attempts at cutting are logged by the board sync; the tests that provoke them would fill
// the output.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// Several tests install fake timers, which would stall the waits of the next one if they stayed.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * The name is the path without its slash and extension: "/a.mp3" gives "a", which is what requests
 * carry as song.
 */
const songAt = (path: string): Song => ({
  ...{ path, name: path.slice(1, -4), duration: SECONDS, trimStart: 0, trimEnd: SECONDS },
  ...{ startTime: 0, fadeIn: 0, fadeOut: 0 },
});

/**
 * 48 beats half a second apart, which is 120 a minute over 24 seconds.
 */
const heard = { bpm: 120, beats: Array.from({ length: SECONDS * 2 }, (_, beat) => beat / 2) };

/** "party 10" ends there; each begins where the one before it ends. */
const sectionsUntil = (...ends: [id: string, end: number][]): Section[] =>
  ends.map(([id, end], index) => ({ id, label: id, start: ends[index - 1]?.[1] ?? 0, end }));

/**
 * Three sections of eight seconds, so each holds four shots.
 */
const usual = sectionsUntil(['outdoor', 8], ['ceremony', 16], ['party', SECONDS]);

/** As the service cuts: a shot every two seconds. */
const cutTo = (sections: Section[], kind: SlotKind = 'bar'): SongContract => ({
  song: 'a',
  slots: Array.from({ length: SECONDS / 2 }, (_, index) => ({
    start: index * 2,
    end: index * 2 + 2,
    kind,
    section: sections.find(({ end }) => index * 2 + 1 < Number(end))?.id,
  })),
  content_sections: sections.map((section) => ({
    ...section,
    start: Math.round(Number(section.start) / 2) * 2,
    end: Math.round(Number(section.end) / 2) * 2,
    requested_start: section.start,
    requested_end: section.end,
  })),
});

/**
 * Whatever is stored replaces the defaults whole. Both /a.mp3 and /b.mp3 come with an analysis, so
 * a change between them needs no listening; another path has none.
 */
const open = (stored: StoredFlow = {}) => {
  const page = openCloudPage({
    detectSongEnding: async () => ({ trailingSilence: 0, silenceRanges: [] }),
  });
  // Cuts are made for the sections in the request, not those in the film, so an outdated answer
  // can be told from a current one.
  page.answers = ({ path, body }) => (path === ASK ? cutTo(body.sections) : undefined);
  const film = createStore(() =>
    restoreFilm({
      songs: [songAt('/a.mp3')],
      songAnalyses: { '/a.mp3': heard, '/b.mp3': heard },
      sections: usual,
      ...stored,
    }),
  );
  const changes = createBoardChanges(film);
  const cutMap = createCutMap({
    film,
    analysis: { analyse: async () => film.getState().songAnalyses, restart: () => {} },
    bed: {
      // The first song stands for the whole mix, so its name and length are what the service is
      // asked about.
      build: async () => ({ ...film.getState().songs[0], signature: '' }) as MusicBed,
      drop: () => {},
    },
    changes,
  });
  return { page, film, changes, cutMap, asked: () => page.bodies(ASK) };
};

/**
 * Ends are enough to compare, as each section starts where the one before it ends.
 */
const endsOf = (sections: Section[] | undefined) => sections?.map(({ end }) => end);

test('the service is asked once; moved boundaries then follow its cuts', async () => {
  const { film, cutMap, asked } = open();
  // Both calls start before an answer is there, so they have to share one request; the count
  // further down proves it.
  const [first, second] = await Promise.all([cutMap.ensureContract(), cutMap.ensureContract()]);
  expect([first?.slots.length, second]).toEqual([12, first]);
  expect(asked()[0]).toMatchObject({ song: 'a', duration: SECONDS, bpm: 120, slotKinds: {} });

  // The cuts lie at even seconds, so 10.9 goes to 10, which is nearer than 12.
  cutMap.changeSections(moveBoundary(film.getState().sections, 0, 10.9));
  expect(endsOf(film.getState().sections)).toEqual([10, 16, SECONDS]);
  expect(cutMap.state.getState()).toMatchObject({ status: 'done', isResize: true });
  // The very same object comes back, and the count stays at one: moving a boundary costs no
  // request.
  expect(await cutMap.ensureContract()).toBe(film.getState().preflightContract);
  expect(asked()).toHaveLength(1);

  // Two sections cannot use a contract made for three, so it is dropped at once and the status
  // goes back to idle.
  cutMap.changeSections(sectionsUntil(['outdoor', 12], ['party', SECONDS]));
  expect(film.getState().preflightContract).toBeNull();
  expect(cutMap.state.getState()).toMatchObject({ status: 'idle', isResize: false });
  expect((await cutMap.ensureContract())?.content_sections).toHaveLength(2);
});

test('an answer for sections that changed since is dropped', async () => {
  const { film, cutMap } = open();
  const late = cutMap.ensureContract();
  // The request already carries three sections when the film changes to one.
  cutMap.changeSections(sectionsUntil(['party', SECONDS]));
  expect(await late).toBeNull();
  expect(film.getState().preflightContract).toBeNull();
  // The dropped answer does not block the next call, which gets cuts for the one section.
  expect((await cutMap.ensureContract())?.content_sections).toHaveLength(1);
});

test.each([
  [422, 'Adjust the songs'],
  [403, 'Couldn’t complete the check. Try again.'],
  [500, 'Couldn’t complete the check. Try again.'],
  [0, 'Couldn’t complete the check. Try again.'],
])('without a cut map the user reads what may help: %i', async (status, text) => {
  // Of the four statuses only 422 has a text of its own. Zero stands for a request that never got
  // an answer, which fetch reports by throwing a TypeError.
  const { page, cutMap } = open();
  page.answers = ({ path }) => {
    if (path !== ASK) return undefined;
    if (status === 0) throw new TypeError('Failed to fetch');
    return new Response('{}', { status });
  };
  expect(await cutMap.ensureContract()).toBeNull();
  expect(cutMap.state.getState()).toMatchObject({ status: 'error', error: text });
});

test('cuts that were asked for while the service was away come once it answers', async () => {
  vi.useFakeTimers();
  const { page, film, cutMap } = open();
  // Without follow nothing would ask again; the only explicit call below is the one that fails.
  const stop = cutMap.follow();
  const { answers } = page;
  page.answers = () => {
    throw new TypeError('Failed to fetch');
  };
  expect(await cutMap.ensureContract()).toBeNull();
  // The outage lasts a minute. After it the cuts have to arrive within twenty seconds without
  // another call.
  await vi.advanceTimersByTimeAsync(60_000);
  page.answers = answers;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(film.getState().preflightContract?.slots).toHaveLength(12);
  expect(cutMap.state.getState()).toMatchObject({ status: 'done', error: '' });
  stop();
});

test('cuts that a gateway leaves unanswered, and nothing else, are asked for ever more seldom', async () => {
  vi.useFakeTimers();
  const { page, cutMap, asked } = open();
  const stop = cutMap.follow();
  // Only the request for cuts gets the 503; other paths are answered, so the service as a whole
  // does not look away.
  page.answers = ({ path }) =>
    path === ASK && asked().length < 50 ? new Response('{}', { status: 503 }) : {};
  await cutMap.ensureContract();
  // Ten minutes with fewer than ten requests rule out a fixed short interval: one every twenty
  // seconds would make thirty.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(asked().length).toBeGreaterThan(2);
  expect(asked().length).toBeLessThan(10);
  stop();
});

test('an outage that ends does not begin the analysis of a song again that was cancelled meanwhile', async () => {
  vi.useFakeTimers();
  const { page, film, cutMap, asked } = open();
  const stop = cutMap.follow();
  page.answers = () => {
    throw new TypeError('Failed to fetch');
  };
  await cutMap.ensureContract();
  // Cancelled during the outage, after the first request has failed.
  film.setState({ analysisState: 'cancelled' });
  page.answers = () => ({});
  await vi.advanceTimersByTimeAsync(60_000);
  // The failed request is the one that counts; the end of the outage must not add a second.
  expect(asked()).toHaveLength(1);
  stop();
});

/** The song that the board's cuts were laid for. */
const cutFor = ({ boardPlanInput }: FlowState): string => JSON.parse(boardPlanInput)[0][0][0];

/**
 * Both contracts cut at the same times but differ in kind, "half" and "bar", so a test can tell
 * which of them was used. The board has no round slots of its own yet.
 */
const withBoard = (): StoredFlow => ({
  review: { tovix_edit: {}, song_contract: cutTo(usual, 'half') } as StoredFlow['review'],
  preflightContract: cutTo(usual),
});

test('a finished board keeps its cuts while its sections move over them', async () => {
  const { film, cutMap, asked } = open(withBoard());
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  // The cuts already suit the film, so the sync reports success without writing anything to the
  // board.
  expect(film.getState().boardEdits.roundSlots).toBeUndefined();

  cutMap.changeSections(moveBoundary(film.getState().sections, 0, 12.3));
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  const { sections, boardEdits, review } = film.getState();
  // The boundary at 12.3 settles on the cut at 12. That leaves the ceremony four seconds, from 12
  // to 16, and so two shots instead of four.
  expect(endsOf(sections)).toEqual([12, 16, SECONDS]);
  expect(boardEdits.roundSlots?.filter(({ section }) => section === 'ceremony')).toHaveLength(2);
  expect(boardEdits.fixedSectionMap?.slots).toEqual(review?.song_contract?.slots);
  expect(asked()).toEqual([]);
  // The contract of the finished board serves here too, so no request is needed after the resize
  // either.
  expect(await cutMap.ensureContract()).toBe(review?.song_contract);
});

test('what is undone, or only louder, leaves a film its cuts', async () => {
  const { film, cutMap, asked } = open(withBoard());
  const { sections, review } = film.getState();
  // Volume and fades change no cut, so this must not keep the old contract from coming back below.
  film.setState({ songs: [{ ...songAt('/a.mp3'), volume: 0.5, fadeOut: 3 }] });
  cutMap.changeSections(sectionsUntil(['outdoor', 8], ['cake', 12], ['party', SECONDS]));
  expect(film.getState().preflightContract).toBeNull();
  cutMap.changeSections(sections);
  // With the original sections back, the contract is taken from the review, as the same object and
  // not as a copy.
  expect(film.getState().preflightContract).toBe(review?.song_contract);

  // The last section ends 0.9 seconds after the last cut at 24. It keeps that end, and the twelve
  // shots are still enough without a request.
  cutMap.changeSections(sectionsUntil(['outdoor', 8], ['cake', 12], ['party', SECONDS + 0.9]));
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(endsOf(film.getState().sections)).toEqual([8, 12, SECONDS + 0.9]);
  expect(film.getState().boardEdits.roundSlots).toHaveLength(12);
  expect(asked()).toEqual([]);
});

test('what is changed while a round is made stays, and its film follows', async () => {
  const { film, cutMap } = open(withBoard());
  const stop = cutMap.follow();
  // Made before the boundary moves, so it still carries the old sections with the border at 8.
  const round = { roundSlots: cutTo(usual, 'half').slots, roundSections: usual };
  cutMap.changeSections(moveBoundary(film.getState().sections, 0, 12.3));
  film.setState({ boardEdits: round });
  // The round that arrives does not pull the border back from 12 to 8.
  expect(endsOf(film.getState().sections)).toEqual([12, 16, SECONDS]);
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  // Twelve seconds of outdoor hold six shots of two seconds.
  expect(
    film.getState().boardEdits.roundSlots?.filter(({ section }) => section === 'outdoor'),
  ).toHaveLength(6);

  // Song and board change in a single write, so the sync has to notice the new music although a
  // round comes with it.
  film.setState({ songs: [songAt('/b.mp3')], boardEdits: { ...round, order: ['a'] } });
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(cutFor(film.getState())).toBe('/b.mp3');
  stop();
});

test('the last of several songs decides on the cuts', async () => {
  const { page, film, cutMap, asked } = open(withBoard());
  const { answers } = page;
  page.answers = (call) => {
    // Changes the songs while the first request is being answered, so that answer belongs to songs
    // the film no longer has.
    if (asked().length === 1) film.setState({ songs: [songAt('/a.mp3'), songAt('/b.mp3')] });
    return answers(call);
  };
  film.setState({ songs: [songAt('/b.mp3')] });
  // The overlapping calls share the work: one request for /b.mp3, whose answer is dropped, and one
  // for both songs. Separate runs would ask more often.
  const [one, other] = await Promise.all([0, 0].map(() => cutMap.syncSectionsToContract()));
  expect([one, other, asked().length]).toEqual([true, true, 2]);
  // Only the first song's path is read from the plan input, and in the final pair that is /a.mp3.
  expect(cutFor(film.getState())).toBe('/a.mp3');
});

test('sections too short for the board’s cuts get new ones, or the user is told', async () => {
  const { page, film, cutMap, asked } = open(withBoard());
  page.answers = () => new Response('{}', { status: 500 });
  // Cake gets 0.9 seconds and party one, both shorter than a shot of two seconds, so neither the
  // preflight contract nor the board's own cuts fit.
  cutMap.changeSections(sectionsUntil(['outdoor', 22.1], ['cake', 23], ['party', SECONDS]));
  expect(await cutMap.syncSectionsToContract()).toBe(false);
  expect(cutMap.state.getState().error).toBe('Couldn’t complete the check. Try again.');
  // One slot for each section, which fits however short the sections are.
  page.answers = ({ path, body }) =>
    path === ASK && {
      slots: body.sections.map((section: Section) => ({ ...section, section: section.id })),
      content_sections: body.sections,
    };
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(film.getState().boardEdits.roundSlots).toHaveLength(3);
  expect(cutMap.state.getState().error).toBe('');
  // One request for each sync; the failed one is not repeated by itself here.
  expect(asked()).toHaveLength(2);
});

test('another song is cut in the pattern of the old one, else anew, else the user is told', async () => {
  const { page, film, cutMap, asked } = open(withBoard());
  const error = () => cutMap.state.getState().error;
  film.setState({ songs: [songAt('/b.mp3')] });
  page.answers = ({ path, body }) => {
    if (path !== ASK) return undefined;
    // Only a request without slot kinds is accepted, and not before the third. The first sync
    // therefore fails in both attempts and the second succeeds in its last, the fourth request
    // overall.
    const isAllowed = Object.keys(body.slotKinds).length === 0 && page.bodies(ASK).length > 2;
    return isAllowed ? cutTo(body.sections) : new Response('{}', { status: 422 });
  };
  expect(await cutMap.syncSectionsToContract()).toBe(false);
  expect(error()).toBe(
    'The new music could not be timed yet. Check the section lengths and try again.',
  );
  // After the failure the board keeps the cuts of the old song.
  expect(cutFor(film.getState())).toBe('/a.mp3');

  expect(await cutMap.syncSectionsToContract()).toBe(true);
  // Each sync sends the old pattern first, where party starts with "half" as in the board's
  // contract, and then no pattern.
  expect(asked().map(({ song, slotKinds }) => [song, slotKinds.party?.[0]])).toEqual([
    ['b', 'half'],
    ['b', undefined],
    ['b', 'half'],
    ['b', undefined],
  ]);
  expect(error()).toBe('');
  expect(cutFor(film.getState())).toBe('/b.mp3');

  // A 503 is told as a missing connection and not as music that could not be timed.
  page.answers = () => new Response('{}', { status: 503 });
  film.setState({ songs: [songAt('/a.mp3')] });
  expect(await cutMap.syncSectionsToContract()).toBe(false);
  expect(error()).toMatch('No connection to Tovix.');

  // The drive with this one was away: its sections have nothing to do with it.
  film.setState({ songs: [songAt('/unheard.mp3')] });
  // The service still answers 503, but the missing analysis is what gets told, as no request could
  // help without one.
  expect(await cutMap.syncSectionsToContract()).toBe(false);
  expect(error()).toMatch('We couldn’t analyze this song.');
});

test('the sections of the board’s round become the film’s', () => {
  const { film, cutMap } = open(withBoard());
  const stop = cutMap.follow();
  const roundSections = sectionsUntil(['outdoor', 4], ['party', SECONDS]);
  const roundSlots = cutTo(roundSections).slots;
  film.setState({ boardEdits: { ...film.getState().boardEdits, roundSlots, roundSections } });
  // Read without waiting: the film's sections and contract follow within the same write to the
  // store.
  const { sections, review, preflightContract } = film.getState();
  expect(endsOf(sections)).toEqual([4, SECONDS]);
  expect(review?.song_contract?.slots).toEqual(roundSlots);
  // Review and preflight share one object, so the next request for a contract finds cuts that
  // match the round.
  expect(preflightContract).toBe(review?.song_contract);
  stop();
});

test('a round of which only its cuts are known is as long as the music that the film has by now', () => {
  const { film, cutMap } = open(withBoard());
  const stop = cutMap.follow();
  // Party ends at 48 here, twice the length of the film's music.
  const longer = sectionsUntil(['outdoor', 8], ['ceremony', 16], ['party', 2 * SECONDS]);
  const roundSlots = longer.map(({ id, start, end }) => ({
    ...{ section: id, start: Number(start), end: Number(end) },
  }));
  // No sections come with the round, so they have to be worked out from its slots.
  film.setState({ boardEdits: { roundSlots, order: ['a'] } });
  const { sections, boardEdits, review } = film.getState();
  // The last end is cut from 48 to 24, for the sections and for the slots, while the order of the
  // round is kept.
  expect(endsOf(sections)).toEqual([8, 16, SECONDS]);
  expect(boardEdits).toMatchObject({ order: ['a'], roundSlots: review?.song_contract?.slots });
  expect(boardEdits.roundSlots?.at(-1)?.end).toBe(SECONDS);
  stop();
});

test('other lengths of the sections are taken back on the board as one step', async () => {
  // The round names its sections, so the first undo step has borders at 8 to go back to.
  const board = { roundSlots: cutTo(usual, 'half').slots, roundSections: usual };
  const { film, changes, cutMap } = open({ ...withBoard(), boardEdits: board });
  const stop = cutMap.follow();
  // A step from before the resizes. It must survive when both of them are taken back.
  changes.edit((edits) => ({ ...edits, order: ['a'] }));
  cutMap.changeSections(moveBoundary(film.getState().sections, 0, 12.3));
  await cutMap.syncSectionsToContract();
  expect(endsOf(film.getState().sections)).toEqual([12, 16, SECONDS]);
  cutMap.changeSections(moveBoundary(film.getState().sections, 0, 4));
  await cutMap.syncSectionsToContract();
  expect(endsOf(film.getState().sections)).toEqual([4, 16, SECONDS]);
  // One undo for each resize: from 4 to 12, then from 12 to 8.
  changes.undo();
  expect(endsOf(film.getState().sections)).toEqual([12, 16, SECONDS]);
  changes.undo();
  expect(endsOf(film.getState().sections)).toEqual([8, 16, SECONDS]);
  expect(film.getState().boardEdits.order).toEqual(['a']);
  // A sync after the undo finds cuts that fit and does not bring the resize back.
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(endsOf(film.getState().sections)).toEqual([8, 16, SECONDS]);
  stop();
});

test('what is done while the cuts for other songs are awaited is taken back before them', async () => {
  const { film, changes, cutMap } = open(withBoard());
  const cuts = cutTo(usual, 'half');
  // The round names its songs. Without them the cuts for other music would not be noted as a step,
  // and the old song could not come back.
  film.setState({ boardEdits: { roundSlots: cuts.slots, roundSongs: film.getState().songs } });
  const stop = cutMap.follow();
  const arrange = (...order: string[]) => changes.edit((edits) => ({ ...edits, order }));
  const shown = () => [film.getState().songs[0]?.path, film.getState().boardEdits.order];
  arrange('a');
  await settle();
  film.setState({ songs: [songAt('/b.mp3')] });
  // Not awaited yet, so the orders "b" and "c" are set while the new cuts are on their way.
  const cut = cutMap.syncSectionsToContract();
  arrange('b');
  await settle();
  arrange('c');
  expect(await cut).toBe(true);
  expect(film.getState().boardEdits.hasNewCuts).toBe(true);

  // The cuts arrived after "b" and "c" but lie below them in the history: two undos take back the
  // orders while /b.mp3 stays, and only the third brings /a.mp3 back.
  changes.undo();
  expect(shown()).toEqual(['/b.mp3', ['b']]);
  changes.undo();
  expect(shown()).toEqual(['/b.mp3', ['a']]);
  changes.undo();
  expect(shown()).toEqual(['/a.mp3', ['a']]);
  // Redo brings the new song back with the order from before "b".
  changes.redo();
  expect(shown()).toEqual(['/b.mp3', ['a']]);
  stop();
});

test('the cuts for a song that was exported anew to its own file are no step to take back', async () => {
  const { film, changes, cutMap } = open(withBoard());
  // Same path, but another modification time, as when a file is written over.
  const songs = (mtimeMs: number) => [{ ...songAt('/a.mp3'), file: { size: 1, mtimeMs } }];
  const cuts = cutTo(usual, 'half');
  film.setState({ boardEdits: { roundSlots: cuts.slots, roundSongs: songs(1), order: ['a'] } });
  changes.edit((edits) => ({ ...edits, order: ['b'] }));
  // The revision changes too, so the plan input no longer matches and the board is cut anew.
  film.setState({ songs: songs(2).map((song) => ({ ...song, selectionRevision: 1 })) });
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(film.getState().boardEdits.roundSongs).toMatchObject(songs(2));
  // A single undo reaches the order, so the new cuts left no step in between; going back to them
  // would mean a file that is gone.
  changes.undo();
  expect(film.getState().boardEdits.order).toEqual(['a']);
});

test('a round of an earlier version takes the songs that it was cut to with it', async () => {
  // The distance between the two beats tells the contracts apart: 0.6 seconds at 100 a minute, 0.5
  // at 120. The cuts themselves are the same.
  const heardAt = (bpm: number) => ({ ...cutTo(usual), music_analysis: { beats: [0, 60 / bpm] } });
  const [own, newer] = [heardAt(100), heardAt(120)];
  // The workspace has a contract but no list of songs, so the songs have to be added before the
  // film moves on to others.
  const boardWorkspace = { roundSlots: own.slots, roundContract: own, roundSections: usual };
  const round = { round: 1, moviePath: '/1.mp4', picks: [], total: SECONDS, boardWorkspace };
  const { page, film, cutMap } = open({
    ...{ review: { tovix_edit: {}, song_contract: own }, drafts: [{ ...round, createdAt: '' }] },
    boardEdits: { ...boardWorkspace, activeRoundPath: '/1.mp4' },
  });
  page.answers = ({ path }) => (path === ASK ? newer : undefined);
  const stop = cutMap.follow();
  film.setState({ songs: [songAt('/b.mp3')] });
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  expect(film.getState().boardEdits.roundSongs).toMatchObject([{ path: '/b.mp3' }]);

  // Read from the film after the song has changed, not from the round above, so it holds whatever
  // was noted for it meanwhile.
  const [made] = film.getState().drafts;
  film.setState({ boardEdits: { ...made?.boardWorkspace, activeRoundPath: '/1.mp4' } });
  const { songs, review } = film.getState();
  // Opening the round brings back the song it was cut to, together with that song's beats.
  expect(songs).toMatchObject([{ path: '/a.mp3' }]);
  expect(review?.song_contract?.music_analysis).toEqual(own.music_analysis);
  stop();
});

test('edits from the time of another song get the cuts of the one that plays now', () => {
  const heardAt = (bpm: number) => ({ ...cutTo(usual), music_analysis: { beats: [0, 60 / bpm] } });
  const [before, now] = [heardAt(100), heardAt(120)];
  const { film, cutMap } = open({ ...withBoard(), review: { tovix_edit: {}, song_contract: now } });
  const stop = cutMap.follow();
  // Five slots instead of twelve make the old cuts easy to tell from the current ones.
  const roundSlots = before.slots.slice(0, 5);
  film.setState({ boardEdits: { order: ['a'], roundSlots, roundContract: before } });
  const { boardEdits, review } = film.getState();
  expect(boardEdits).toMatchObject({ order: ['a'], roundSlots: now.slots });
  // The old slots stay as the starting point of the resize, so what was placed in them can be
  // carried to the new cuts.
  expect(boardEdits.resizeFromSlots).toEqual(roundSlots);
  expect(review?.song_contract?.music_analysis).toEqual(now.music_analysis);
  stop();
});

test('to look at a round of an earlier version does not tie it to the songs of today', () => {
  const heardAt = (bpm: number) => ({ ...cutTo(usual), music_analysis: { beats: [0, 60 / bpm] } });
  const [before, now] = [heardAt(100), heardAt(120)];
  // The first round was cut at 100 beats a minute and the last at 120, which is what the film has
  // now. Neither names its songs.
  const [old, last] = [before, now].map(
    (contract, index): DraftRound => ({
      ...{ round: index, moviePath: `/${index}.mp4`, picks: [], total: SECONDS, createdAt: '' },
      boardWorkspace: { roundSlots: contract.slots.slice(0, 5), roundContract: contract },
    }),
  ) as [DraftRound, DraftRound];
  const { film, changes, cutMap } = open({
    ...{ review: { tovix_edit: {}, song_contract: now }, drafts: [old, last] },
    boardEdits: { ...last.boardWorkspace, activeRoundPath: last.moviePath },
  });
  const stop = cutMap.follow();
  // Switches as an edit on the board, the way that leaves a step and stores the workspace of the
  // round that is left.
  const show = (round: DraftRound) => {
    const { drafts, review } = film.getState();
    changes.edit((edits) => switchRoundWorkspace(edits, round, drafts, review));
    return film.getState().boardEdits;
  };
  expect(show(old).roundSlots).toEqual(now.slots);
  // The old round was shown with today's cuts, yet it is stored exactly as it was, without songs.
  expect(show(last).roundWorkspaces?.[old.moviePath]).toEqual(old.boardWorkspace);
  show(old);
  changes.edit((edits) => ({ ...edits, order: ['a'] }));
  const changed = show(last).roundWorkspaces?.[old.moviePath];
  // Once it is edited it does belong to the songs of today, so they are stored with it.
  expect(changed).toMatchObject({ order: ['a'], roundSongs: film.getState().songs });
  stop();
});

test('a song keeps its volume and fades while rounds with other songs are looked at', async () => {
  const roundOf = (number: number, song: string, order: string[]) => ({
    ...{ round: number, moviePath: `/${number}.mp4`, picks: [], total: SECONDS, createdAt: '' },
    boardWorkspace: { roundSlots: cutTo(usual).slots, roundSongs: [songAt(song)], order },
  });
  // Rounds 2 and 3 use the same song at its default volume, round 1 another one.
  const drafts = [roundOf(1, '/b.mp3', ['b']), roundOf(2, '/a.mp3', []), roundOf(3, '/a.mp3', [])];
  const { film, changes, cutMap } = open({
    ...{ ...withBoard(), drafts },
    boardEdits: { ...drafts[2]?.boardWorkspace, activeRoundPath: '/3.mp4' },
  });
  const stop = cutMap.follow();
  const show = async (number: number) => {
    // The wait lets earlier changes settle first, so each switch can be undone by itself.
    await settle();
    const { drafts: rounds, review } = film.getState();
    const round = rounds[number - 1] as DraftRound;
    changes.edit((edits) => switchRoundWorkspace(edits, round, rounds, review));
    return film.getState().songs;
  };
  const softer = [{ ...songAt('/a.mp3'), volume: 0.5, fadeOut: 3 }];
  film.setState({ songs: softer });
  expect(await show(1)).toMatchObject([{ path: '/b.mp3' }]);
  // The round's own copy of the song has the default volume; the settings last made in the film
  // win over it.
  expect(await show(2)).toEqual(softer);
  expect(await show(3)).toEqual(softer);
  // Back from round 3 over round 2 to round 1, which plays /b.mp3. One more undo reaches the
  // start, with the softer song.
  for (const _step of [2, 1]) changes.undo();
  expect(film.getState().songs).toMatchObject([{ path: '/b.mp3' }]);
  changes.undo();
  expect(film.getState().songs).toEqual(softer);
  stop();
});

test('a section’s border that moved within a shot stays there while another round is looked at', async () => {
  const round = (end: number) => ({
    ...{ roundSlots: cutTo(usual).slots, roundSongs: [songAt('/a.mp3')] },
    roundSections: moveBoundary(usual, 0, end),
  });
  const { film, changes, cutMap } = open({ ...withBoard(), boardEdits: round(8) });
  const stop = cutMap.follow();
  // Without a preflight contract nothing moves the border to a cut, so 8.4 stays inside the shot
  // from 8 to 10.
  film.setState({ preflightContract: null });
  cutMap.changeSections(moveBoundary(usual, 0, 8.4));
  expect(await cutMap.syncSectionsToContract()).toBe(true);
  // Holds the border at 8.4 only because the sync wrote the sections into the round although no
  // cut changed.
  const { boardEdits: left } = film.getState();
  // Another round moves the film's border to 6 in between; without the stored borders 8.4 would be
  // lost on the way back.
  film.setState({ boardEdits: round(6) });
  film.setState({ boardEdits: left });
  expect(endsOf(film.getState().sections)).toEqual([8.4, 16, SECONDS]);
  // The move within the shot was a step of its own, so one undo returns it to 8.
  changes.undo();
  expect(endsOf(film.getState().sections)).toEqual([8, 16, SECONDS]);
  stop();
});
