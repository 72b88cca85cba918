/*
 * Checks what holds a film back while its speech is not ready, when a first film may start, and
 * how reports on one wish are combined. The gate tests change one complete state in which nothing
 * stands in the way, so each case shows what its own change does.
 */
import { expect, test } from 'vitest';
import type { AudioScanState, StoredSoundMap } from '../../../common/films/sound-map.ts';
import { dedupePreferenceResults } from './preference-reports.ts';
import { documentaryReadyForInitialRound, documentarySoundGateMessage } from './sound-gate.ts';

/**
 * An empty map is still a map: the gate asks only whether there is one.
 */
const scan: AudioScanState = {
  ...{ status: 'done', signature: 'now', error: '' },
  map: {
    schema: 'tovix_audio_map_v1',
    signature: '',
    files: [],
    _mapPath: '/map',
  } as StoredSoundMap,
};
const plan = { clips: [{ path: '/a.mp4', text: 'I do', ranges: [] }] };
const gate = {
  ...{ requested: true, available: true, plan, scan, signature: 'now' },
  recorderStatus: 'idle' as const,
};

// The second to fourth cases pass although the service is down, because a film that needs no
// documentary is let through before that is looked at. A finished scan without its map counts as
// still preparing.
test.each([
  ['', {}],
  ['', { requested: false, available: false }],
  ['', { fallback: true, available: false }],
  ['', { plan: null, available: false }],
  ['Sound unavailable', { available: false }],
  ['Preparing sound', { signature: 'other' }],
  ['Preparing sound', { scan: { ...scan, map: null } }],
  ['Preparing sound', { recorderStatus: 'preparing' as const }],
  ['Sound unavailable', { scan: { ...scan, status: 'failed' as const } }],
  ['Sound unavailable', { recorderStatus: 'failed' as const }],
])('a film is stopped by "%s" with %j', (message, change) => {
  expect(documentarySoundGateMessage({ ...gate, ...change })).toBe(message);
});

test('the first film has its script when that was written for the sounds chosen now', () => {
  // Music is added because a first film is not ready without it, and the types must equal those
  // chosen now.
  const script = { ...plan, music: '/song.mp3', types: ['Vows' as const] };
  const round = { ...gate, initialRound: true, plan: script, types: script.types };
  const isReady = (change: Partial<typeof round>) =>
    documentaryReadyForInitialRound({ ...round, ...change });
  expect(isReady({})).toBe(true);
  expect(isReady({ types: [] })).toBe(false);
  expect(isReady({ initialRound: false })).toBe(false);
  expect(isReady({ signature: 'other' })).toBe(false);
  expect(isReady({ plan: { ...script, music: '' } })).toBe(false);
});

test('a wish is told of once: seen anywhere it is fulfilled, avoided only everywhere', () => {
  const report = (request: string, kind: string, status: 'applied' | 'unavailable') => ({
    ...{ request, kind, status },
  });
  // The two spellings of each wish differ only in spaces and so fall together. The cake has no
  // decisive report and gets no id.
  const reports = dedupePreferenceResults([
    [report('the  dog', 'include', 'unavailable'), report('rain', 'avoid', 'applied')],
    [report(' the dog', 'include', 'applied'), report('rain ', 'avoid', 'unavailable')],
    [{ request: 'cake', kind: 'include', status: 'not_applicable' }],
  ]);
  expect(reports.map(({ id, status }) => [id, status])).toEqual([
    [0, 'applied'],
    [1, 'unavailable'],
  ]);
});
