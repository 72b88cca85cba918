/*
 * Runs soundOutlook over a table of states, each laid as a small change over one baseline in which
 * the sound is heard and the script is done. Results are compared whole, so a case fails when a
 * flag beside the one it is about turns out differently.
 */
import { expect, test } from 'vitest';
import type { AudioScanState, StoredSoundMap } from '../../../common/films/sound-map.ts';
import { soundOutlook } from './film-sound.ts';

/**
 * Only a finished scan gets a map. The 'silence' answer needs one, and its being there is enough,
 * so an empty file list will do.
 */
const scanOf = (status: AudioScanState['status']): AudioScanState => ({
  ...{ status, signature: 'now', error: '' },
  map: status === 'done' ? ({ files: [] } as unknown as StoredSoundMap) : null,
});
/**
 * The signature equals the one in scanOf, so changing it alone makes a finished or failed scan
 * count as one of other footage.
 */
const heard = {
  ...{ available: true, willRetry: false, hasSpeech: true, signature: 'now' },
  ...{ scan: scanOf('done'), recorderStatus: 'idle' as const, script: 'done' as const },
};

const READY = { on: true, waiting: false, unproposed: false, without: null };
const WAITING = { ...READY, waiting: true };
/**
 * A film that goes without its speech waits for nothing, hence READY as the base.
 */
const without = (reason: string) => ({ ...READY, without: reason });

test.each<[string, Partial<Parameters<typeof soundOutlook>[0]>, object]>([
  ['all is there', {}, READY],
  ['the service is not known yet', { available: null }, { ...WAITING, on: false }],
  ['the service is down', { available: false }, { ...without('service'), on: false }],
  ['the clips are listened to', { scan: scanOf('preparing') }, WAITING],
  ['other clips were listened to', { signature: 'other' }, WAITING],
  ['listening failed, and begins again', { scan: scanOf('failed'), willRetry: true }, WAITING],
  ['listening failed for good', { scan: scanOf('failed') }, without('sound')],
  ['nobody speaks', { hasSpeech: false }, without('silence')],
  ['recorders may have heard more', { hasSpeech: false, recorderStatus: 'preparing' }, WAITING],
  ['the recorders failed', { recorderStatus: 'failed' }, without('recorders')],
  ['nobody has written a script', { script: 'idle' }, { ...WAITING, unproposed: true }],
  ['the script is being written', { script: 'preparing' }, WAITING],
  ['nothing fits the script', { script: 'empty' }, without('script')],
  ['nobody could propose a script', { script: 'failed' }, without('proposals')],
  ['the script belongs to the last sound', { script: 'failed', signature: 'other' }, WAITING],
])('a film that wants speech, where %s', (_case, change, expected) => {
  expect(soundOutlook({ ...heard, ...change })).toEqual(expected);
});
