import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { childProcesses } from '../tools/children.ts';
import { encodeProxy } from './proxy-encoder.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-encoder-'));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** Puts a program in FFmpeg's place that knows the newer option and then does as it is told. */
const standIn = (script: string): void => {
  const program = join(folder, 'ffmpeg');
  const answersHelp = 'case "$*" in *"-h full"*) echo "-display_rotation angle"; exit;; esac';
  writeFileSync(program, `#!/bin/sh\n${answersHelp}\n${script}\n`);
  chmodSync(program, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
};

test('an FFmpeg that can drop the rotation does all in one run', async () => {
  standIn(`echo "$@" > "${folder}/arguments"; printf 'out_time_us=-5\\nout_time_ms=15'
    sleep 0.1; printf '00000\\r\\nout_time_us=N/A\\n'`);
  const seconds: number[] = [];
  await encodeProxy('/clip.mov', '/proxy.mp4', (at) => seconds.push(at));
  expect(seconds).toEqual([1.5]);
  expect(readFileSync(join(folder, 'arguments'), 'utf8')).toBe(
    '-y -nostats -stats_period 0.25 -progress pipe:1 -display_rotation 0 -i /clip.mov ' +
      '-vf scale=-2:480 -c:v libx264 -preset veryfast -crf 26 ' +
      '-ac 1 -c:a aac -b:a 64k -movflags +faststart -f mp4 /proxy.mp4\n',
  );
});

test('an encode that repeats the same time is stopped', async () => {
  standIn('while :; do echo out_time_us=1000; sleep 0.05; done');
  const encode = encodeProxy('/clip.mov', '/proxy.mp4', () => {}, 300);
  await expect(encode).rejects.toThrow('Footage preparation stopped progressing');
  await vi.waitFor(() => expect(childProcesses.size).toBe(0));
});

test('a failed encode says why', async () => {
  standIn('echo "disk full" >&2; exit 3');
  await expect(encodeProxy('/a', '/b', () => {})).rejects.toThrow('disk full');
  standIn('exit 3');
  await expect(encodeProxy('/a', '/b', () => {})).rejects.toThrow('ffmpeg exit 3');
});
