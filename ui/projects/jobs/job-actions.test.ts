/*
 * Checks that the job list stays right when answers of the service come late, out of order or as
 * refusals. Every call is held in a list until the test answers it by its place, so each test
 * decides which answer arrives first. What counts afterwards is the names in the shared store and
 * the toasts shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { deleteJobs, renameJob } from './job-actions.ts';
import { refreshJobs, useProjectsAndJobs } from './projects-and-jobs.ts';

// Vitest lifts this above the imports, so the modules under test load with a project storage that
// is not available.
vi.mock('../storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: { available: false },
}));

/** Calls of the service that wait for their answers, in their order. */
let waiting: ((answer: unknown) => void)[];
let page: CloudPage;

const job = (name: string) => ({ jobId: 'job_1', name }) as CloudJob;
/**
 * The detail text turns up again in the toast of the last test.
 */
const refusal = (status: number) => new Response('{"detail":"No."}', { status });
const names = () => useProjectsAndJobs.getState().jobs.map(({ name }) => name);

/** Answers the calls in the order given by their places. */
const answer = async (...answers: [place: number, answer: unknown][]) => {
  // Waits for exactly as many calls as there are answers; answered calls stay in the list and
  // count too.
  await vi.waitFor(() => expect(waiting).toHaveLength(answers.length));
  for (const [place, given] of answers) {
    waiting[place]?.(given);
    // Lets everything that hangs on this answer run before the next one is given; otherwise their
    // order would prove nothing.
    await new Promise((later) => setTimeout(later));
  }
};

beforeEach(() => {
  waiting = [];
  page = openCloudPage();
  // The place in the list is the order of calling, so waiting[0] answers the first call.
  page.answers = () => new Promise((resolve) => waiting.push(resolve));
  useProjectsAndJobs.setState({ jobs: [job('Ana')] });
  // The second argument replaces the list of toasts instead of merging into it.
  useToastList.setState([], true);
});
afterEach(() => vi.unstubAllGlobals());

test('a list that comes after a later one is neither shown nor asked for again', async () => {
  void refreshJobs();
  void refreshJobs();
  // The second call is answered first; the older list that follows must be ignored.
  await answer([1, [job('later')]], [0, [job('earlier')]]);
  expect(names()).toEqual(['later']);
  expect(waiting).toHaveLength(2);
});

test('a service that does not answer leaves the list as it is, and is known not to have', async () => {
  for (const [reply, areJobsUnheard] of [
    [refusal(500), true],
    [[job('Ana')], false],
  ]) {
    // Starts the places at 0 again, since the answered call of the round before is still listed.
    // The store is not reset, so the second round also shows that a good answer clears
    // areJobsUnheard.
    waiting = [];
    void refreshJobs();
    await answer([0, reply]);
    expect(useProjectsAndJobs.getState()).toMatchObject({ areJobsUnheard, jobs: [job('Ana')] });
  }
});

test.each([
  ['comes late', {}],
  ['is refused late', refusal(500)],
])(
  'a job has the name that it was given last, also when the answer for one before it %s',
  async (_how, first) => {
    const renaming = [renameJob('job_1', 'Ben'), renameJob('job_1', 'Ben & Lia')];
    await answer([1, {}], [0, first]);
    // The overtaken renaming resolves to false without a toast, even when it was refused.
    expect(await Promise.all(renaming)).toEqual([false, true]);
    expect(names()).toEqual(['Ben & Lia']);
    expect(useToastList.getState()).toEqual([]);
  },
);

test('a job whose deletion was asked for twice is deleted, and nothing failed', async () => {
  const deleting = [deleteJobs(['job_1'], { name: 'Ana' }), deleteJobs(['job_1'], { name: 'Ana' })];
  // The job leaves the list before the service has answered.
  expect(names()).toEqual([]);
  // A 404 for the second deletion means that the job is gone already, so it neither returns nor
  // raises a toast.
  await answer([0, {}], [1, refusal(404)]);
  await Promise.all(deleting);
  expect(names()).toEqual([]);
  expect(useToastList.getState()).toEqual([]);
});

test.each([
  ['deleted', () => deleteJobs(['job_1'], { name: 'Ana' }), []],
  ['renamed', () => renameJob('job_1', 'Ana & Ben'), ['Ana & Ben']],
])('a job stays %s while the service still lists it as before', async (_change, ask, expected) => {
  const asked = ask();
  const listed = refreshJobs();
  // Both calls must be out before they are answered by place: 0 is the change, 1 the list.
  await vi.waitFor(() => expect(waiting).toHaveLength(2));
  waiting[1]?.([job('Ana')]);
  await listed;
  // The list still says “Ana”, but the change under way wins over it, and must still hold once its
  // own answer has come.
  expect(names()).toEqual(expected);
  waiting[0]?.({});
  await asked;
  expect(names()).toEqual(expected);
});

test('a job that the service keeps is back in the list, and its user knows why', async () => {
  const deleting = deleteJobs(['job_1'], { name: 'Ana' });
  await answer([0, refusal(500)]);
  await deleting;
  expect(names()).toEqual(['Ana']);
  expect(useToastList.getState()[0]?.message).toBe('“Ana” could not be deleted. No.');
});
