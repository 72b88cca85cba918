/*
 * Checks that ensure makes a proxy only while the file on disk still has the version with which
 * its address was learned.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../../../tests/support/cloud-page.ts';
import { createSources } from './sources.ts';

afterEach(() => vi.unstubAllGlobals());

test('no pictures are made of a file that came to a clip’s place a moment ago, until somebody knows whose it is', async () => {
  const [clip, own] = ['/card/C0001.MXF', { size: 7, mtimeMs: 1 }];
  let stamp = own;
  const makeProxy = vi.fn(async () => ({ ok: true as const, proxyPath: '/proxies/1.mp4' }));
  openCloudPage({
    makeProxy,
    statFile: async () => stamp,
    pathToFileUrl: async (path) => path,
  });
  const sources = createSources(() => {});
  // The first get answers null and starts the search, so it is asked again until the address is
  // known.
  await vi.waitFor(() => expect(sources.get(clip)?.url).toContain(clip));
  // Another size gives another version, which the known address does not end in.
  stamp = { size: 8, mtimeMs: 1 };
  await sources.ensure(clip);
  expect(makeProxy).not.toHaveBeenCalled();
  stamp = own;
  await sources.ensure(clip);
  expect(sources.get(clip)?.url).toContain('/proxies/1.mp4');
  sources.close();
});
