/*
 * Exercises the job routes of a running service over HTTP: ownership, uploads, submitting,
 * cancelling, results, training pairs and the reports about a job. One service and two accounts
 * are shared by the tests, so jobs of earlier tests are still there in later ones; a test that
 * needs a clean list signs in as somebody else. Some tests look into the data folder, damage
 * records there or restart the service, and others use the control routes to hold work or to
 * replace answers.
 */
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openTestHouse, type TestHouse } from '../test-client.ts';

let house: TestHouse;
let ada: string;
let bea: string;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The capital is deliberate: the account signs in with a small letter and has to be recognised
  // as the maintainer all the same.
  house = await openTestHouse({ maintainerEmail: 'Ada@example.com' });
  ada = await house.signIn('ada@example.com');
  bea = await house.signIn('bea@example.com');
});
afterAll(() => house.end());

/**
 * The job belongs to ada. Without names it is a job without files, which is enough where only its
 * status matters.
 */
const createJob = async (...names: string[]): Promise<string> => {
  const files = names.map((filename) => ({ filename, size: 1 }));
  const reply = await house.call('POST', '/jobs', { name: 'Wedding', files }, ada);
  return reply.data.jobId;
};
const slotOf = async (job: string, body: object) =>
  (await house.call('POST', `/jobs/${job}/upload-slot`, body, ada)).data;

test('the list of jobs tells what each of them tells, the newest first', async () => {
  // Reversed, since the later job comes first in the list. Should both bear the same time,
  // newestFirst still puts the later one ahead, as it turns the list round before a stable sort.
  // The é takes two bytes in UTF-8, so a list measured in characters would come out damaged.
  const ids = [await createJob('é.mp4', 'b.mp4'), await createJob('c.mp4')].reverse();
  const single = ids.map(
    async (id) => (await house.call('GET', `/jobs/${id}`, undefined, ada)).data,
  );
  const list = (await house.call('GET', '/jobs', undefined, ada)).data;
  expect(list).toEqual(await Promise.all(single));
});

test('nobody reaches the job of another account', async () => {
  const job = await createJob('a.mp4');
  expect((await house.call('GET', '/jobs', undefined, bea)).data).toEqual([]);
  // The answer is 404, the same as for a job that is gone, so it does not reveal that the job
  // exists.
  for (const [method, path, body] of [
    ['GET', '', undefined],
    ['PATCH', '', { name: 'Mine' }],
    ['DELETE', '', undefined],
    ['POST', '/cancel', undefined],
    ['POST', '/submit', undefined],
    ['POST', '/upload-slot', { filename: 'a.mp4' }],
    ['POST', '/upload-heartbeat', undefined],
    ['POST', '/board-feedback', {}],
    ['POST', '/board-usage', {}],
    ['POST', '/training-pairs/p/uploads', {}],
  ] as const)
    expect((await house.call(method, `/jobs/${job}${path}`, body, bea)).status).toBe(404);
  // Neither the cancelling nor the submitting tried above has touched the job.
  expect((await house.call('GET', `/jobs/${job}`, undefined, ada)).data.status).toBe(
    'awaiting_upload',
  );
});

test('a file is taken whole, again and again, under any name, and reused by its owner only', async () => {
  // As a path this name would climb out of the folder of the job. The file is stored under its
  // place in the list of uploads instead, which is why upload-0 is the one name found below.
  const name = '../../../escape/../é &?.mp4';
  const job = await createJob(name);
  const slot = await slotOf(job, { filename: name });
  for (const content of ['first try', 'second']) await house.call('PUT', slot.url, content);
  expect((await house.call('PUT', `${slot.url}x`, 'forged')).status).toBe(403);
  expect(await readdir(`${house.dataFolder}/jobs/${job}`)).toEqual(['upload-0']);

  // A connection that breaks in the middle leaves what was there.
  await new Promise<void>((resolve) => {
    // Promises 1000 bytes, sends 4 and breaks off. Either event may come first; resolving a second
    // time does nothing.
    const broken = request(slot.url, { method: 'PUT', headers: { 'Content-Length': 1000 } });
    broken.on('error', () => resolve());
    broken.write('half', () => setTimeout(() => broken.destroy(), 50));
    broken.on('close', () => resolve());
  });

  expect(await readFile(`${house.dataFolder}/jobs/${job}/upload-0`, 'utf8')).toBe('second');

  // Ada may reuse the clip in another job of hers without sending it again. Bea, naming the same
  // source for a job of her own, gets no error but is told that the file has yet to be uploaded.
  const reuse = { filename: 'b.mp4', reuse_job_id: job, reuse_filename: name };
  expect((await slotOf(await createJob('b.mp4'), reuse)).uploaded).toBe(true);
  const files = [{ filename: 'b.mp4', size: 1 }];
  const foreign = (await house.call('POST', '/jobs', { name: 'B', files }, bea)).data.jobId;
  const asked = await house.call('POST', `/jobs/${foreign}/upload-slot`, reuse, bea);
  expect(asked.data.uploaded).toBe(false);
  // Waits, because whatever the broken upload left behind may be cleared away a little later.
  await vi.waitFor(async () =>
    expect(await readdir(`${house.dataFolder}/jobs/${job}`)).toEqual(['upload-0']),
  );
});

