/*
 * Sends the same eight requests to the scrub channels with a decoder that answers, with none and
 * with one that throws, and compares the replies position by position. The last test drives the
 * addon's loader with a described machine and a mocked `load`, so no real addon is needed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { loadNativeAddon, type NativeAddon } from './native-addon.ts';
import { scrubChannels } from './scrub.ts';

const app = testApplication();
afterAll(app.remove);

const callEach = async (addon: NativeAddon | null) => {
  // The addon is handed over even when it is null: a default parameter steps in for undefined
  // alone, so null really means no decoder.
  const call = callerOf(app, () => scrubChannels(app, addon));
  // Each await ends before the next request starts, which fixes the order of the recorded calls.
  // The zeros and undefined values bring out the defaults.
  return [
    await call('scrub-open', { filePath: '/a.mov', width: 0 }),
    await call('scrub-seek', { seconds: undefined }),
    await call('scrub-advance', { delta: 0 }),
    await call('scrub-advance-sync', 3),
    await call('preview-strip', { filePath: '/b.mov', numFrames: undefined, width: undefined }),
    await call('preview-frame', { filePath: '/b.mov', timestamp: 2, width: undefined }),
    await call('scrub-extend'),
    await call('scrub-close'),
  ];
};

test('the decoder is asked with its usual values and its frames come back', async () => {
  const calls: unknown[] = [];
  const answering =
    (name: string) =>
    (...args: unknown[]) => {
      calls.push([name, ...args]);
      return name;
    };
  const operations = ['scrubOpen', 'scrubSeek', 'scrubAdvance', 'previewStrip', 'previewFrame'];
  const names = [...operations, 'scrubClose'];
  const addon = Object.fromEntries(names.map((name) => [name, answering(name)]));
  const [open, seek, advance, strip, frame] = operations;
  // Each fake operation answers with its own name, which shows where a request went. This addon
  // has no `scrubExtend`, hence -1, and closing gives back nothing, hence undefined.
  const replies = [open, seek, advance, advance, strip, frame, -1, undefined];
  expect(await callEach(addon as unknown as NativeAddon)).toEqual(replies);
  // A width of 0 became 320 and a delta of 0 became 1, while the 3 passed through unchanged.
  expect(calls).toEqual([
    ['scrubOpen', '/a.mov', 320],
    ['scrubSeek', 0],
    ['scrubAdvance', 1],
    ['scrubAdvance', 3],
    ['previewStrip', '/b.mov', 20, 240],
    ['previewFrame', '/b.mov', 2, 320],
    ['scrubClose'],
  ]);
});

test('without a decoder, or with a broken one, pages get the empty answers', async () => {
  const empty = [null, null, null, null, null, null, -1, undefined];
  // Any property read here is a function that throws, `scrubExtend` included, so this time -1
  // comes from a failure and not from a missing operation.
  const broken = new Proxy({} as NativeAddon, {
    get: () => () => {
      throw new Error('No decoder');
    },
  });
  expect(await callEach(null)).toEqual(empty);
  expect(await callEach(broken)).toEqual(empty);
});

test('the addon is loaded only on the machines it was built for', () => {
  const load = vi.fn(() => ({ getVersion: () => '1' }));
  const mac = { platform: 'darwin', arch: 'arm64', load };
  const packaged = { ...app, isPackaged: true };
  // The machine fits, but the addon's file does not exist yet.
  expect(loadNativeAddon(packaged, mac)).toBeNull();
  const file = join(app.folders.resources, 'native/umka_native.node');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, '');
  // Now the file exists and the processor is the wrong one. Both refusals must come before `load`
  // is called.
  expect(loadNativeAddon(packaged, { ...mac, arch: 'x64' })).toBeNull();
  expect(load).not.toHaveBeenCalled();
  expect(loadNativeAddon(packaged, mac)?.getVersion()).toBe('1');
  expect(load).toHaveBeenCalledWith(file);
  // A file that is present but cannot be loaded gives null as well, instead of an error.
  load.mockImplementation(() => {
    throw new Error('Built for another system');
  });
  expect(loadNativeAddon(packaged, mac)).toBeNull();
});
