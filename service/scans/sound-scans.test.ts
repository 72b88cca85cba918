import { spawnSync } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { openTestHouse } from '../test-client.ts';
import { readSpans } from './speech.ts';

const filters = spawnSync('ffmpeg', ['-hide_banner', '-filters'], { encoding: 'utf8' }).stdout;
const hasRecogniser = !spawnSync('pocketsphinx_continuous', ['-version']).error;

test.skipIf(!filters.includes(' flite ') || !hasRecogniser)(
  'spoken words come back at the time they were said',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'tovix-speech-'));
    const house = await openTestHouse();
    try {
      const speech = "flite=text='we celebrate the wedding of two friends':voice=slt,adelay=3000";
      const args = ['-f', 'lavfi', '-i', speech, '-ar', '16000'];
      const reel = await makeMedia(folder, 'reel.mp3', ...args);
      const token = await house.signIn('ada@example.com');
      const { scanId, uploadUrl } = (
        await house.call('POST', '/veloran/audio-scan/upload', { size: 1 }, token)
      ).data;
      await house.call('PUT', uploadUrl, await readFile(reel));
      await house.call('POST', '/veloran/audio-scan/start', { scanId }, token);
      const result = `/veloran/audio-scan/result/${scanId}`;
      const reply = await vi.waitFor(async () => {
        const { data } = await house.call('GET', result, undefined, token);
        expect(data.status).toBe('done');
        return data;
      });
      const wedding = reply.result.words.find((word: { text: string }) => word.text === 'wedding');
      expect(wedding.start).toBeGreaterThan(3.5);
      expect(wedding.end).toBeLessThan(5.5);
    } finally {
      await house.end();
      await rm(folder, { recursive: true, force: true });
    }
  },
);

test('without words, the spans between the pauses are told, long ones in pieces', () => {
  const log = [
    ...['lavfi.silence_start=0', 'lavfi.silence_end=4.5', 'lavfi.silence_duration=4.5'],
    ...['lavfi.silence_start=6', 'lavfi.silence_end=10', 'lavfi.silence_start=10.1'],
    'lavfi.silence_end=14',
  ].join('\n');
  const spans = readSpans(log, 30).map(({ start, end }) => [start, end]);
  expect(spans).toEqual([
    [4.5, 6],
    [14, 22],
    [22, 30],
  ]);
  expect(readSpans('', 5)).toHaveLength(1);
});
