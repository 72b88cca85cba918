/*
 * Asks the media, scan and cloud channels for work on one file that makeEndlessFile has prepared
 * in place of footage on a lost drive. Each question goes through inTime and has to come back with
 * the channel's own answer for having got nothing, be it null, 0 or an object.
 */
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { cameraProbeChannels } from '../backend/cloud/camera-probes.ts';
import { proxyChannels } from '../backend/cloud/proxy-channels.ts';
import { filmstripChannels } from '../backend/media/filmstrips.ts';
import { posterChannels } from '../backend/media/posters.ts';
import { waveformChannels } from '../backend/media/waveforms.ts';
import { duplicateScanChannels } from '../backend/scans/duplicate-scan.ts';
import { soundScanChannels } from '../backend/scans/sound-scan.ts';
import { callerOf, testApplication } from './support/application.ts';
import { inTime, makeEndlessFile } from './support/endless-file.ts';

const app = testApplication();
/**
 * The groups are spread into one object, so if two had a channel of the same name, the later one
 * would answer.
 */
const call = callerOf(app, () => ({
  ...cameraProbeChannels(app),
  ...duplicateScanChannels(app),
  ...filmstripChannels(app),
  ...posterChannels(app),
  ...proxyChannels(app),
  ...soundScanChannels(app),
  ...waveformChannels(app),
}));

const filePath = join(app.folders.application, 'C0001.mkv');
const clip = { filePath, clipId: 'c' };
const files = [{ name: 'C0001.mkv', path: filePath }];
// Made while the module loads, so it is there before the first question.
makeEndlessFile(filePath);
afterAll(app.remove);

// The questions are functions so that each starts within its own test; plain calls would all start
// together while the table is built.
test.each<[string, () => Promise<unknown>, unknown]>([
  ['posters', () => call('generate-poster', { ...clip, at: 3, rotation: null }), null],
  ['filmstrips', () => call('generate-filmstrip', { ...clip, duration: 9 }), null],
  ['rotations', () => call('probe-rotations', { filePaths: [filePath] }), { rotTags: {} }],
  ['proxies', () => call('make-proxy', { filePath }), { code: 'source_unreadable' }],
  ['waveforms', () => call('audio-waveform', { filePath, points: 4096 }), null],
  ['silences', () => call('detect-song-leading-silence', filePath), 0],
  ['stills', () => call('dup-extract-frames', { files }), { error: 'Footage preview timed out' }],
  ['sound scans', () => call('audio-scan-prepare', { files }), { ok: false }],
])('%s give a lost drive up', async (_what, ask, answer) => {
  const given = await inTime(ask);
  // An object needs to match only in the members given. null is an 'object' too, so the second
  // condition sends it to toBe.
  if (typeof answer === 'object' && answer) expect(given).toMatchObject(answer);
  else expect(given).toBe(answer);
});
