/*
 * Checks how footageCheckOf joins the picture scan, the sound scan and the reach of the footage
 * into one state. The first table leaves speech out and varies the picture scan and the footage.
 * The second keeps the picture scan complete and the footage at hand, so that its result depends
 * on the sound alone.
 */
import { expect, test } from 'vitest';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { AudioScanState } from '../../../common/films/sound-map.ts';
import { scanOf } from '../../../tests/support/film.ts';
import { NO_SPEECH_WANTED, type SoundOutlook } from '../../documentary/model/film-sound.ts';
import { footageSignature } from '../../film/model/scan-records.ts';
import type { FootageState } from '../footage/footage.ts';
import { footageCheckOf } from './footage-check.ts';

const files = [{ path: '/a.mp4', name: 'a.mp4', duration: 5 }];
const signature = footageSignature(files);
const done = scanOf(files);

const atWork: FootageState = { reach: 'online', confirmed: true };
/**
 * Reachable, but not confirmed since the film was opened: an idle check then counts as failed,
 * because nothing begins by itself.
 */
const reopened: FootageState = { reach: 'online', confirmed: false };
const unplugged: FootageState = { reach: 'offline', confirmed: true };

// The same failed session reads as running or failed depending on two things: whether the footage
// is online and confirmed, and whether retries are left, which is so at 1 and no longer at 2.
test.each<[string, DupScanSession, FootageState, string]>([
  ['nothing was asked yet', { status: 'idle' }, atWork, 'idle'],
  ['the film was opened without a scan', { status: 'idle' }, reopened, 'failed'],
  ['stills are being made', { status: 'preparing', signature }, atWork, 'running'],
  ['the service looks at them', { status: 'waiting', signature }, reopened, 'running'],
  ['it goes on by itself', { status: 'failed', signature, autoRetries: 1 }, atWork, 'running'],
  ['it goes on once its drive is back', { status: 'failed', signature }, unplugged, 'failed'],
  ['it was tried often enough', { status: 'failed', signature, autoRetries: 2 }, atWork, 'failed'],
  ['all is known', done, reopened, 'done'],
  ['other footage was scanned', { ...done, signature: '/b.mp4' }, atWork, 'idle'],
])('the check of the footage where %s', (_case, dupScan, footage, expected) => {
  // With speech not wanted, this idle sound scan must not pull the result down to idle.
  const audioScan: AudioScanState = { status: 'idle', signature: '', error: '' };
  expect(footageCheckOf({ files, dupScan, audioScan }, footage, NO_SPEECH_WANTED)).toBe(expected);
});

test.each<[AudioScanState['status'], Partial<SoundOutlook>, string]>([
  ['preparing', {}, 'running'],
  ['done', {}, 'done'],
  ['done', { waiting: true }, 'running'],
  ['failed', { waiting: true }, 'running'],
  ['failed', { without: 'sound' }, 'done'],
])('where speech is wanted, its scan is %s and it is %j', (status, outlook, expected) => {
  // The signature has to be that of the files, or the sound would count as idle whatever its
  // status.
  const audioScan = { status, signature, error: '' };
  const sound = { ...NO_SPEECH_WANTED, on: true, ...outlook };
  expect(footageCheckOf({ files, dupScan: done, audioScan }, atWork, sound)).toBe(expected);
});
