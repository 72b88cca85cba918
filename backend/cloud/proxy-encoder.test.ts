/*
 * Checks the encoder's command line, progress, stall limit and error messages against a shell
 * script that takes FFmpeg's place on the path. Each test writes its own script before encoding,
 * and the path is restored at the end.
 */
import { chmodSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { childProcesses } from '../tools/children.ts';
import { encodeProxy } from './proxy-encoder.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-encoder-'));
afterAll(() => {
  vi.unstubAllEnvs();
  removeFolder(folder);
});

/** Puts a program in FFmpeg's place that knows the newer option and then does as it is told. */
const standIn = (script: string): void => {
  const program = join(folder, 'ffmpeg');
  // The help query must exit here, or the test's own script would run for it and spoil what is
  // recorded.
  const answersHelp = 'case "$*" in *"-h full"*) echo "-display_rotation angle"; exit;; esac';
  writeFileSync(program, `#!/bin/sh\n${answersHelp}\n${script}\n`);
  chmodSync(program, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
};

const clip = { source: '/clip.mov', target: '/proxy.mp4', seconds: 3 };

test('an FFmpeg that can drop the rotation does all in one run', async () => {
  // 1,500,000 microseconds of a 3 second clip are the fraction 0.5 expected below.
  standIn(`echo "$@" > "${folder}/arguments"; echo out_time_us=1500000`);
  const heard: number[] = [];
  await encodeProxy({ ...clip, onProgress: (fraction) => heard.push(fraction) });
  expect(heard).toEqual([0.5]);
  const args = readFileSync(join(folder, 'arguments'), 'utf8');
  expect(args.replace(/-format_whitelist \S+ /, '')).toBe(
    '-y -hide_banner -nostats -v error -stats_period 0.25 -progress pipe:1 ' +
      '-display_rotation 0 -i /clip.mov -vf scale=-2:480 -c:v libx264 -preset veryfast -crf 26 ' +
      '-ac 1 -c:a aac -b:a 64k -movflags +faststart -f mp4 /proxy.mp4\n',
  );
});

test('an encode that repeats the same time is stopped', async () => {
  // Output keeps coming every 0.05 seconds, so only a limit that watches the encoded time can end
  // this run.
  standIn('while :; do echo out_time_us=1000; sleep 0.05; done');
  const encode = encodeProxy({ ...clip, stallMs: 300 });
  await expect(encode).rejects.toThrow('Footage preparation stopped progressing');
  // The rejection may arrive before the killed process is gone, hence the wait.
  await vi.waitFor(() => expect(childProcesses.size).toBe(0));
});

test('a failed encode says why', async () => {
  standIn('echo "disk full" >&2; exit 3');
  await expect(encodeProxy(clip)).rejects.toThrow('disk full');
  // With nothing on the error stream, the exit code is all that is left to report.
  standIn('exit 3');
  await expect(encodeProxy(clip)).rejects.toThrow('ffmpeg exit 3');
});
