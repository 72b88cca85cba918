/*
 * Drives a film's store through edits, steps and faults, and checks what the service receives and
 * what stays in the queue. Changes go into the store, the followers subscribed to it react, and
 * the outcome is read from the request bodies of the page or from a list in memory. The clock is
 * faked, so a pause ends only when a test advances the time. A follower has to be started before
 * the changes that it should notice.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { createFirstRound } from '../../film/first-round.ts';
import { createFeedbackQueue } from '../../film/queues/feedback-queue.ts';
import { type BoardUsageEvent, createUsageQueue } from '../../film/queues/usage-queue.ts';
import { restoreFilm } from '../../film/record.ts';
import { useSession } from '../../service/session.ts';
import type { BoardFeedback } from '../model/board-feedback.ts';
import { createProposalFeedback } from './proposal-feedback.ts';
import { createUsage } from './usage.ts';

let page: CloudPage;
let events: EventTarget;

beforeEach(() => {
  vi.useFakeTimers();
  page = openCloudPage();
  events = new EventTarget();
  // Listeners added to the window land on this target, so a test can raise a page fault by
  // dispatching on it.
  Object.assign(window, { addEventListener: events.addEventListener.bind(events) });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Each call holds its own entries, so queues built on separate lists share nothing.
 */
const memoryList = <Entry>() => {
  let entries: Entry[] = [];
  return {
    read: () => entries,
    write: (next: Entry[]) => {
      entries = next;
    },
  };
};

/**
 * Starts without edits, which is why following it sends nothing; whatever a caller passes in wins
 * over the defaults.
 */
const openProposal = (changes: Partial<FlowState> = {}) =>
  createStore<FlowState>(() => ({
    ...restoreFilm({ review: smallReview(), cloudJobId: 'job_1', stepIndex: 4 }),
    boardEdits: {},
    ...changes,
  }));

const told = () =>
  page
    .bodies('/jobs/job_1/board-feedback')
    .map(({ accepted, clientRevision, finalOrder }: BoardFeedback) => [
      ...[accepted, clientRevision, finalOrder[0]],
    ]);

test('the service hears of edits once they pause, and of a film at once', async () => {
  const film = openProposal();
  const queue = createFeedbackQueue(memoryList());
  const feedback = createProposalFeedback(film, queue);
  const close = feedback.follow();
  const edit = (order: string[]) => film.setState({ boardEdits: { order } });
  // Opening a film starts no timer, so well over the 900 ms pause goes by in silence.
  await vi.advanceTimersByTimeAsync(2000);
  expect(told()).toEqual([]);
  edit(['A2@1']);
  await vi.advanceTimersByTimeAsync(500);
  // The second edit restarts the pause: 500 ms after the first, a full 900 ms has to pass again,
  // and one draft with revision 2 stands for both edits.
  edit(['B1@3']);
  await vi.advanceTimersByTimeAsync(899);
  expect(told()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(told()).toEqual([[false, 2, 'B1@3']]);
  // Accepting waits for no pause and leaves the revision at 2. The cuts come from the argument:
  // the store still has B1@3 first, yet A2@1 is told.
  feedback.accept([], { order: ['A2@1'] });
  await vi.advanceTimersByTimeAsync(0);
  expect(told()[1]).toEqual([true, 2, 'A2@1']);
  // What is edited just before the film is left goes out at the next start.
  edit(['A1@2']);
  // Closing inside the pause puts the draft into the queue without sending it, so the service
  // still has two bodies while revision 3 is pending.
  close();
  await vi.advanceTimersByTimeAsync(2000);
  expect(told()).toHaveLength(2);
  expect(queue.readPendingFeedback()).toMatchObject([{ payload: { clientRevision: 3 } }]);

  // Another film is made of the same footage: nobody has edited that one.
  const again = createProposalFeedback(film, queue);
  // The store still holds an edited order, so following starts a timer at once; the change of job
  // below has to cancel it.
  again.follow();
  // Losing the job resets the revision to 0, although the edits change in the same step. The new
  // job then arrives with the same edits object, which counts as no edit.
  film.setState({ cloudJobId: null, review: null, boardEdits: {} });
  film.setState({ cloudJobId: 'job_2', review: smallReview() });
  await vi.advanceTimersByTimeAsync(2000);
  expect(again.revision()).toBe(0);
  expect(page.bodies('/jobs/job_2/board-feedback')).toEqual([]);
});

test('a session on the board tells what was done, a slider once, and how it ended', async () => {
  const film = openProposal();
  const firstRound = createFirstRound(film);
  const queue = createUsageQueue(memoryList<BoardUsageEvent>());
  const usage = createUsage({ film, firstRound, queue, revision: () => 0 });
  const names = () => queue.readPendingUsage().map(({ name }) => name);
  const close = usage.follow();
  // Thirty moves of one slider count as a single board_change; the added shot after them makes the
  // second.
  for (let move = 0; move < 30; move++)
    film.setState({ boardEdits: { shotSpeeds: { shot: move } } });
  film.setState({ boardEdits: { added: ['A1@6'] } });
  film.setState({ stepIndex: 3 });
  events.dispatchEvent(Object.assign(new Event('error'), { error: new Error('Oh') }));
  firstRound.settled({ boardIdentity: 'job_1', ok: false, error: 'Full' });
  firstRound.retry();
  expect(names()).toEqual([
    'board_session_start',
    'step_view',
    'board_change',
    'board_change',
    'step_view',
    'client_error',
    'round_render_error',
    'round_render_retry',
  ]);
  // The service now refuses requests, and the closing event can still be read from the queue.
  page.answers = () => new Response('{}', { status: 500 });
  close();
  await vi.advanceTimersByTimeAsync(0);
  expect(names().at(-1)).toBe('board_session_end');

  // Nobody is signed in: nothing is written down.
  useSession.setState({ tokens: null });
  // Counted after signing out, so that only what following and tracking would add could change the
  // number.
  const before = names().length;
  usage.follow();
  usage.track('round_play');
  expect(names()).toHaveLength(before);
});

test('a fault of the page is told once, however many films are open', () => {
  const queue = createUsageQueue(memoryList<BoardUsageEvent>());
  const openFilm = () => {
    const film = openProposal();
    return createUsage({ film, firstRound: createFirstRound(film), queue, revision: () => 0 });
  };
  // Both films follow before the fault is raised and write to one queue, so a fault told by each
  // would show up twice.
  const closes = [openFilm().follow(), openFilm().follow()];
  events.dispatchEvent(Object.assign(new Event('error'), { error: new Error('Oh') }));
  const faults = queue.readPendingUsage().filter(({ name }) => name === 'client_error');
  expect(faults).toHaveLength(1);
  for (const close of closes) close();
});
