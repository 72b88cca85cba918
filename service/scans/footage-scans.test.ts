import { afterAll, beforeAll, expect, test } from 'vitest';
import { openTestHouse, type TestHouse } from '../test-client.ts';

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

  expect([await cancel('/veloran/dup-scan/scan_1', ada), await cancel(address, bea)]).toEqual([
    200, 200,
  ]);
  expect(await status()).toBe('pending');
  await cancel(address, ada);
  expect(await status()).toBe('failed');
});
