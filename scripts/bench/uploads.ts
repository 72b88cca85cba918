/*
 * Measures two things: an upload against curl to the same local server, and the making of proxies
 * against the same FFmpeg commands run by a shell. Each part makes its own files, runs both sides
 * in turns and compares medians. The upload is a ratio of rates with a lower bound, the proxies a
 * ratio of times with an upper one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { uploadToPresignedUrl } from '../../backend/cloud/presigned-upload.ts';
import { proxyChannels } from '../../backend/cloud/proxy-channels.ts';
import { proxyRuns } from '../../backend/cloud/proxy-encoder.ts';
import { ffmpegArguments } from '../../backend/tools/run-ffmpeg.ts';
import { createSlots } from '../../backend/tools/slots.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { median, type Row, timedInTurns } from './rows.ts';

/**
 * Any end but exit code 0 throws, a signal's null included, so that a failed command is not
 * counted as a time.
 */
const runProgram = async (program: string, args: string[]): Promise<void> => {
  const [code] = await once(spawn(program, args, { stdio: 'ignore' }), 'close');
  if (code !== 0) throw new Error(`${program} ended with ${code}`);
};

/** Takes every file and forgets it; runs by itself, since both clients must find it equally free. */
const STORE = `
  const store = require('node:http').createServer((request, response) => {
    request.resume();
    request.on('end', () => response.end());
  });
  store.listen(0, '127.0.0.1', () => console.log(store.address().port));
`;

const upload = async (folder: string): Promise<Row> => {
  const filePath = join(folder, 'film.mp4');
  writeFileSync(filePath, Buffer.alloc(512 * 1024 * 1024, 7));
  const store = spawn(process.execPath, ['-e', STORE], { stdio: ['ignore', 'pipe', 'inherit'] });
  // The store prints its port once it listens, so its first output gives the address and also says
  // that it can be reached.
  const [port] = await once(store.stdout, 'data');
  const url = `http://127.0.0.1:${String(port).trim()}/film.mp4`;
  const ours = async () => {
    const result = await uploadToPresignedUrl({ url, filePath }, () => {});
    if (!result.ok) throw new Error(result.error);
  };
  // With -f curl exits with an error when the server answers with one, which runProgram turns into
  // a throw.
  const curl = () => runProgram('curl', ['-sf', '-T', filePath, url]);
  // One upload of each goes unmeasured, to keep first-time costs out of the nine turns.
  await ours();
  await curl();
  const times = await timedInTurns(9, ours, curl);
  store.kill();
  rmSync(filePath);
  // The bytes are equal, so plain over own compares rates: 450 ms for curl and 500 ms for ours
  // give 0.9, the lowest that keeps the goal.
  const own = median(times.own);
  const plain = median(times.bare);
  const rate = (time: number) => `${Math.round(512_000 / time)} MiB/s`;
  return {
    name: 'an upload against curl to the same server',
    ratio: plain / own,
    goal: { atLeast: 0.9 },
    detail: `${rate(own)} against ${rate(plain)}`,
  };
};

const CLIPS = 8;
/**
 * Limits both sides alike, as slots for our calls and as processes for xargs.
 */
const AT_ONCE = 4;

/**
 * A quote inside the word closes the string, adds an escaped quote and opens it again: it's
 * becomes 'it'\''s'.
 */
const quoted = (word: string): string => `'${word.replaceAll("'", `'\\''`)}'`;

const proxies = async (): Promise<Row> => {
  const app = testApplication();
  const bare = join(app.folders.application, 'bare');
  mkdirSync(bare);
  const first = await makeMedia(
    app.folders.application,
    'clip.mp4',
    ...tone(20),
    ...video(20, '1920x1080'),
  );
  const clips = Array.from({ length: CLIPS }, (_, index) => first.replace('clip', `clip${index}`));
  for (const [index, clip] of clips.entries()) {
    copyFileSync(first, clip);
    const target = join(bare, `${index}.mp4`);
    // The runs come from the application's own code, so both sides encode with the same settings.
    const runs = await proxyRuns(clip, target, `${target}.between.mp4`);
    const commands = runs.map(ffmpegArguments);
    const lines = commands.map((args) => ['ffmpeg', ...args].map(quoted).join(' '));
    // Joined by &&, a clip's later command starts only if the one before it succeeded.
    writeFileSync(join(bare, `${index}.sh`), lines.join(' &&\n'));
  }
  const scripts = clips.map((_, index) => quoted(join(bare, `${index}.sh`))).join(' ');
  // Prints one script path to a line; xargs hands each to a shell of its own, four at a time.
  const shell = () =>
    runProgram('sh', ['-c', `printf '%s\\n' ${scripts} | xargs -P ${AT_ONCE} -n 1 sh`]);

  const cache = join(app.folders.userData, 'proxies_v4_480p');
  const ours = async () => {
    const call = callerOf(app, proxyChannels);
    const inSlot = createSlots(AT_ONCE);
    const prepare = (filePath: string) => inSlot(() => call('make-proxy', { filePath }));
    await Promise.all(clips.map(prepare));
    // The count must be read before the folder goes, and the folder must go so that the next turn
    // encodes again instead of finding finished proxies.
    if (readdirSync(cache).length !== CLIPS) throw new Error('A proxy is missing');
    rmSync(cache, { recursive: true });
  };
  const times = await timedInTurns(5, ours, shell);
  app.remove();
  const own = median(times.own);
  const plain = median(times.bare);
  return {
    name: `proxies of ${CLIPS} clips against the same FFmpeg commands in a shell`,
    ratio: own / plain,
    goal: { atMost: 1.1 },
    detail: `${Math.round(own)} ms against ${Math.round(plain)} ms`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  const app = testApplication();
  const uploaded = await upload(app.folders.application);
  // The upload's application is removed before its row is handed out, so nothing of it waits on
  // the reader.
  app.remove();
  yield uploaded;
  yield await proxies();
}
