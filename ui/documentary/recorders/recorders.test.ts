import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SoundMap } from '../../../common/films/sound-map.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';

import { createDocumentaryRecorders } from './recorders.ts';
import { mergeRecorderTranscripts } from './transcripts.ts';

const CAMERA = { path: '/cam.mp4', name: 'cam.mp4' };
const BED = { path: '/bed.wav', name: 'cam.mp4', fingerprint: 'f' };
const MAP: SoundMap = { schema: 'tovix_audio_map_v1', signature: 's', files: [BED] };

const prepare = vi.fn();
const saved = new Map<string, string>();
const store = {
  getItem: (key: string) => saved.get(key) ?? null,
  setItem: (key: string, text: string) => void saved.set(key, text),
};

beforeEach(() => {
  vi.useFakeTimers();
  saved.clear();
  prepare.mockReset();
  openCloudPage({
    documentaryRecordersPrepare: prepare,
    audioScanPrepare: async () => ({ ok: true, signature: 's', mapPath: '/map.json', reels: [] }),
    readJsonFile: async () => MAP,
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = () => {
  const recorders = createDocumentaryRecorders(store);
  recorders.give({ enabled: true, files: [CAMERA], storageKey: 'list' });
  return recorders;
};
const settle = () => vi.advanceTimersByTimeAsync(600);

test('what a recorder heard takes the place of what its camera heard', async () => {
  const matches = [{ start: 0, end: 9, offset: 3, recorder: '/rec.wav' }];
  const origin = {
    path: BED.path,
    originalPath: CAMERA.path,
    name: 'cam.mp4',
    duration: 9,
    matches,
  };
  prepare.mockResolvedValue({ prepared: [origin], report: [] });
  const recorders = open();
  recorders.replaceRecorders(['/rec.wav', '/notes.txt']);
  await settle();
  expect(recorders.state.getState().status).toBe('idle');
  recorders.start();
  expect(recorders.state.getState().status).toBe('preparing');
  await settle();
  const { status, result } = recorders.state.getState();
  expect(status).toBe('done');
  const heard = { ...MAP, files: [{ ...CAMERA, fingerprint: 'c' }] };
  expect(mergeRecorderTranscripts(heard, result)?.files).toEqual([
    expect.objectContaining({
      ...{ path: CAMERA.path, audioPath: BED.path },
      recorderSync: { originalPath: CAMERA.path, matches },
    }),
  ]);
  recorders.replaceRecorders([]);
  expect(recorders.state.getState()).toEqual({ status: 'idle', result: null });
});

test('films of the same recorders share a failure until one tries again', async () => {
  prepare.mockRejectedValue(new Error('unreadable'));
  saved.set('list', '["/shared.wav"]');
  const films = [open(), open()];
  for (const recorders of films) recorders.start();
  await settle();
  expect(films.map(({ state }) => state.getState().status)).toEqual(['failed', 'failed']);
  expect(prepare).toHaveBeenCalledTimes(3);
  prepare.mockResolvedValue({ prepared: [], report: [] });
  films[0]?.retry();
  await settle();
  expect(films.map(({ state }) => state.getState().status)).toEqual(['done', 'failed']);
});

test('a sixth recorder is left out wherever its name stands', () => {
  const recorders = open();
  recorders.replaceRecorders(['/f.wav', '/e.WAV', '/d.aif', '/c.ogg', '/b.wma', '/a.wav']);
  expect(JSON.parse(saved.get('list') ?? '')).toEqual([
    ...['/b.wma', '/c.ogg', '/d.aif', '/e.WAV', '/f.wav'],
  ]);
});
