/*
 * Tests the pipeline channels with short shell scripts in place of the real pipeline. A script
 * leaves traces in its output folder, such as its environment, a process id or a film, and the
 * tests read those to learn what the run was given and when it ended. They cover the passing of
 * clips and songs, the progress a page hears, cancelling, runs that meet each other, and programs
 * that fail to start. The application is shared by all tests, while the output folder and the
 * pushed messages are cleared before each.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { PipelineRunRequest } from '../../common/bridge/pipeline.ts';
import type { ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { lives } from '../../tests/support/processes.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { shipPipeline } from '../../tests/support/scripted-pipeline.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { pipelineChannels } from './pipeline-channels.ts';

const main = testCaller();
const app = testApplication({ mainWindow: () => ({ page: main.page }) as ShellWindow });
afterAll(app.remove);
const call = callerOf(app, pipelineChannels);
const folder = app.folders.application;
const output = join(app.folders.userData, 'projects/output');
const at = (name: string) => join(output, name);

/**
 * The file's content is its own relative path, so a link or copy under another name still tells
 * which clip it is.
 */
const clipAt = (path: string): string => {
  mkdirSync(join(folder, path, '..'), { recursive: true });
  writeFileSync(join(folder, path), path);
  return join(folder, path);
};

// Only the output folder is cleared: reels lie beside it and stay from one test to the next.
beforeEach(() => {
  removeFolder(output);
  main.pushed.length = 0;
});

/** What a run's pipeline finds in its environment. */
const environmentOf = async (film: PipelineRunRequest): Promise<Map<string, string>> => {
  // The script makes no film, hence the null `outputPath` expected of a successful run.
  shipPipeline(app, 'env > "$OUTPUT_DIR/environment"');
  expect(await call('run-pipeline', film)).toMatchObject({ code: 0, outputPath: null });
  const lines = readFileSync(at('environment'), 'utf8').split('\n');
  // Splits at the first `=` only, so a value may hold more of them: `A=b=c` gives `A` and `b=c`.
  return new Map(lines.map((line) => line.split(/=(.*)/s) as [string, string]));
};

test('the pipeline gets the sections’ clips in order, each under a name of its own', async () => {
  const [first, second, third] = ['a/C1.MOV', 'b/C1.MOV', 'c/C2.mp4'].map(clipAt);
  // `sectionOrder` differs from the order of the keys and must win. `constructor` is also a name
  // every plain object inherits, so a careless lookup would find a function there.
  const environment = await environmentOf({
    sections: {
      constructor: [],
      extra: [third as string, clipAt('c/notes.txt'), join(folder, 'gone.mp4')],
      dances: [second as string],
      preparation: [first as string],
      party: [join(folder, 'gone.mp4')],
    },
    sectionOrder: ['preparation', 'constructor', 'dances', 'party', 'extra'],
    sectionMeta: { dances: { type: 'ceremony', pct: 20 } },
    momentPicks: { [first as string]: [4] },
    shotCounts: {},
  });
  // Empty sections are gone, as is `party`, whose one file doesn't exist; `extra` keeps its video
  // but loses the text file and the missing clip. The type `ceremony` gives `dances` the id
  // `chupa`.
  expect(JSON.parse(environment.get('SECTIONS_JSON') ?? '')).toEqual([
    { id: 'hachragana', paths: [first] },
    { id: 'chupa', paths: [second], pct: 20 },
    { id: 'custom', paths: [third] },
  ]);
  const clips = environment.get('RAW_CLIPS_PATH') as string;
  const names = readdirSync(clips);
  // The number runs on through all sections. It keeps the film's order when sorted by name and
  // tells the two `C1.MOV` apart.
  expect(names).toEqual(['0000_C1.MOV', '0001_C1.MOV', '0002_C2.mp4']);
  expect(names.map((name) => readFileSync(join(clips, name), 'utf8'))).toEqual([
    'a/C1.MOV',
    'b/C1.MOV',
    'c/C2.mp4',
  ]);
  expect(environment.get('USER_MOMENTS_JSON')).toBe(JSON.stringify({ [first as string]: [4] }));
  // An empty choice is left out of the environment, not passed as `{}`.
  expect(environment.has('SHOT_COUNTS_JSON')).toBe(false);
  // Only links are cleared away, never the clips.
  await environmentOf({ sections: { party: [first as string] } });
  expect(readdirSync(clips)).toEqual(['0000_C1.MOV']);
  expect(existsSync(second as string)).toBe(true);
});

