/*
 * Drives the board's usage tracker over a queue kept in memory, with fake timers deciding when a
 * batch leaves. The bodies sent to one path show what was delivered, while the queue shows what is
 * still pending. The cases cover when a batch goes, what becomes of events after a failed send,
 * and how far the details of an event are cut down.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { type BoardUsageEvent, createUsageQueue } from '../../film/queues/usage-queue.ts';
import { createBoardUsageTracker } from './usage-tracker.ts';

const PATH = '/jobs/job_1/board-usage';

let page: CloudPage;

beforeEach(() => {
  vi.useFakeTimers();
  page = openCloudPage();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const openTracker = () => {
  // The queue's storage is this variable, so each opened tracker starts with nothing pending.
  let events: BoardUsageEvent[] = [];
  const queue = createUsageQueue({
    read: () => events,
    write: (next) => {
      events = next;
    },
  });
  const tracker = createBoardUsageTracker({
    jobId: 'job_1',
    projectId: 'proj_1',
    getStep: () => 'grid',
    getRoundCount: () => 2,
    queue,
  });
  return { tracker, queue };
};

/**
 * One list of names per request, which shows both the batches and the order inside them.
 */
const sentNames = () =>
  page.bodies(PATH).map(({ events }) => events.map(({ name }: BoardUsageEvent) => name));

test('events go out together, five seconds after the last or as soon as there are twenty', async () => {
  const { tracker } = openTracker();
  tracker.track('Round PLAY !', { atSeconds: 3 }, 2);
  await vi.advanceTimersByTimeAsync(4000);
  tracker.track('step_view');
  // The second event restarted the wait, so nothing has left 4999 ms after it; one more
  // millisecond completes the five seconds.
  await vi.advanceTimersByTimeAsync(4999);
  expect(sentNames()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(sentNames()).toEqual([['round_play_', 'step_view']]);
  expect(page.bodies(PATH)[0].events[0]).toMatchObject({
    sequence: 1,
    step: 'grid',
    round: 2,
    details: { roundCount: 2, atSeconds: 3 },
  });
  // The two events before are off the queue by now, so it takes all twenty of these to send
  // without waiting. Advancing by zero only lets the promises of that send run on.
  for (let event = 0; event < 20; event++) tracker.track('click');
  await vi.advanceTimersByTimeAsync(0);
  expect(sentNames()[1]).toHaveLength(20);
});

test('what the service could not take goes with a later batch, each event once', async () => {
  const { tracker, queue } = openTracker();
  page.answers = () => new Response('{}', { status: 500 });
  for (let event = 0; event < 250; event++) tracker.track(`event-${event}`);
  await vi.advanceTimersByTimeAsync(5000);
  expect(queue.readPendingUsage()).toHaveLength(250);

  page.answers = () => undefined;
  page.calls.length = 0;
  // The next film's session begins while the last one still sends.
  await Promise.all([tracker.flush(), tracker.flush()]);
  // Two flushes at once make a single request, which takes 200 of the 250; the other 50 wait for
  // the next one.
  expect(sentNames().map((names) => names.length)).toEqual([200]);
  // The closing event is queued behind the 50 that are left.
  tracker.dispose();
  await vi.advanceTimersByTimeAsync(0);
  const names = sentNames().flat();
  expect(names.slice(0, 250)).toEqual(Array.from({ length: 250 }, (_, event) => `event-${event}`));
  expect(names.slice(250)).toEqual(['board_session_end']);
  expect(queue.readPendingUsage()).toEqual([]);
});

test('an event tells no more than a little, whatever it is given', () => {
  const { tracker, queue } = openTracker();
  const list = Array.from({ length: 50 }, (_, index) => index);
  tracker.track('x', {
    list,
    text: 'a'.repeat(400),
    endless: Number.POSITIVE_INFINITY,
    none: undefined,
    one: { two: { three: { four: { five: 5 }, gone: null } } },
  });
  // The list is cut to 40 entries and the text to 300 characters; infinity becomes 0 and undefined
  // becomes null. The object in `four` lies too deep and is dropped, while the null beside it
  // stays.
  expect(queue.readPendingUsage()[0]?.details).toEqual({
    roundCount: 2,
    list: list.slice(0, 40),
    text: 'a'.repeat(300),
    endless: 0,
    none: null,
    one: { two: { three: { gone: null } } },
  });
});
