/*
 * Plays scans of contact sheets through the HTTP routes of one shared test house: asking for a
 * scan, uploading its sheet, submitting it and polling its status. The first two tests cancel
 * scans at awkward moments, the last joins two scans of one project into one day. Reading a sheet
 * is spied on, so that one test can stop in the middle of it while the last reads a real picture.
 */
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createGate } from '../control/gate.ts';
import { openTestHouse, type TestHouse } from '../test-client.ts';
import { readSheet } from './contact-sheets.ts';

// With spy the module keeps its real functions, and a test may replace a single call.
vi.mock('./contact-sheets.ts', { spy: true });

let house: TestHouse;
beforeAll(async () => {
  house = await openTestHouse();
});
afterAll(() => house.end());

test('a scan that is gone can be cancelled, one of another account goes on', async () => {
  const [ada, bea] = [await house.signIn('ada@example.com'), await house.signIn('bea@example.com')];
  const asked = { layout: 'triplet_9_v1', sheet_count: 1, sections: [] };
  const candidates = [{ id: 1, max_moments: 1 }];
  const scan = await house.call('POST', '/veloran/dup-scan', { ...asked, candidates }, ada);
  const address = `/veloran/dup-scan/${scan.data.scanId}`;
  const cancel = async (path: string, token: string) =>
    (await house.call('POST', `${path}/cancel`, { project_id: 'p' }, token)).status;
  const status = async () => (await house.call('GET', address, undefined, ada)).data.status;

  // An unknown scan and one of another account get the same 200, so the answer does not tell
  // whether a scan exists. That nothing was cancelled shows in the status below.
  expect([await cancel('/veloran/dup-scan/scan_1', ada), await cancel(address, bea)]).toEqual([
    200, 200,
  ]);
  expect(await status()).toBe('pending');
  await cancel(address, ada);
  expect(await status()).toBe('failed');
});

test('a scan that is cancelled while its last sheet is read stays cancelled', async () => {
  const ada = await house.signIn('ada@example.com');
  const candidates = [{ id: 1, max_moments: 1 }];
  const asked = { layout: 'triplet_9_v1', sheet_count: 1, sections: [], candidates };
  const { scanId, uploads } = (await house.call('POST', '/veloran/dup-scan', asked, ada)).data;
  // Plain text will do as a sheet, since the reading is replaced below.
  await house.call('PUT', uploads[0].url, 'sheet');
  // The first gate tells the test that reading has begun, the second holds the reading until the
  // cancel was answered. Without them the scan might end before it is cancelled.
  const [reading, read] = [createGate(), createGate()];
  vi.mocked(readSheet).mockImplementationOnce(async () => {
    reading.open();
    await read.opened;
    return [];
  });
  const address = `/veloran/dup-scan/${scanId}`;
  const status = async () => (await house.call('GET', address, undefined, ada)).data.status;
  await house.call('POST', `${address}/submit`, undefined, ada);
  await reading.opened;
  await house.call('POST', `${address}/cancel`, undefined, ada);
  read.open();
  expect(await status()).toBe('failed');
});

test('a day that comes in two scans is one day: the second begins where the first ends', async () => {
  const ada = await house.signIn('ada@example.com');
  const call = async (method: string, path: string, body?: unknown) =>
    (await house.call(method, path, body, ada)).data;
  const folder = await mkdtemp(join(tmpdir(), 'tovix-sheets-'));
  // Three stills of 640 by three rows of 400 make 1920x1200, so the sheet already has the size it
  // is scaled to.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1200', '-frames:v', '1'];
  const sheet = await readFile(await makeMedia(folder, 'sheet.jpg', ...picture));
  removeFolder(folder);

  const sections = ['Preparation', 'Party'].map((label) => ({ id: label.toLowerCase(), label }));
  const asked = { layout: 'triplet_9_v1', sheet_count: 1, project_id: 'proj_1', sections };
  const scans = await Promise.all(
    [1, 4].map((first) => {
      const candidates = [0, 1, 2].map((place) => ({ id: first + place, max_moments: 1 }));
      return call('POST', '/veloran/dup-scan', { ...asked, candidates });
    }),
  );
  const found = [];
  for (const { scanId, uploads } of scans) {
    await call('PUT', uploads[0].url, sheet);
    // In the second turn the first scan is submitted already and still has to be pending: it waits
    // for the other scan of its project.
    expect((await call('GET', `/veloran/dup-scan/${scans[0].scanId}`)).status).toBe('pending');
    await call('POST', `/veloran/dup-scan/${scanId}/submit`);
  }
  for (const { scanId } of scans) {
    const ask = () => call('GET', `/veloran/dup-scan/${scanId}`);
    await expect.poll(async () => (await ask()).status, { timeout: 30_000 }).toBe('done');
    found.push(...(await ask()).quality.map(({ section }: { section: string }) => section));
  }
  // Both scans send the same sheet, so apart from their ids nothing tells their ranges apart. The
  // first three fall to the first section and the next three to the second only if the scans are
  // laid end to end.
  expect(found).toEqual([...Array(3).fill('preparation'), ...Array(3).fill('party')]);
}, 60_000);