test('songs go as they are unless they fade; then the pipeline hears one mixed song', async () => {
  const songPath = await makeMedia(folder, 'song.wav', ...tone(4));
  const film = { videosPath: folder, songPath, songTrimStart: 1, song2Path: songPath };
  const plain = await environmentOf(film);
  const names = ['SONG_PATH', 'SONG_TRIM_START', 'SONG2_PATH', 'CROSSFADE_DURATION'];
  // Nothing fades here, so the pipeline gets the original path and does the trimming itself.
  expect(names.map((name) => plain.get(name))).toEqual([songPath, '1', songPath, '0']);

  const mixed = await environmentOf({ ...film, song2Path: undefined, song1FadeIn: 2 });
  const mix = at('_merged_song.mp3');
  // The mix has the trim and the fade in it already. Were the trim passed on as well, the song
  // would be cut twice.
  expect(names.map((name) => mixed.get(name))).toEqual([mix, ...Array(3).fill(undefined)]);
  // Mean loudness in decibels over 0.3 seconds; FFmpeg reports it in its log, hence `verbose`.
  const levelAt = async (from: number) => {
    const output = ['-af', `atrim=${from}:${from + 0.3},volumedetect`, '-f', 'null', '-'];
    const { log } = await runFFmpeg({ inputs: [{ file: mix }], output, verbose: true });
    return Number(/mean_volume: (\S+)/.exec(log)?.[1]);
  };
  // The fade lasts 2 seconds, so 2.3 lies just behind it at full level, while the very start is
  // nearly silent.
  expect(await levelAt(2.3)).toBeGreaterThan((await levelAt(0)) + 10);
});

test('the page hears of progress in whole numbers, and of nothing else', async () => {
  // The number 45 is written in two halves, 0.5 seconds apart. The relay's pause of 150 ms ends
  // between them, and it must hold back the 4 until its line is complete.
  shipPipeline(
    app,
    "printf 'PROGRESS_PCT:4'; sleep 0.5; printf '5\\nkey=secret\\n'; echo at/home >&2",
  );
  const { logPath } = await call('run-pipeline', {});
  const told = main.pushed.map(([, payload]) => payload as { type: string; data: string });
  expect(told.flatMap(({ data }) => data.split('\n'))).toEqual([
    ...['PROGRESS_PCT:45', 'Processing…'],
    'Processing…',
  ]);
  // The log keeps in full what the page was not shown.
  expect(readFileSync(logPath, 'utf8')).toMatch(/key=secret\n(?:.*\n)*=== Exit code: 0 ===/);
});

/** A pipeline with a program of its own, which tells its process id. */
const ENDLESS =
  'sleep 600 & echo $! > "$OUTPUT_DIR/pid.new"; mv "$OUTPUT_DIR/pid.new" "$OUTPUT_DIR/pid"; wait';
/**
 * The script writes the id under another name and then renames it, so once `pid` exists it is
 * complete.
 */
const started = async (): Promise<number> => {
  await vi.waitUntil(() => existsSync(at('pid')), 30_000);
  return Number(readFileSync(at('pid'), 'utf8'));
};

test('a cancelled run ends with all that it started', async () => {
  shipPipeline(app, ENDLESS);
  const run = call('run-pipeline', {});
  const child = await started();
  expect(await call('cancel-pipeline')).toBe(true);
  expect(await run).toMatchObject({ code: null, outputPath: null });
  // The id is that of the `sleep` which the script started, so this proves that the whole family
  // ended and not just the shell.
  await vi.waitUntil(() => !lives(child), 30_000);
  // Nothing runs any more, so there is nothing to cancel.
  expect(await call('cancel-pipeline')).toBe(false);
});

test('of runs that are started at once the last one alone goes on', async () => {
  shipPipeline(app, ENDLESS);
  const first = call('run-pipeline', {});
  const child = await started();
  // `ps` shows a state beginning with Z for a process that has ended but was not yet collected.
  // Any other state means that the first run's program still lives, and the script then leaves the
  // file `both`.
  const state = 'ps -o stat= -p "$(cat "$OUTPUT_DIR/pid")"';
  const wasAlive = `${state} | grep -q '^[^Z]' && touch "$OUTPUT_DIR/both"`;
  // The film's content is the footage path of the run that made it, which shows below that it came
  // from the third.
  shipPipeline(app, `${wasAlive}; echo "$RAW_CLIPS_PATH" > "$OUTPUT_DIR/lumbrae_highlights.mp4"`);
  // Started without waiting in between, so the third call arrives while the second is still taking
  // over from the first.
  const [second, third] = ['/second', '/third'].map((videosPath) =>
    call('run-pipeline', { videosPath }),
  );
  expect([await first, await second]).toMatchObject([{ code: null }, { code: null }]);
  expect(await third).toMatchObject({ code: 0, outputPath: at('lumbrae_highlights.mp4') });
  expect(readFileSync(at('lumbrae_highlights.mp4'), 'utf8')).toBe('/third\n');
  expect([lives(child), existsSync(at('both'))]).toEqual([false, false]);

  // That film is no result of a run that fails.
  shipPipeline(app, 'exit 3');
  // The third run's film still lies in the folder, yet a run that made none must not report it.
  expect(await call('run-pipeline', {})).toMatchObject({ code: 3, outputPath: null });
});