test('who asks before sending a file hears at once whether it is wanted', async () => {
  const job = await createJob('a.mp4');
  const { url } = await slotOf(job, { filename: 'a.mp4' });
  const ask = (address: string) =>
    new Promise((resolve) => {
      // With this header the client holds back the body until the service answers 100, so a
      // refusal costs no transfer of a large clip. `agent: false` gives each request a connection
      // of its own.
      const headers = { 'Content-Length': 4, Expect: '100-continue' };
      const upload = request(address, { method: 'PUT', headers, agent: false });
      // Set only by the 100 answer, which is also the only place where the body is sent. The
      // forged address therefore has to give 403 with `false`: refused before a byte of the clip
      // was sent.
      let isInvited = false;
      upload.on('continue', () => {
        isInvited = true;
        upload.end('clip');
      });
      upload.on('response', ({ statusCode }) => {
        upload.destroy();
        resolve([statusCode, isInvited]);
      });
      upload.flushHeaders();
    });
  expect(await ask(url)).toEqual([200, true]);
  expect(await ask(`${url}x`)).toEqual([403, false]);
  expect(await readFile(`${house.dataFolder}/jobs/${job}/upload-0`, 'utf8')).toBe('clip');
});

test('a job waits for its files, and a film that cannot be made says so', async () => {
  const job = await createJob('a.mp4', 'b.mp4');
  await house.call('PUT', (await slotOf(job, { filename: 'a.mp4' })).url, 'x');
  const submit = (body?: object) => house.call('POST', `/jobs/${job}/submit`, body, ada);
  // With a.mp4 there, the refusal has to name the one file that is missing. Skipping that file
  // then makes the job complete.
  expect((await submit()).data.detail).toBe('b.mp4 has not arrived yet.');
  expect((await submit({ skippedSources: ['b.mp4'] })).data.uploadsComplete).toBe(true);
  // The job is accepted first and fails later in the background, since a file holding just "x" is
  // no film.
  await vi.waitFor(async () => {
    const { data } = await house.call('GET', `/jobs/${job}`, undefined, ada);
    expect(data).toMatchObject({ status: 'error', errorMessage: expect.stringContaining('film') });
  });
});

test('a record that is damaged, or of an odd job, leaves the list of the others whole', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const owner = await house.signIn('cleo@example.com');
  const ask = async (path: string, body?: unknown) =>
    (await house.call(body ? 'POST' : 'GET', path, body, owner)).data;
  const files = [{ filename: 'a.mp4', size: 1 }];
  const create = async (name: string, settings = {}): Promise<string> =>
    (await ask('/jobs', { name, files, settings })).jobId;

  // Every plain object inherits a property of this name, so a careless lookup by mode would find a
  // function instead of nothing. The job has to end as an error like one of any unknown mode.
  const odd = await create('Odd', { mode: 'constructor' });
  await ask(`/jobs/${odd}/submit`, { skippedSources: ['a.mp4'] });
  await vi.waitFor(async () => expect((await ask(`/jobs/${odd}`)).status).toBe('error'));

  const folder = `${house.dataFolder}/jobs`;
  const old = await create('Old');
  const record = JSON.parse(await readFile(`${folder}/${old}.json`, 'utf8'));
  // `results` and `uploads` are taken out only to be missing from `rest`. Such a record has to be
  // read with an empty list and empty settings in their place.
  const { results, uploads, ...rest } = record;
  await writeFile(`${folder}/${old}.json`, JSON.stringify({ ...rest, settings: null }));
  // The first two are valid JSON but no records, the third breaks off in the middle.
  for (const [name, text] of Object.entries({ empty: 'null', list: '[]', half: '{"id":' }))
    await writeFile(`${folder}/${name}.json`, text);
  // Footage stays while there is a record, even one that cannot be read, and goes without it.
  const [unreadable, gone] = [await create('Unreadable'), await create('Gone')];
  for (const id of [unreadable, gone])
    await house.call('PUT', (await ask(`/jobs/${id}/upload-slot`, files[0])).url, 'clip');
  // Both jobs have footage by now. One keeps a record that cannot be parsed, the other loses its
  // record altogether.
  await writeFile(`${folder}/${unreadable}.json`, '{');
  await rm(`${folder}/${gone}.json`);

  // The records are changed behind the back of the running service, so it has to start again to
  // read them.
  await house.restart();
  const list = (await ask('/jobs')).map(({ name }: { name: string }) => name);
  expect(list).toEqual(['Old', 'Odd']);
  expect(await ask(`/jobs/${old}`)).toMatchObject({ uploads: [], settings: {} });
  const names = await readdir(folder);
  expect([names.includes(unreadable), names.includes(gone)]).toEqual([true, false]);
});

