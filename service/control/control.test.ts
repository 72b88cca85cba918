/*
 * Drives a test house through its control addresses and checks, as a client sees it, what they
 * bring about. The house, one signed-in token and one generated clip are made once and shared by
 * both tests, so a hold or planned answer left behind by one test would still be in force in the
 * next. A job is created, given its clip through an upload slot and then submitted.
 */
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { openTestHouse, type TestHouse } from '../test-client.ts';

let house: TestHouse;
let token: string;
let clip: Buffer;
beforeAll(async () => {
  house = await openTestHouse();
  token = await house.signIn('ada@example.com');
  const folder = await mkdtemp(join(tmpdir(), 'tovix-clip-'));
  clip = await readFile(
    await makeMedia(folder, 'a.mp4', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25', '-t', '4'),
  );
  removeFolder(folder);
});
afterAll(() => house.end());

const control = (path: string, body: unknown, method = 'POST') =>
  house.call(method, `/control/${path}`, body);
/**
 * The body picks the method, so a submit has to pass an empty object: without it the call would be
 * a GET.
 */
const ask = (path: string, body?: unknown) => house.call(body ? 'POST' : 'GET', path, body, token);

const uploadClip = async (job: string) =>
  house.call('PUT', (await ask(`/jobs/${job}/upload-slot`, { filename: 'a.mp4' })).data.url, clip);

/** The smallest film there is: one clip, one cut. */
const createFilm = async (): Promise<string> => {
  const slots = [{ section: 'party', start: 0, end: 2, kind: 'half' }];
  const settings = { mode: 'veloran', approvedSongContract: { slots } };
  const files = [{ filename: 'a.mp4', size: clip.length }];
  return (await ask('/jobs', { name: 'Wedding', files, settings })).data.jobId;
};

test('a job stays in a phase until a test lets it go on, or fail', async () => {
  // With no progress given the hold is at 0. It must stand before the submit, or the job could
  // begin and leave `queued`.
  await control('hold', { work: 'jobs' });
  const job = await createFilm();
  await uploadClip(job);
  await ask(`/jobs/${job}/submit`, {});
  const state = async () => (await ask(`/jobs/${job}`)).data;
  expect(await state()).toMatchObject({ status: 'queued' });
  for (const progress of [40, 60]) {
    // Holding again opens the former gate and sets a new one, so the waiting job runs on to 40,
    // then to 60.
    await control('hold', { work: 'jobs', progress });
    await vi.waitFor(async () =>
      expect(await state()).toMatchObject({ status: 'processing', progress }),
    );
  }
  expect((await control('jobs', undefined, 'GET')).data[0].id).toBe(job);
  await control('release', { work: 'jobs' });
  await vi.waitFor(async () => expect((await state()).selectedClipsUrl).toBeTruthy());

  await control('hold', { work: 'jobs', progress: 40 });
  const failing = await createFilm();
  await uploadClip(failing);
  await ask(`/jobs/${failing}/submit`, {});
  const errorMessage = 'The footage could not be understood.';
  await control(`jobs/${failing}`, { status: 'error', errorMessage });
  // Letting the work go on must not revive the job: the forced error still has to be there
  // afterwards.
  await control('release', { work: 'jobs' });
  expect((await ask(`/jobs/${failing}`)).data).toMatchObject({ status: 'error', errorMessage });
});

test('answers at an address wait, fail and are real again as a test says', async () => {
  await control('hold', { path: '/upload/*' });
  let isAnswered = false;
  const upload = uploadClip(await createFilm()).then(({ status }) => {
    isAnswered = true;
    return status;
  });
  await ask('/jobs');
  expect(isAnswered).toBe(false);
  await control('release', { path: '/upload/*' });
  expect(await upload).toBe(200);

  // The next call uses up one of the 1000, so the 200 at the end comes from the release, which
  // drops plans made for exactly this path.
  await control('answers', { path: '/jobs', times: 1000, status: 404, detail: 'Gone.' });
  expect(await ask('/jobs')).toEqual({ status: 404, data: { detail: 'Gone.' } });
  await control('release', { path: '/jobs' });
  expect((await ask('/jobs')).status).toBe(200);
});
