/*
 * Drives the bridge over a recording transport to check which methods exist, what each one sends,
 * and that progress and subscriptions reach the right callbacks. A request stays pending until the
 * test settles it, so events can be pushed both during a call and after its end.
 */
import { expect, test } from 'vitest';
import type { Transport } from '../shell/page/transport.ts';
import { createDesktopBridge } from './desktop-bridge.ts';

/** Keeps what was sent; a test settles the calls and pushes events itself. */
const recording = () => {
  // For a request, settle resolves the promise that the bridge is waiting on; a message has no
  // answer, so there it does nothing.
  const sent: { channel: string; args: unknown[]; settle: (value?: unknown) => void }[] = [];
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const transport: Transport = {
    request: (channel, args) =>
      new Promise((settle) => {
        sent.push({ channel, args, settle });
      }),
    message: (channel, args) => void sent.push({ channel, args, settle: () => {} }),
    sync: (channel, args) => ({ channel, args }),
    on: (event, listener) => {
      const heard = listeners.get(event) ?? new Set();
      listeners.set(event, heard.add(listener));
      // Removes this one listener and leaves the others of the same event in place.
      return () => heard.delete(listener);
    },
  };
  const push = (event: string, payload?: unknown) => {
    for (const listener of listeners.get(event) ?? []) listener(payload);
  };
  const last = () => sent[sent.length - 1] as (typeof sent)[number];
  return { bridge: createDesktopBridge(transport, () => ''), push, last, sent };
};

test('the page has its methods, and none for a channel that is not its own', () => {
  const { bridge } = recording();
  expect(bridge).toHaveProperty('saveProject');
  expect(bridge).not.toHaveProperty('selectFolders');
});

// In the second row the first argument wins over the jobId among the options. In the third 'yes'
// is not taken for true. The last two rows show arguments that go out as they are, without being
// packed into one object.
test.each([
  ['makeProxy', ['/a.mp4'], 'make-proxy', [{ filePath: '/a.mp4' }]],
  [
    'hdOutputPath',
    ['A', { jobId: 'B', label: 'Film' }],
    'hd-output-path',
    [{ jobId: 'A', label: 'Film' }],
  ],
  [
    'saveProject',
    ['p', {}, { returnSnapshot: 'yes' }],
    'save-project',
    [{ id: 'p', data: {}, returnSnapshot: false }],
  ],
  ['audioPeaks', ['/s.mp3', 40], 'audio-peaks', [{ filePath: '/s.mp3', points: 40 }]],
  [
    'detectSongEnding',
    ['/s.mp3', 9],
    'song-ending-analysis',
    [{ songPath: '/s.mp3', duration: 9 }],
  ],
  ['getCaptureTimes', [['/a'], { strict: true }], 'get-capture-times', [['/a'], { strict: true }]],
  ['storageWindowPointer', [true], 'storage-window-pointer', [true]],
] as const)('%s sends what its channel expects', (method, args, channel, expected) => {
  const { bridge, last } = recording();
  // The returned promise is left pending: the request is recorded before the call returns, and
  // that is all the test looks at.
  (bridge[method] as (...args: readonly unknown[]) => unknown)(...args);
  expect(last().channel).toBe(channel);
  expect(last().args).toEqual(expected);
});

test('concurrent calls hear their own progress, and nothing after they settle', async () => {
  const { bridge, push, sent } = recording();
  const heard: [string, number][] = [];
  const calls = ['one', 'two'].map((name) =>
    bridge.makeProxy(`/${name}.mp4`, ({ pct }) => heard.push([name, pct]), 12.5),
  );
  const ids = sent.map(({ args }) => (args[0] as { proxyId: string }).proxyId);
  expect(ids[0]).toMatch(/^proxy_\d+_[0-9a-z]+$/);
  // Both ids may be made within the same millisecond; the random part then tells them apart.
  expect(ids[0]).not.toBe(ids[1]);
  // Pushed in the reverse order of the calls, so only matching by id gives each callback its own
  // number.
  push('make-proxy-progress', { proxyId: ids[1], pct: 40 });
  push('make-proxy-progress', { proxyId: ids[0], pct: 7 });
  for (const { settle } of sent) settle({});
  await Promise.all(calls);
  // Both calls have settled, so this 100 must not show up below.
  push('make-proxy-progress', { proxyId: ids[0], pct: 100 });
  expect(heard).toEqual([
    ['two', 40],
    ['one', 7],
  ]);
});

test('a subscription without payload calls back without argument until it ends', () => {
  const { bridge, push } = recording();
  const calls: unknown[][] = [];
  const stop = bridge.onProjectsChanged((...args: unknown[]) => calls.push(args));
  push('projects-changed');
  stop();
  push('projects-changed');
  // One call with an empty argument list: passing undefined along would give [[undefined]], and
  // the push after stop() would add a second entry.
  expect(calls).toEqual([[]]);
});
