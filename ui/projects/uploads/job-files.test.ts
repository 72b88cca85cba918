/*
 * Checks how files get their names in a job, how uploads are shared, repeated and cancelled, and
 * how failures are worded for the user. Most tests open a simulated cloud page whose bridge
 * functions and answers they replace, then count the files put and the request bodies sent. Tests
 * that involve pauses between attempts use fake timers and must move the clock themselves before
 * they await the result. A default page and a list of planned upload results are renewed before
 * each test; several tests open a page of their own on top.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UploadReceipt, UploadResult } from '../../../common/bridge/uploads.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { type CloudPage, openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useSession } from '../../service/session.ts';
import { assignCloudNames, safeCloudFileName, songCloudName } from './cloud-names.ts';
import { handOverJob, refreshJobUploadSlot, uploadJobFile } from './job-files.ts';
import { uploadFileToPresignedUrl } from './presigned-upload.ts';
import { describeUploadError } from './upload-errors.ts';

// Undoes fake timers and replaced globals even after a failed test, so that they do not reach the
// next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Names are compared without regard to case, so C1.MP4 and c1.mp4 clash. Each file of a clash gets
// its position as a prefix, and characters outside the permitted set shrink to an underscore: 'é
// 1.mov' ends as '_1.mov'.
test.each([
  [
    'cards that repeat a name',
    ['/a/C1.MP4', '/b/c1.mp4'],
    ['tovix-f0001-C1.MP4', 'tovix-f0002-c1.mp4'],
  ],
  ['a name is kept when it is the only one', ['/a/Clip One.mov'], ['Clip One.mov']],
  [
    'repeated names are made safe',
    ['/a/é 1.mov', '/b/é 1.mov'],
    ['tovix-f0001-_1.mov', 'tovix-f0002-_1.mov'],
  ],
])('names in the job: %s', (_case, paths, names) => {
  const files = assignCloudNames(paths.map((path) => ({ path })));
  expect(files.map(({ cloudName }) => cloudName)).toEqual(names);
});

// A cloudName from earlier stays as it is, and the new file has to give way. The comparison
// ignores case here too, so X.MP4 is renamed because of x.mp4.
test('a name that another file has from an earlier job is not given twice', () => {
  const files = [{ path: '/a/X.MP4' }, { path: '/b/y.mp4', cloudName: 'x.mp4' }];
  expect(assignCloudNames(files).map(({ cloudName }) => cloudName)).toEqual([
    'tovix-f0001-1-X.MP4',
    'x.mp4',
  ]);
  expect(songCloudName({ path: '/song/Intro.wav' }, [{ name: 'intro.wav' }])).toBe(
    'tovix-song-Intro.wav',
  );
  // A name of 300 characters is cut to 180 in front of its ending: 176 letters and the four
  // characters of '.mp4'.
  expect(safeCloudFileName(`${'a'.repeat(296)}.mp4`)).toBe(`${'a'.repeat(176)}.mp4`);
});

// The task reports 40 once, before the second listener exists, so hearing 40 proves that the last
// report is repeated to whoever joins. The first listener throws, which must disturb neither the
// run nor the other listener.
test('who joins a run hears at once how far it is, and a finished run is not joined', async () => {
  const flights = createSingleFlight<string, [number]>();
  let finish = (_result: string) => {};
  let runs = 0;
  const task = (report: (pct: number) => void) => {
    runs += 1;
    report(40);
    return new Promise<string>((resolve) => {
      finish = resolve;
    });
  };
  const heard: number[] = [];
  const first = flights.run('file', task, () => {
    throw new Error('a listener of another screen');
  });
  // Gives the task a turn to start and report before the second caller joins.
  await Promise.resolve();
  const second = flights.run('file', task, (pct) => heard.push(pct));
  expect(heard).toEqual([40]);
  finish('done');
  expect([await first, await second, runs]).toEqual(['done', 'done', 1]);
  // The first run has ended, so the same key must start the task anew and bring the count to two.
  void flights.run('file', task);
  await Promise.resolve();
  expect(runs).toBe(2);
});

// Both calls share one flight because the receipt key and the content type are equal. The flight's
// result names the job that carried the bytes; the other job sees that it is not its own, asks for
// a slot again and is told to reuse them.
test('two jobs with the same file bring its bytes once', async () => {
  const receipts = new Map<string, UploadReceipt>();
  const page = openCloudPage({
    // Before anything is saved there is a key but no job id, so the first slot request has no
    // reuse fields. The saved receipt adds the job and file name that the second request sends.
    readUploadReceipt: async (file) => receipts.get(file) ?? { key: `key of ${file}` },
    saveUploadReceipt: async ({ file, ...receipt }) => void receipts.set(file, receipt),
  });
  // Reports the bytes as present just for a request that offers an earlier job; other requests get
  // the page's default answer.
  page.answers = ({ path, body }) =>
    path.endsWith('/upload-slot') && body.reuse_job_id
      ? { url: 'put:', uploaded: true }
      : undefined;
  await Promise.all([
    uploadJobFile('job_1', 'a.mp4', 'video/mp4', '/a.mp4'),
    uploadJobFile('job_2', 'b.mp4', 'video/mp4', '/a.mp4'),
  ]);
  expect(page.puts).toEqual(['/a.mp4']);
  expect(page.bodies('/jobs/job_1/upload-slot')).toEqual([
    { filename: 'a.mp4', content_type: 'video/mp4' },
  ]);
  expect(page.bodies('/jobs/job_2/upload-slot')).toEqual([
    {
      filename: 'b.mp4',
      content_type: 'video/mp4',
      reuse_job_id: 'job_1',
      reuse_filename: 'a.mp4',
    },
  ]);
});

// The first attempt aborts its own caller and then fails. Alone, nobody wants a second attempt, so
// one put is made. With another caller on the same flight the upload goes on, and the second put
// succeeds for that caller.
test.each([
  ['alone, after the attempt that runs', false, 1],
  ['while another job waits for the file, not at all', true, 2],
])('cancelling ends an upload that keeps failing: %s', async (_case, shared, attempts) => {
  vi.useFakeTimers();
  const page = openCloudPage({
    readUploadReceipt: async () => ({ key: 'one file' }),
    uploadToPresignedUrl: async ({ filePath }) => {
      page.puts.push(filePath);
      if (page.puts.length > 1) return { ok: true };
      cancel.abort();
      return { ok: false, error: 'no', code: 'upload_stalled' };
    },
  });
  const cancel = new AbortController();
  // Turns a rejection into its name, while success stays undefined. The missing second caller also
  // gives undefined, so one expectation fits both cases.
  const upload = (signal?: AbortSignal) =>
    uploadJobFile('job_1', 'a.mp4', 'video/mp4', '/a.mp4', null, signal).catch(({ name }) => name);
  const cancelled = upload(cancel.signal);
  const other = shared ? upload() : undefined;
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await cancelled, await other]).toEqual(['AbortError', undefined]);
  expect(page.puts).toHaveLength(attempts);
});

// The abort comes during a put that still succeeds. The caller must get the AbortError, yet the
// receipt has to be saved first, or the next job would bring the same bytes again.
test('what arrived although its caller had cancelled is not sent again', async () => {
  const cancel = new AbortController();
  const saved: string[] = [];
  openCloudPage({
    readUploadReceipt: async () => ({ key: 'one file' }),
    saveUploadReceipt: async ({ file }) => void saved.push(file),
    uploadToPresignedUrl: async () => {
      cancel.abort();
      return { ok: true };
    },
  });
  const upload = uploadJobFile('job_1', 'a.mp4', 'video/mp4', '/a.mp4', null, cancel.signal);
  await expect(upload).rejects.toMatchObject({ name: 'AbortError' });
  expect(saved).toEqual(['/a.mp4']);
});

// Without a receipt there is no key to share a flight by, so two equal calls make two puts.
test('without a receipt everybody brings the file for himself', async () => {
  const page = openCloudPage();
  const upload = () => uploadJobFile('job_1', 'a.mp4', 'video/mp4', '/a.mp4');
  await Promise.all([upload(), upload()]);
  expect(page.puts).toHaveLength(2);
  expect(await refreshJobUploadSlot('job_1', 'a.mp4')).toMatchObject({ url: 'put:a.mp4' });
});

let page: CloudPage;
let results: UploadResult[];

// Runs before the tests further up as well, as it stands at the top level. The planned results are
// used up one by one, and an empty list means success.
beforeEach(() => {
  results = [];
  page = openCloudPage({
    uploadToPresignedUrl: async ({ filePath }) => {
      page.puts.push(filePath);
      return results.shift() ?? { ok: true };
    },
  });
});

const failure = (code: Exclude<UploadResult, { ok: true }>['code']): UploadResult => ({
  ok: false,
  error: 'no',
  code,
});

// The columns are the code, the number of planned failures, the expected puts and the sentence.
// Nine failures are more than the six attempts made for 's3_rejected', so the limit ends that case
// and not the list.
test.each([
  ['a dropped connection is tried again', 'network_dropped', 1, 2, null],
  ['the sixth refusal is the last', 's3_rejected', 9, 6, 'Server rejected upload: no'],
  [
    'a missing file is not tried again',
    'source_unreadable',
    9,
    1,
    'Unable to read the source files',
  ],
] as const)('%s', async (_case, code, failures, attempts, sentence) => {
  vi.useFakeTimers();
  results = Array.from({ length: failures }, () => failure(code));
  // Success becomes null and a failure its sentence, so the promise cannot reject while the clock
  // is being moved.
  const upload = uploadFileToPresignedUrl('put:', '/a.mp4').then(() => null, describeUploadError);
  await vi.advanceTimersByTimeAsync(30_000);
  expect([await upload, page.puts.length]).toEqual([sentence, attempts]);
});

// The abort falls into the pause after the first failure. A second failure is planned, but its put
// must not happen.
test('cancelling lets the running attempt end and makes no other', async () => {
  vi.useFakeTimers();
  results = [failure('network_dropped'), failure('network_dropped')];
  const cancel = new AbortController();
  const upload = uploadFileToPresignedUrl('put:', '/a.mp4', 'video/mp4', null, cancel.signal);
  // Attached before the abort, so that the rejection finds a handler while the timers advance.
  const ended = expect(upload).rejects.toMatchObject({ name: 'AbortError', code: 'aborted' });
  await vi.advanceTimersByTimeAsync(1_000);
  cancel.abort();
  await vi.advanceTimersByTimeAsync(10_000);
  await ended;
  expect(page.puts).toHaveLength(1);
});

// A source's file name outweighs the code and the message. An error with a sentence of its own
// keeps it, and null gets the general one.
test.each([
  [
    { code: 's3_rejected', message: 'x', sourceFilename: 'A.mp4' },
    'Could not prepare A.mp4. Check the file and try again.',
  ],
  [new Error('The story map needs a refresh.'), 'The story map needs a refresh.'],
  [null, 'Upload failed'],
])('%j reads as a sentence', (error, sentence) => {
  expect(describeUploadError(error)).toBe(sentence);
});

// The last column counts submit calls: two where the failure may pass, one where asking again is
// pointless. A 401 belongs to either group, depending on whether the session has expired.
test.each<[string, number, boolean, number]>([
  ['a token that could not be renewed for a moment', 401, false, 2],
  ['a sign-in that has expired', 401, true, 1],
  ['a service that is away for a moment', 503, false, 2],
  ['a refusal', 409, false, 1],
])('%s is worth so many calls', async (_what, status, hasExpired, calls) => {
  vi.useFakeTimers();
  page = openCloudPage({ authSecureRefresh: () => Promise.reject(new Error('fetch failed')) });
  useSession.setState({ hasExpired });
  let refusals = 1;
  // Refuses the first call only; later ones get the default answer, so a second call succeeds.
  page.answers = () => (refusals-- > 0 ? new Response('{}', { status }) : undefined);
  const told = handOverJob('job_1').catch(() => {});
  await vi.advanceTimersByTimeAsync(10_000);
  await told;
  expect(page.bodies('/jobs/job_1/submit')).toHaveLength(calls);
  // The session store outlives a test, so the flag is put back for those that follow.
  useSession.setState({ hasExpired: false });
});

test('a file whose place the service does not tell stops waiting when its upload is cancelled', async () => {
  openCloudPage();
  vi.stubGlobal(
    'fetch',
    (_url: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) => {
        // The replaced fetch settles in no other way than through its signal, and passes on the
        // signal's reason.
        signal?.addEventListener('abort', () => reject(signal.reason));
      }),
  );
  const upload = new AbortController();
  const brought = uploadJobFile('job_1', 'a.mp4', 'video/mp4', '/a.mp4', null, upload.signal);
  upload.abort();
  await expect(brought).rejects.toMatchObject({ name: 'AbortError' });
});