test('an upload outlives minutes without a line; one whose client is gone, however early, says how to go on', async () => {
  // `killed` beats before the restart only, `alive` also after it, and `silent` not once.
  const [killed, alive, silent] = [await createJob(), await createJob(), await createJob()];
  const beat = (job: string) => house.call('POST', `/jobs/${job}/upload-heartbeat`, undefined, ada);
  for (const job of [killed, alive]) await beat(job);
  // Only intervals are faked, so the requests of this test still run on real time. The restart has
  // to follow, for the service to set its intervals on the faked clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await house.restart();
  const statusesIn = async (minutes: number) => {
    vi.advanceTimersByTime(minutes * 60_000);
    const jobs: { jobId: string; status: string }[] = (
      await house.call('GET', '/jobs', undefined, ada)
    ).data;
    // The list comes newest first; looking each job up by id gives the statuses in a fixed order.
    return [killed, alive, silent].map((job) => jobs.find(({ jobId }) => jobId === job)?.status);
  };
  expect(await statusesIn(5)).toEqual(Array(3).fill('awaiting_upload'));
  await beat(alive);
  // Ten minutes have passed since the restart. `alive` was heard from halfway and goes on waiting;
  // the other two have been silent throughout. That `silent` ends as well shows that the count
  // does not depend on a first heartbeat.
  expect(await statusesIn(5)).toEqual(['error', 'awaiting_upload', 'error']);
  vi.useRealTimers();
  const { data } = await house.call('GET', `/jobs/${killed}`, undefined, ada);
  expect(data.errorMessage).toContain('Generate again');
});

test('results are read in parts, by an address that nobody can make up', async () => {
  const job = await createJob('a.mp4');
  // Stored as JSON, the text has ten bytes: a quote at 0, the letters a to h at 1 to 8 and a quote
  // at 9.
  const results = { status: 'done', results: { selectedClipsUrl: 'abcdefgh' } };
  await house.call('POST', `/control/jobs/${job}`, results);
  const url = (await house.call('GET', `/jobs/${job}`, undefined, ada)).data.selectedClipsUrl;
  // Both ends of a range count, so 1-3 is "abc", and -2 means the last two bytes. An end beyond
  // the file is cut to its size, whereas a start beyond it gives 416. A unit other than bytes is
  // ignored and the whole file sent.
  for (const [range, status, text] of [
    ['bytes=1-3', 206, 'abc'],
    ['bytes=7-', 206, 'gh"'],
    ['bytes=-2', 206, 'h"'],
    ['bytes=5-500', 206, 'efgh"'],
    ['bytes=10-12', 416, ''],
    ['lines=1-2', 200, '"abcdefgh"'],
  ] as const) {
    const reply = await fetch(url, { headers: { Range: range } });
    expect([reply.status, await reply.text()]).toEqual([status, text]);
  }
  expect((await fetch(url, { method: 'HEAD' })).headers.get('content-length')).toBe('10');
  const day = 24 * 60 * 60 * 1000;
  // Only the date moves, so the request itself still runs on real timers. Three days on, the
  // address has expired.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * day });
  expect((await fetch(url)).status).toBe(403);
  vi.useRealTimers();
});

