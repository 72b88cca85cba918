/*
 * Takes revisions through a whole board: notes are written, Generate sends them to a stubbed
 * service, the answer is laid over the planned shots, and the film is rendered by a stand that the
 * tests finish themselves. The tests look at the cuts asked for, the rounds, the shots on the
 * board, Storage and the notes that remain. Several of them act at the moment the service accepts,
 * to check what happens to edits and notes made during the wait. The last one calls the submitting
 * function alone, with a faked clock. The stubs are set anew before each test, so answers and
 * requests don't carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { normalizeColor } from '../../../common/picture/color-grade.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { memoryKeeper, openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { reportHeading } from '../../kit/notes/model/notes.ts';
import { rotateShot } from '../edits/rotate-shot.ts';
import {
  arePending,
  type RevisionChange,
  type RevisionRequest,
  sentNotes,
} from '../model/revisions.ts';
import { keepNotes } from './kept-notes.ts';
import { submitRoundRevision } from './submit-revision.ts';

let renders: ReturnType<typeof openRenders>;
/** What the service answers, one after the other; the last one stays. */
let answers: (object | number)[];
/**
 * The body of each POST in order, so its length also tells how many revisions were asked for.
 */
let asked: RevisionRequest[];

beforeEach(() => {
  renders = openRenders();
  vi.stubGlobal('navigator', { platform: 'Linux', userAgent: 'test' });
  vi.stubGlobal('cancelAnimationFrame', () => {});
  answers = [];
  asked = [];
  // A POST is recorded and always gets the id r1. Any other request takes the next answer: an
  // object is the state of the job, 0 a broken connection, and another number the status of a
  // refusal.
  vi.stubGlobal('fetch', async (_url: string, { method, body }: RequestInit) => {
    if (method === 'POST') {
      asked.push(JSON.parse(String(body)));
      return new Response('{"id":"r1"}');
    }
    // The last answer is not taken away, so a single queued state can be given for as long as the
    // job is asked about.
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (typeof answer !== 'number') {
      // Puts a revisionId in front of the first "changes", which `$&` writes back. After one POST
      // it is of_1, after two of_2; an answer without changes, such as a queued one, is left as it
      // is.
      const text = JSON.stringify(answer).replace(
        '"changes"',
        `"revisionId":"of_${asked.length}",$&`,
      );
      return new Response(text);
    }
    if (answer === 0) throw new TypeError('Failed to fetch');
    return new Response('{"detail":"Not yours."}', { status: answer });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const wish = (id: string, status = 'applied', reason = '') => ({
  ...{ id, request: `Wish ${id}`, status, reason },
});
const done = (changes: RevisionChange[], ...results: object[]) => ({
  status: 'done',
  result: { changes, results },
});
/**
 * Slots count from 0 and start is a position in B1.mp4: toB1(1, 7) puts B1.mp4 from 7 into the
 * second place of the film.
 */
const toB1 = (slot: number, start: number): RevisionChange => ({
  ...{ file: 'B1.mp4', slot, start, rotation: null },
});

const LIVE = { event_at: 2.5, safe_start: 0, safe_end: 30 };

/** A film with its first round, whose shots are heard. */
const openRound = async () => {
  const review = smallReview();
  const selections = review.selections?.map((row) => ({ ...row, live_audio: LIVE }));
  const opened = openBoard({ review: { ...review, selections } });
  await settle();
  await renders.asked[0]?.finish('/round1.mp4');
  const { board } = opened;
  // Writes the text, keeping the other notes, starts Generate and finishes the film if one was
  // asked for. The outcome is awaited last, since a successful build cannot end before its film is
  // finished.
  const revise = async (text: string, path = '/revised.mp4') => {
    board.revisions.write({ ...board.revisions.state.getState().notes, text });
    const { length: before } = renders.asked;
    let isOver = false;
    // Marks the end for success and failure alike. A revision that is refused never asks for a
    // film, and the loop below would otherwise go on without end.
    const built = board.build.generate().finally(() => {
      isOver = true;
    });
    while (!isOver && renders.asked.length === before) await settle();
    // Undefined when the build ended without a film; nothing is finished then, and only the
    // outcome counts.
    const request = renders.asked[before];
    await request?.finish(path);
    return { outcome: await built, request };
  };
  return { ...opened, revise };
};

test('a revision changes the film that the board shows, and what was not done remains to be read', async () => {
  const { board, film, paths, revise } = await openRound();
  const isWarm = normalizeColor({ temperature: 40 });
  board.edit((edits) => ({
    ...edits,
    order: ['A1@6', 'A2@1', 'B1@3'],
    substitutions: { 1: 101 },
    shotRotations: { '["B1.mp4","3.000"]': 90 },
    shotColors: { '["A1.mp4","6.000"]': isWarm, '["A2.mp4","1.000"]': isWarm },
  }));
  const unmet = wish('b', 'not_applied', 'No such clip.');
  // One wish is met and one is not. The change goes to slot 1, which holds A2.mp4 after the
  // reordering above, so the warm colour and the sound of that shot must not pass to B1.mp4.
  answers = [done([toB1(1, 7)], wish('a'), unmet)];
  const { outcome, request } = await revise('Another second shot');
  expect(outcome).toEqual({ ok: true, path: '/revised.mp4' });
  expect(asked[0]).toMatchObject({
    jobId: 'job_1',
    notes: 'Another second shot',
    images: [],
    baseline: [{ file: 'A1.mp4', liveAudio: true }, { file: 'A2.mp4' }, { file: 'B1.mp4' }],
  });
  expect(request?.cuts).toMatchObject([
    { file: '/day/A1.mp4', start: 6.5, color: isWarm },
    // The new shot has neither the old one's sound nor its colours.
    { file: '/day/B1.mp4', start: 7, color: undefined },
    { file: '/day/B1.mp4', start: 3, rotation: 90 },
  ]);
  // All three shots had sound at first. Of the film's cuts only A1.mp4 brings it along here; the
  // exchanged shot has its sound set to null.
  expect(request?.liveAudio?.map(({ path }) => path)).toEqual(['/day/A1.mp4']);
  expect(film.getState().drafts[1]).toMatchObject({
    picks: [{}, { liveAudio: null }, {}],
    corrections: { revisionId: 'of_1' },
  });
  const shown = board.shown.getState().entries.map(({ rawRow }) => [rawRow.file, rawRow.start]);
  expect(shown).toEqual([
    ['A1.mp4', 6],
    ['B1.mp4', 7],
    ['B1.mp4', 3],
  ]);
  // The text was sent unchanged, so it is cleared once the round is there, and of the results only
  // the unmet wish is left.
  expect(board.revisions.state.getState().notes).toEqual({
    text: '',
    images: [],
    results: [unmet],
  });
  // The revised round and its edits are one step in the history, so a single undo leads back to
  // the first film.
  board.undo();
  expect(paths()).toEqual(['/round1.mp4']);
});

test('a shot that is exchanged in words lies in Storage afterwards, and the new one only in the film', async () => {
  const { board, film, revise } = await openRound();
  // Once shots were moved by hand, reserves are those that lie there.
  board.edit((edits) => ({ ...edits, reserveShelves: { preparation: [], outdoor: [] } }));
  const stored = () =>
    film.getState().boardEdits.brollSession?.batch.map((clip) => [clip.file, clip.start_in_file]);
  answers = [done([toB1(1, 7)], wish('a'))];
  await revise('Another second shot');
  expect(stored()).toContainEqual(['/day/A2.mp4', 1]);
  // Goes back to the shot that the first revision took out. A2.mp4 has to leave Storage as it
  // enters the film, and B1.mp4 from 7 takes its way there.
  answers = [done([{ file: 'A2.mp4', slot: 1, start: 1, rotation: null }], wish('b'))];
  await revise('The old one again', '/again.mp4');
  expect(stored()).toContainEqual(['/day/B1.mp4', 7]);
  expect(stored()).not.toContainEqual(['/day/A2.mp4', 1]);
});

test('a revised shot that was moved by hand stays on the board when its old place is revised', async () => {
  const { board, revise } = await openRound();
  answers = [done([toB1(0, 7)], wish('a'))];
  await revise('Another first shot');
  // Swaps the first two shots, so the starts go from 7, 1, 3 to 1, 7, 3. The next change to slot 0
  // then meets A2.mp4 and not the shot that was revised before, which gives 9, 7, 3.
  board.edit((edits) => {
    const [first = '', second = '', ...rest] = edits.order ?? [];
    return { ...edits, order: [second, first, ...rest] };
  });
  answers = [done([toB1(0, 9)], wish('b'))];
  const { request } = await revise('Another first shot again', '/again.mp4');
  expect(request?.cuts.map(({ start }) => start)).toEqual([9, 7, 3]);
  expect(board.shown.getState().entries.map(({ rawRow }) => rawRow.start)).toEqual([9, 7, 3]);
});

test('what is changed by hand while a film is revised stays, and the revision comes into all other shots', async () => {
  const { board, film, revise } = await openRound();
  answers = [done([toB1(0, 7), toB1(1, 9)], wish('a'))];
  // Runs once the service has the notes but before its answer is applied. It unsubscribes first,
  // so that later changes of the state don't repeat the edits.
  const stop = board.revisions.state.subscribe(({ isAccepted }) => {
    if (!isAccepted) return;
    stop();
    // Turning the second shot by hand makes it the editor's own. The change to slot 1 must give
    // way to it, while the one to slot 0 still comes in.
    board.edit(rotateShot('["A2.mp4","1.000"]', null));
    const reserveShelves = { preparation: [], outdoor: [] };
    board.edit((edits) => ({ ...edits, excluded: ['B1@3'], reserveShelves }));
  });
  await revise('Other shots in the preparation');
  const shots = () =>
    board.shown.getState().entries.map(({ rawRow }) => [rawRow.file, rawRow.start]);
  expect(shots()).toEqual([
    ['B1.mp4', 7],
    ['A2.mp4', 1],
    ['B1.mp4', 3],
  ]);
  const { excluded, shotRotations, brollSession } = film.getState().boardEdits;
  expect([excluded, shotRotations]).toEqual([['B1@3'], { '["A2.mp4","1.000"]': 90 }]);
  const stored = brollSession?.batch.map((clip) => [clip.file, clip.start_in_file]);
  // The first shot did give way to the revision, so it has to lie in Storage and not vanish.
  expect(stored).toContainEqual(['/day/A1.mp4', 2]);
  board.undo();
  expect(shots()[0]).toEqual(['A1.mp4', 2]);
});

test('a shot that was chosen by hand while a film is revised is not there twice', async () => {
  const { board, revise } = await openRound();
  answers = [done([toB1(0, 7), toB1(1, 9)], wish('a'))];
  const stop = board.revisions.state.subscribe(({ isAccepted }) => {
    if (!isAccepted) return;
    stop();
    // The very clip that the revision wants in slot 0, put by hand into the other section in place
    // of B1@3.
    const own = { file: 'B1.mp4', start: 7, end: 9, section_id: 'outdoor', section_rank: -5 };
    board.edit((edits) => ({
      ...edits,
      ...{ removed: ['B1@3'], added: ['own'], addedRows: { own: { ...own, key: 'own' } } },
    }));
  });
  await revise('Other shots in the preparation');
  const shots = board.shown.getState().entries.map(({ rawRow }) => [rawRow.file, rawRow.start]);
  // Slot 0 keeps A1.mp4, because its replacement is already on the board; slot 1 takes B1.mp4 from
  // 9 as asked.
  expect(shots).toEqual([
    ['A1.mp4', 2],
    ['B1.mp4', 9],
    ['B1.mp4', 7],
  ]);
});

test('a board with shots missing is not revised: the film would have others than it shows', async () => {
  const { board, revise } = await openRound();
  board.edit((edits) => ({ ...edits, removed: ['B1@3'] }));
  expect((await revise('Another second shot')).outcome).toEqual({
    ok: false,
    error: 'Choose 1 more shot before Generate',
  });
  // The refusal has to come before anything is sent, and the notes stay pending for the next
  // Generate.
  expect(asked).toEqual([]);
  expect(board.revisions.arePending()).toBe(true);
});

test('the board shows the shots of the last revision, not those of an earlier one', async () => {
  const { board, revise } = await openRound();
  answers = [done([toB1(0, 7)], wish('a'))];
  await revise('Another first shot');
  // Both revisions change slot 0, so the board has to prefer 9 from the later round to 7 from the
  // earlier one.
  answers = [done([toB1(0, 9)], wish('a'))];
  await revise('Yet another', '/revised-again.mp4');
  const shots = board.shown.getState().entries.map(({ rawRow }) => [rawRow.file, rawRow.start]);
  expect(shots[0]).toEqual(['B1.mp4', 9]);
});

test('wishes that cannot be met are told, and sent again only when they change', async () => {
  const { board, paths, revise } = await openRound();
  answers = [done([], wish('a', 'not_applied', 'No footage.'))];
  // A shot is chosen for colouring beforehand, to see that this choice is dropped when the notes
  // open with the refusal.
  board.colors.state.setState({ shot: 'A1@2' });
  const { outcome } = await revise('More snow');
  expect(board.colors.state.getState().shot).toBeNull();
  expect(outcome).toEqual({ ok: false, error: 'No changes could be applied.' });
  expect(board.revisions.state.getState()).toMatchObject({
    isOpen: true,
    isAccepted: false,
    notes: { text: 'More snow', results: [{ reason: 'No footage.' }] },
  });
  // The refused notes are stored as `applied`, so unchanged they count as dealt with. One more
  // character, as in "More snow!", makes them pending again.
  expect(board.revisions.arePending()).toBe(false);
  const heading = () => reportHeading(board.revisions.state.getState().notes);
  expect(heading()).toBe('No changes applied:');
  board.revisions.write({ ...board.revisions.state.getState().notes, text: 'More snow!' });
  expect(board.revisions.arePending()).toBe(true);
  expect(paths()).toEqual(['/round1.mp4']);
  // One wish met is enough for a round; the other only changes the heading of the report.
  answers = [done([toB1(0, 7)], wish('a'), wish('b', 'not_applied'))];
  await revise('Another first shot, and snow');
  expect(heading()).toBe('Changes applied, except:');
});

test('who writes before the notes are read goes on with those of before', () => {
  const keeper = memoryKeeper();
  keepNotes(keeper, 'job_1').set({ text: 'Less snow', images: [] });
  const { revisions } = openBoard({}, { keeper }).board;
  // Called at once, without waiting for the notes to load. `show` reads them itself, so the first
  // letter typed doesn't replace them with empty ones.
  revisions.show(true);
  expect(revisions.state.getState().notes.text).toBe('Less snow');
});

test('typing after a refusal reads no picture', () => {
  const read = vi.fn(() => 'data:image/png,a');
  // A getter in place of plain data, so that each access to the picture can be counted.
  const picture = Object.defineProperty({ name: 'a.png', data: '' }, 'data', {
    get: read,
    enumerable: true,
  });
  const notes = { text: 'Snow', images: [picture] };
  const refused = { ...notes, applied: sentNotes(notes) };
  expect(arePending(refused)).toBe(false);
  expect(arePending({ ...refused, images: [picture, picture] })).toBe(true);
  // Comparing the notes above may read the data, so the count starts afresh before the case that
  // matters: a changed text must settle the question alone.
  read.mockClear();
  expect(arePending({ ...refused, text: 'Snow!' })).toBe(true);
  expect(read).not.toHaveBeenCalled();
});

test('a revision that fails leaves the round and its notes, and goes on when asked again', async () => {
  const { board, paths, revise } = await openRound();
  answers = [{ status: 'failed', message: 'Too much snow.' }];
  expect((await revise('Less snow')).outcome).toEqual({ ok: false, error: 'Too much snow.' });
  expect(board.build.state.getState()).toMatchObject({
    status: null,
    error: { message: 'Too much snow.' },
  });
  expect([paths(), board.revisions.arePending()]).toEqual([['/round1.mp4'], true]);
  answers = [done([toB1(0, 7)], wish('a'))];
  await revise('Less snow');
  // The repeated request has to equal the first, as the service can only resume a revision for the
  // same wishes and the same round.
  expect(asked[1]).toEqual(asked[0]);
  expect(paths()).toEqual(['/round1.mp4', '/revised.mp4']);
});

test.each([
  ['a round', [toB1(0, 7)], 'applied'],
  ['no round', [], 'not_applied'],
])('what is written while the notes become %s is not lost', async (_case, changes, status) => {
  const { board, revise } = await openRound();
  answers = [done(changes, wish('a', status))];
  // The new text arrives after the old one was sent. With a round, `settle` finds that the notes
  // differ from those sent and keeps them; without one, they are stored beside the old sent notes
  // and so stay pending.
  const stop = board.revisions.state.subscribe(({ isAccepted }) => {
    if (!isAccepted) return;
    stop();
    board.revisions.write({ text: 'Less snow. More sun.', images: [] });
  });
  await revise('Less snow');
  expect(board.revisions.state.getState().notes.text).toBe('Less snow. More sun.');
  expect(board.revisions.arePending()).toBe(true);
});

test('who leaves the film while it is revised finds the notes again', async () => {
  const { board, close, revise } = await openRound();
  answers = [done([toB1(0, 7)], wish('a'))];
  // Not awaited yet, so the film is left while its revision is under way. The answer holds a
  // change that could be applied and would otherwise use up the notes.
  const revising = revise('Less snow');
  close();
  await revising;
  expect(board.revisions.arePending()).toBe(true);
});

// The film has three shots, so slots 0 to 2 exist and 3 is just past the end. In the first case
// each change would be valid alone; only the pair is refused.
test.each<[string, RevisionChange[]]>([
  ['a place twice', [toB1(0, 1), toB1(0, 2)]],
  ['a place that is not there', [toB1(3, 1)]],
  ['an unknown clip', [{ ...toB1(0, 1), file: 'C9.mp4' }]],
  ['a start before the clip', [toB1(0, -1)]],
])('changes with %s change nothing', async (_case, changes) => {
  const { paths, revise } = await openRound();
  answers = [done(changes, wish('a'))];
  expect((await revise('Other shots')).outcome).toEqual({
    ok: false,
    error: 'The changes could not be restored. Your round is unchanged.',
  });
  expect(paths()).toEqual(['/round1.mp4']);
});

const request: RevisionRequest = { jobId: 'job_1', baseline: [], notes: 'Shorter', images: [] };

// The first question comes at once and the next ones 4 seconds apart. Four answers therefore end
// at 12,000 ms, a 404 as the second one at 4000, and an endless queue at the limit of one hour.
test.each<[string, (object | number)[], number, string]>([
  ['passing failures', [0, 503, { status: 'queued' }, done([], wish('a'))], 12_000, 'of_1'],
  ['a revision of somebody else', [500, 404], 4000, 'Not yours.'],
  ['a revision without end', [{ status: 'queued' }], 3_600_000, 'Changes are still being prepared'],
])('who waits for %s hears of it', async (_case, sent, milliseconds, outcome) => {
  vi.useFakeTimers();
  answers = sent;
  const heard: string[] = [];
  // Success gives the id and failure the message, both in one list, so each case is checked in the
  // same way.
  submitRoundRevision(request, () => {}).then(
    ({ revisionId }) => heard.push(revisionId),
    ({ message }) => heard.push(message),
  );
  // Nothing may be heard one millisecond early, which pins the end of the wait to the exact time.
  await vi.advanceTimersByTimeAsync(milliseconds - 1);
  expect(heard).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(heard).toEqual([expect.stringContaining(outcome)]);
});
