/*
 * Sends real HTTP calls to one test house that all tests here share. They check what the router
 * does at its edges: foreign origins, very large bodies and clients that hang up. A path held back
 * in the house is released in the same test, since the house lives on until the last one.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openTestHouse, type TestHouse } from '../test-client.ts';

let house: TestHouse;
beforeAll(async () => {
  house = await openTestHouse();
});
afterAll(() => house.end());

const PAGE = 'http://tovix.localhost';

test('pages may use every method with their own headers and read what is refused; other sites may not', async () => {
  const names = 'authorization,content-type,x-tovix-action-id,x-tovix-client-session';
  const ask = async (method: string, origin: string) => {
    const reply = await fetch(`${house.address()}/jobs/job_1`, {
      method,
      headers: { Origin: origin, 'Access-Control-Request-Headers': names },
    });
    const allowed = (what: string) => reply.headers.get(`access-control-allow-${what}`);
    return [reply.status, allowed('origin'), allowed('methods'), allowed('headers')];
  };
  const methods = 'GET, HEAD, POST, PUT, PATCH, DELETE';
  expect(await ask('OPTIONS', PAGE)).toEqual([204, PAGE, methods, names]);
  // The refusal still carries the origin, because that header is set before the token is looked
  // at; without it the page could not read the 401.
  expect(await ask('DELETE', PAGE)).toEqual([401, PAGE, null, null]);
  expect(await ask('OPTIONS', 'http://elsewhere.example')).toEqual([204, null, null, null]);
});

test('six pictures of 8 MB fit into one call', async () => {
  const token = await house.signIn('ada@example.com');
  // Base64 writes four characters for three bytes: 8,388,608 bytes become 11,184,812 characters,
  // so six pictures take about 67 million of the 134,217,728 bytes allowed.
  const written = 4 * Math.ceil((8 * 1024 * 1024) / 3);
  // As long as the pictures, but sooner made and read.
  const body = Buffer.concat([Buffer.alloc(6 * written + 50_000, ' '), Buffer.from('{}')]);
  const reply = await house.call('POST', '/documentary/preferences', body, token);
  expect(reply).toMatchObject({ status: 200, data: { id: expect.any(String) } });
});

test('a call that its client gave up is no error of the service', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  const path = '/auth/login';
  await house.call('POST', '/control/hold', { path });
  const call = request(house.address() + path, { method: 'POST' }).on('error', () => {});
  await new Promise<void>((resolve) => call.end('{}', resolve));
  await house.call('GET', '/health');
  await new Promise<void>((resolve) => call.once('close', () => resolve()).destroy());
  await house.call('GET', '/health');
  await house.call('POST', '/control/release', { path });
  // One more round trip gives the released call time to fail on its lost client before the spy is
  // asked.
  await house.call('GET', '/health');
  expect(told).not.toHaveBeenCalled();
});