test('training pairs go to the maintainer alone, until they are taken back', async () => {
  // Encoded, the slashes stay within one part of the address, and the id has to come back from the
  // list exactly as it was given.
  const pair = `/jobs/${await createJob('a.mp4')}/training-pairs/${encodeURIComponent('../x/1')}`;
  const { uploads } = (await house.call('POST', `${pair}/uploads`, {}, ada)).data;
  // Completing is refused until both clips have arrived; the same call succeeds after the uploads.
  expect((await house.call('POST', `${pair}/complete`, {}, ada)).status).toBe(409);
  for (const { url } of [uploads.bad, uploads.good]) await house.call('PUT', url, 'clip');
  await house.call('POST', `${pair}/complete`, { projectName: 'Wedding' }, ada);
  const list = (token: string) =>
    house.call('GET', '/jobs/training-backup/pairs', undefined, token);
  expect((await list(bea)).status).toBe(403);
  expect((await list(ada)).data.pairs).toMatchObject([
    { pairId: '../x/1', projectName: 'Wedding', badSize: 4, goodSize: 4 },
  ]);
  await house.call('DELETE', pair, undefined, ada);
  expect((await list(ada)).data.pairs).toEqual([]);
});

test('what is told about a deleted job is refused for good, or taken where it would come again', async () => {
  const job = `/jobs/${await createJob('a.mp4')}`;
  const tell = async (path: string) => (await house.call('POST', `${job}${path}`, {}, ada)).status;
  // Told once while the job exists, so that its deletion has a log to take along.
  await tell('/board-usage');
  await house.call('DELETE', job, undefined, ada);
  // Feedback gets a final refusal, while usage is accepted and dropped. The folder listing then
  // shows that the late reports have not brought the job back on the disk.
  expect([await tell('/board-feedback'), await tell('/board-usage')]).toEqual([404, 200]);
  expect(await readdir(`${house.dataFolder}/jobs`)).not.toContain(job.slice('/jobs/'.length));
});

test('feedback and events that are told again, also at once, are kept once', async () => {
  const job = await createJob('a.mp4');
  const tell = (what: string, body: object) =>
    house.call('POST', `/jobs/${job}/board-${what}`, body, ada);
  // Both are sent without waiting for each other, so keeping one of them cannot rest on the first
  // being written before the second arrives. A changed answer is no repetition and is kept as
  // well.
  const feedbackTwice = async (accepted: boolean) => {
    await Promise.all([1, 2].map(() => tell('feedback', { accepted })));
  };
  await feedbackTwice(false);
  await feedbackTwice(true);
  // The second batch repeats the first entirely and the third only in part: b is dropped from it
  // and c kept.
  for (const ids of [
    ['a', 'b'],
    ['a', 'b'],
    ['b', 'c'],
  ])
    await tell('usage', { events: ids.map((eventId) => ({ eventId })) });
  const { feedback, usage } = (await house.call('GET', `/control/jobs/${job}`)).data;
  expect(feedback).toEqual([{ accepted: false }, { accepted: true }]);
  expect(usage.flatMap(({ events }: { events: object[] }) => events)).toEqual(
    ['a', 'b', 'c'].map((eventId) => ({ eventId })),
  );
});

test('a test can answer in place of the service, and hold its work', async () => {
  // Applies to the next two calls below /jobs/, so the third reaches the service again. The second
  // rule names GET, which lets the creation of the job by POST through.
  await house.call('POST', '/control/answers', { path: '/jobs/*', times: 2, status: 503 });
  await house.call('POST', '/control/answers', { path: '/jobs', method: 'GET', drop: true });
  const job = `/jobs/${await createJob('a.mp4')}`;
  const ask = async () => (await house.call('GET', job, undefined, ada)).status;
  expect([await ask(), await ask(), await ask()]).toEqual([503, 503, 200]);
  await expect(house.call('GET', '/jobs', undefined, ada)).rejects.toThrow();

  // While the work is held, a submitted job has to stay queued, which makes a state visible that
  // would otherwise pass too quickly to be seen.
  await house.call('POST', '/control/hold', { work: 'jobs' });
  await house.call('POST', `${job}/submit`, { skippedSources: ['a.mp4'] }, ada);
  const status = async () => (await house.call('GET', job, undefined, ada)).data.status;
  expect(await status()).toBe('queued');
  await house.call('POST', '/control/release', { work: 'jobs' });
  await vi.waitFor(async () => expect(await status()).toBe('error'));
});

