/*
 * Checks which address a clip gets as its file goes away and comes back different. The stubbed
 * bridge reads the shared `stamp` at each call, so the order of the steps matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { FileStamp } from '../../common/bridge/media.ts';
import { openCloudPage } from '../../tests/support/cloud-page.ts';
import { ensureMediaProxy, resolveMediaUrl } from './media-address.ts';

afterEach(() => vi.unstubAllGlobals());

test('a clip plays from its own proxy, and never from that of a card which lay there before', async () => {
  const clip = '/card/C0001.MXF';
  let stamp: FileStamp | null = { size: 7, mtimeMs: 2 };
  openCloudPage({
    statFile: async () => stamp,
    makeProxy: async () => ({ ok: true, proxyPath: `/proxies/${stamp?.mtimeMs}.mp4` }),
    pathToFileUrl: async (path) => path,
  });
  await ensureMediaProxy(clip);
  // Without a stamp nothing contradicts the proxy, so it stays in use.
  stamp = null;
  expect(await resolveMediaUrl(clip)).toBe('/proxies/2.mp4');
  stamp = { size: 7, mtimeMs: 1 };
  // Now the times differ, 1 against 2: the proxy is dropped and the file plays itself.
  expect(await resolveMediaUrl(clip)).toBe(`${clip}?7-1`);
  await ensureMediaProxy(clip);
  expect(await resolveMediaUrl(clip)).toContain('/proxies/1.mp4');
});
