import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { createProjectStorage } from '../../projects/storage/project-storage.ts';
import { queuesOf } from './queues.ts';
import { resendPending } from './resend.ts';

let page: CloudPage;
let kept: Map<string, string>;

/** As after a restart: nothing but what was stored is known. */
const openQueues = () =>
  queuesOf(
    createProjectStorage({
      browserStorage: mapStorage(kept),
      bridge: () => undefined,
      owner: () => 'usr_1',
      chapterWriter: () => undefined,
    }),
    'usr_1',
  );

/** Until everything that was begun has been answered. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

beforeEach(() => {
  kept = new Map();
  page = openCloudPage();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * The revision is part of the payload that is hashed into the entry's id, so two revisions make
 * two different entries.
 */
const draft = (revision: number) => ({ accepted: false, clientRevision: revision });
const accepted = (revision: number) => ({ accepted: true, clientRevision: revision });

const pairOf = (pairId: string) => ({ jobId: 'job_1', pairId });
const clips = {
  badPath: '/bad.mp4',
  goodPath: '/good.mp4',
  metadata: { feedbackKey: 'rank:1', projectName: 'A', sectionId: 'party', sectionName: 'Party' },
};

// The first five statuses are refusals for good and drop the entry; the other three leave it in
// the list.
test.each([
  [400, false],
  [404, false],
  [409, false],
  [413, false],
  [422, false],
  [401, true],
  [429, true],
  [500, true],
])('what is answered with %i waits for the next start: %s', async (status, isKept) => {
  page.answers = () => new Response('{}', { status });
  const { feedback, shots, flush } = openQueues();
  feedback.queuePendingFeedback('job_1', accepted(1));
  shots.queueShotFeedbackUpload({ ...pairOf('shot_1'), ...clips });
  // The next queues know only what is in the map, so the writes must be finished before these are
  // opened.
  flush();
  const next = openQueues();
  resendPending(next);
  await settle();
  expect(next.feedback.readPendingFeedback()).toHaveLength(isKept ? 1 : 0);
  expect(next.shots.findPendingShotFeedback('job_1:shot_1') !== null).toBe(isKept);
});

test('what could not be sent offline is sent once, and never again', async () => {
  page.answers = () => {
    throw new TypeError('Failed to fetch');
  };
  const offline = openQueues();
  // Draft 2 takes the place of draft 1 in the list, even though draft 1 was already tried; only
  // draft 2 is left to be sent later.
  for (const revision of [1, 2]) {
    offline.feedback.queuePendingFeedback('job_1', draft(revision));
    resendPending(offline);
  }
  offline.feedback.queuePendingFeedback('job_2', accepted(3));
  offline.shots.queueShotFeedbackRevoke(pairOf('shot_1'));
  await settle();
  offline.flush();

  page.answers = () => undefined;
  // Forgets the offline attempts, so that the calls compared below are those made online.
  page.calls.length = 0;
  const online = openQueues();
  // As when a film is left and opened again before the answers are there.
  resendPending(online);
  // Feedback that is on its way is joined, and the shot is skipped because its running request has
  // the same id.
  resendPending(online);
  await settle();
  // The answers have emptied the lists by now, so this round finds nothing to send.
  resendPending(online);
  await settle();
  expect(page.calls.map(({ method, path, body }) => [method, path, body])).toEqual([
    ['POST', '/jobs/job_1/board-feedback', draft(2)],
    ['POST', '/jobs/job_2/board-feedback', accepted(3)],
    ['DELETE', '/jobs/job_1/training-pairs/shot_1', null],
  ]);
});

test('a film has one draft at most, and the oldest entries make room', () => {
  const { feedback } = openQueues();
  for (let revision = 1; revision <= 24; revision++)
    feedback.queuePendingFeedback('job_1', accepted(revision));
  // This is the 25th entry, so accepted(1) falls out. The next draft replaces this one, which
  // leaves revisions 2 to 24 and draft(2): 24 again.
  feedback.queuePendingFeedback('job_2', draft(1));
  feedback.queuePendingFeedback('job_2', draft(2));
  const revisions = () => feedback.readPendingFeedback().map(({ payload }) => payload);
  expect(revisions().slice(-2)).toEqual([accepted(24), draft(2)]);
  expect(revisions()).toHaveLength(24);
  feedback.queuePendingFeedback('job_2', accepted(2));
  expect(revisions().slice(-2)).toEqual([accepted(24), accepted(2)]);
});

test('a mark that is taken back ends its upload, and only that is told', async () => {
  let upload: AbortSignal | undefined;
  const { fetch } = globalThis;
  // An upload hangs here until its signal aborts it, and is not passed on to the page; that is why
  // the page sees the DELETE alone.
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    if (!url.endsWith('/uploads')) return fetch(url, init);
    upload = init.signal ?? undefined;
    return new Promise((_, reject) => {
      upload?.addEventListener('abort', () => reject(upload?.reason));
    });
  });
  const { shots } = openQueues();
  const uploading = shots.syncShotFeedbackPair(
    shots.queueShotFeedbackUpload({ ...pairOf('shot_1'), ...clips }),
  );
  const revoke = shots.queueShotFeedbackRevoke(pairOf('shot_1'));
  // Resolves instead of rejecting: an upload that was given up is no failure. It does not start
  // the revoke either, which is still waiting and is sent by hand below.
  await uploading;
  expect(upload?.aborted).toBe(true);
  expect(shots.findPendingShotFeedback('job_1:shot_1')).toEqual(revoke);
  await shots.syncShotFeedbackPair(revoke);
  expect(page.calls.map(({ method }) => method)).toEqual(['DELETE']);
  expect(shots.findPendingShotFeedback('job_1:shot_1')).toBeNull();
});

// Covers a value that is no array, text that cannot be parsed, and an array whose entry is no
// object.
test.each(['{"not":"a list"}', '[null,', '[null]'])('a queue that holds %s is empty', (stored) => {
  kept.set('tovix.veloran.pendingFeedback.v1', stored);
  const { feedback } = openQueues();
  expect(feedback.readPendingFeedback()).toEqual([]);
  feedback.queuePendingFeedback('job_1', draft(1));
  expect(feedback.readPendingFeedback()).toHaveLength(1);
});