test('a job that is cancelled before its work begins stays cancelled', async () => {
  const job = `/jobs/${await createJob('a.mp4')}`;
  await house.call('POST', '/control/hold', { work: 'jobs' });
  await house.call('POST', `${job}/submit`, { skippedSources: ['a.mp4'] }, ada);
  await house.call('POST', `${job}/cancel`, undefined, ada);
  // Cancelled after submitting, so its uploads count as complete although the status no longer
  // tells. The job further down is cancelled before it was submitted and answers false.
  const cancelled = { status: 'cancelled', uploadsComplete: true };
  expect((await house.call('GET', job, undefined, ada)).data).toMatchObject(cancelled);
  await house.call('POST', '/control/release', { work: 'jobs' });

  const left = `/jobs/${await createJob('a.mp4')}`;
  await house.call('POST', `${left}/cancel`, undefined, ada);
  const interrupted = { status: 'cancelled', uploadsComplete: false };
  expect((await house.call('GET', left, undefined, ada)).data).toMatchObject(interrupted);
});

test('nothing a client sends stops the service', async () => {
  const job = await createJob('a.mp4');
  // Broken JSON, JSON that is no object, and objects whose fields have the wrong type or absurd
  // size. At 1e12 beats a minute, 10,000 seconds would hold some 1.7e14 beats, far too many to
  // list.
  const odd = [
    ...['null', '[]', '"text"', '{', '{"email":{}}', '0', '\u0000', '{"__proto__":{"id":1}}'],
    JSON.stringify({
      ...{ duration: 1e9, bpm: 1e12, beats: [null, 'x', {}], sections: [{ id: 'a' }, null] },
      ...{ files: [{ filename: [] }], candidates: [{ id: 1e99 }], contract: { slots: [1] } },
    }),
    JSON.stringify({
      ...{ duration: 10_000, bpm: 1e12, sections: [{ id: 'a', start: 9, end: -1e300 }] },
      ...{ contract: { slots: [{}], song_duration: 5 }, code: '1', flow_id: '../../secret' },
      ...{ email: 'a@b', password: 'x'.repeat(5000), token: 'a.b.c', refresh_token: 'a.e30.c' },
    }),
  ];
  // Among them are escapes that cannot be decoded, such as %E0%A4%A, and slashes written as %2f,
  // which reach the service without being resolved by the client.
  const paths = [
    ...[
      '/',
      '//',
      '/%',
      '/jobs/%E0%A4%A',
      '/jobs/..%2f..%2fsecret',
      '/files/a.b.c/..%2f..%2fsecret',
    ],
    ...['/upload/x', '/jobs', `/jobs/${job}`, `/jobs/${job}/upload-slot`, `/jobs/${job}/submit`],
    ...[
      '/auth/login',
      '/auth/register',
      '/auth/refresh',
      '/auth/code/start',
      '/auth/code/complete',
    ],
    ...[
      '/auth/desktop/start',
      '/auth/desktop/complete',
      '/authorize/google',
      '/reset',
      '/verify?token=%',
    ],
    ...['/veloran/song-analysis', '/veloran/contract-from-analysis', '/veloran/recontract'],
    ...['/veloran/dup-scan', '/veloran/audio-scan/start', '/documentary/preferences', '/events'],
  ];
  for (const path of paths) {
    expect((await house.call('GET', path, undefined, ada)).status).toBeLessThan(500);
    // Path and body are compared along with the outcome so that a failure shows which pair caused
    // it.
    for (const body of odd)
      expect([path, body, (await house.call('POST', path, body, ada)).status < 500]).toEqual([
        path,
        body,
        true,
      ]);
  }
  expect((await house.call('GET', '/health')).data).toEqual({ ok: true });
});

test('a name that only points at this machine gets nothing', async () => {
  // Both requests go to the same address and differ only in the Host header. A browser puts the
  // name from its address bar there, so a foreign name that resolves to this machine can be told
  // apart and is refused.
  const url = new URL(`${house.address()}/health`);
  const statusUnder = (host: string) =>
    new Promise((resolve) =>
      request(url, { headers: { Host: host } }, (reply) =>
        resolve(reply.resume().statusCode),
      ).end(),
    );
  expect(await statusUnder(`elsewhere.example:${url.port}`)).toBe(403);
  expect(await statusUnder(`127.0.0.1:${url.port}`)).toBe(200);
});