test('a project’s name does not lead out of the output folder', async () => {
  shipPipeline(app, 'touch "$OUTPUT_DIR/here"');
  for (const projectId of ['wedding_1', '../wedding', 'a b'])
    await call('run-pipeline', { projectId });
  // The first name gets a folder of its own; the other two don't qualify and fall back to the
  // output folder itself.
  expect([existsSync(at('wedding_1/here')), existsSync(at('here'))]).toEqual([true, true]);
  // A folder `wedding` beside `output` would show here. Tests that make reels come later, as they
  // add a folder at this level.
  expect(readdirSync(join(output, '..'))).toEqual(['output']);
});

/**
 * `__proto__` is a hard name for a clip: set on a plain object by assignment, it would change the
 * prototype and the entry would be lost.
 */
const reel = () => ({
  clips: [{ name: '__proto__', path: clipAt('r/a.mp4'), start: 3 }],
  starts: { a: 3 },
  songPath: '/song.mp3',
});

test('reels have folders of their own, also when they begin together', async () => {
  shipPipeline(app, 'env > "$OUTPUT_DIR/lumbrae_highlights.mp4"');
  const named = { ...reel(), name: 'Noa/Dan · 45s' };
  const reels = await Promise.all([call('run-reel', named), call('run-reel', reel())]);
  // A slash would split the name into folders, so it becomes a dash in the film's file name.
  expect(reels[0]?.outputPath).toMatch(/Noa-Dan · 45s\.mp4$/);
  // Both reels begin at the same moment, so a folder named by time alone could be shared; two
  // different paths show that it isn't.
  expect(new Set(reels.map(({ outputPath }) => outputPath)).size).toBe(2);
  const environment = readFileSync(reels[0]?.outputPath as string, 'utf8');
  for (const line of [
    'REEL_MODE=1',
    'REEL_LENGTH=45',
    'REEL_ALLOW_REUSE=0',
    'SONG_TRIM_START=0',
    `REEL_FILES_JSON={"__proto__":"${reel().clips[0]?.path}"}`,
    'SECTIONS_JSON={"order":["reel"],"clips":{"reel":["__proto__"]}}',
  ])
    expect(environment.split('\n')).toContain(line);
});

test('a cancelled reel ends and leaves nothing, while a highlights film goes on', async () => {
  shipPipeline(app, 'pwd > "$OUTPUT_DIR/started"; sleep 600');
  const [film, made] = [call('run-pipeline', {}), call('run-reel', reel())];
  const reels = join(app.folders.userData, 'projects/reels');
  // The reel's folder has a name the test doesn't know, so the trace is looked for in the whole
  // tree.
  const isStarted = () => readdirSync(reels, { recursive: true }).join().includes('started');
  await vi.waitUntil(() => existsSync(at('started')) && isStarted(), 30_000);
  expect(await call('cancel-pipeline', 'reels')).toBe(true);
  expect(await made).toEqual({ code: null, outputPath: null, cuts: [] });
  // The trace lay in the reel's own folder, so its absence shows that the folder was cleared.
  expect(isStarted()).toBe(false);
  // True only because the highlights film was still running after the reel was cancelled.
  expect(await call('cancel-pipeline')).toBe(true);
  expect(await film).toMatchObject({ code: null });
  expect(await call('cancel-pipeline', 'reels')).toBe(false);
});

test('a reel ends with its page', async () => {
  const reels = join(app.folders.userData, 'projects/reels');
  // A finished reel from before, which the clearing away of a broken one must leave alone.
  clipAt('user-data/projects/reels/reel_finished/Noa-Dan · 45s.mp4');
  const others = readdirSync(reels);
  const caller = testCaller();
  // Resolves with the handler that the run registers on its page; calling it plays the part of the
  // page going away.
  const leave = new Promise<() => void>((resolve) => {
    caller.page.onGone = resolve;
  });
  shipPipeline(app, 'sleep 600');
  const made = callerOf(app, pipelineChannels, caller)('run-reel', reel());
  // One more entry means that the reel has its folder, so there is something to clear when the
  // page goes.
  await vi.waitUntil(() => readdirSync(reels).length > others.length, 30_000);
  (await leave)();
  expect(await made).toMatchObject({ code: null });
  expect(readdirSync(reels)).toEqual(others);
});

test('a program that is not there or does not start is told, not waited for', async () => {
  // The program is there but may no longer be executed, so starting it fails with EACCES. Both
  // kinds of run must reject.
  chmodSync(join(app.folders.resources, 'pipeline/python/bin/python3'), 0o644);
  await expect(call('run-pipeline', {})).rejects.toThrow('EACCES');
  await expect(call('run-reel', reel())).rejects.toThrow('EACCES');
  // Now the script itself is missing, which each kind of run reports in its own words. The folder
  // isn't put back, which the last test can afford.
  removeFolder(app.folders.resources);
  await expect(call('run-pipeline', {})).rejects.toThrow('Pipeline not found. Reinstall the app.');
  await expect(call('run-reel', reel())).rejects.toThrow('Pipeline script not found');
});
