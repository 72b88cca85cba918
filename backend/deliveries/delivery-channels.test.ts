/*
 * Calls the delivery channels of a test application as a page would: which file an HD film gets,
 * whether a film still stands in its place, how it is copied to a chosen one and how clips are
 * joined. The tests share the folders and the registry of names, so a name given in one is taken
 * in the next. The save dialog is played by `save`, which answers with `chosen` and keeps what it
 * was asked.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { HdOutputPath } from '../../common/bridge/deliveries.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import type { SaveDialog } from '../../shell/types.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { withScriptedFFmpeg } from '../../tests/support/scripted-ffmpeg.ts';
import { slots } from '../tools/children.ts';
import { deliveryChannels } from './delivery-channels.ts';
import { noteHdFilm } from './hd-paths.ts';

/**
 * The user's answer to the save dialog; null is a cancel. It outlives a test, so whoever sets it
 * decides what later exports meet.
 */
let chosen: string | null = null;
const asked: SaveDialog[] = [];
const save = async (dialog: SaveDialog) => {
  asked.push(dialog);
  return chosen;
};
const revealPath = vi.fn(async (_path: string) => {});
const desktop = { ...testApplication().desktop, revealPath };
const app = testApplication({ dialogs: { open: async () => null, save }, desktop });
afterAll(app.remove);
const call = callerOf(app, deliveryChannels);
const folder = app.folders.application;

const downloads = join(app.folders.downloads, 'Tovix — highlights');
const registry = join(app.folders.userData, 'delivery-names.json');
/**
 * Asking is also what gives a film its name, so a first call for a job changes the registry. The
 * folder and the separator after it are cut from the path.
 */
const nameOf = async (jobId: string, more = {}): Promise<string> => {
  const answer = await call('hd-output-path', { jobId, ...more });
  expect(answer).toMatchObject({ ok: true });
  return (answer as HdOutputPath & { ok: true }).outPath.slice(downloads.length + 1);
};

test('each cloud film has one HD file, which is no other film’s', async () => {
  const day = { weddingDate: '2024-06-15' };
  mkdirSync(downloads, { recursive: true });
  // A film already there under this name keeps it, though the registry has no entry for its job.
  writeFileSync(join(downloads, 'highlight_HD_old.mp4'), '');
  // The last two ids are names that every plain object inherits: looked up carelessly, they would
  // seem to have an entry before one was made.
  const names: [jobId: string, name: string][] = [
    ['one', '15.06.2024 - Highlights.mp4'],
    ['two', '15.06.2024 - Highlights (2).mp4'],
    ['old', 'highlight_HD_old.mp4'],
    ['constructor', '15.06.2024 - Highlights (3).mp4'],
    ['__proto__', '15.06.2024 - Highlights (4).mp4'],
  ];
  // The second round must repeat the first. No file is written for the new names, so a free place
  // on the disk is not enough to give them out again.
  for (const [jobId, name] of [...names, ...names]) expect(await nameOf(jobId, day)).toBe(name);
  // What is no part of an id is dropped, which leaves `one` here and nothing at all in the next
  // call.
  expect(await nameOf('../one')).toBe(names[0]?.[1]);
  expect(await call('hd-output-path', { jobId: '/../.' })).toEqual({
    ok: false,
    error: 'bad jobId',
  });
});

// A file of up to 1024 bytes does not count as a film; one byte more does.
test.each([
  [1024, false],
  [1025, true],
])('a film of %i bytes exists: %s', async (size, exists) => {
  const outPath = join(downloads, await nameOf(`sized${size}`));
  writeFileSync(outPath, Buffer.alloc(size));
  expect(await call('hd-output-path', { jobId: `sized${size}` })).toMatchObject({ exists });
});

test('an HD film that was there once is remembered, also one of an older version', async () => {
  const stateOf = (jobId: string) => call('hd-output-path', { jobId });
  const outPath = join(downloads, await nameOf('archived'));
  expect(await stateOf('archived')).toMatchObject({ exists: false, wasMade: false });
  writeFileSync(outPath, Buffer.alloc(2000));
  // No other call sees the film before it is removed, so this one has to be enough for it to be
  // remembered.
  expect(await stateOf('archived')).toMatchObject({ exists: true, wasMade: true });
  rmSync(outPath);
  expect(await stateOf('archived')).toMatchObject({ exists: false, wasMade: true });

  const list = join(app.folders.userData, 'made-hd-films.json');
  rmSync(list);
  // With the list gone, `one`, which got its name in an earlier test, counts as made; `new`, asked
  // for here for the first time, does not.
  expect(await stateOf('one')).toMatchObject({ exists: false, wasMade: true });
  expect(await stateOf('new')).toMatchObject({ exists: false, wasMade: false });
});

test('a film whose place another has taken is missing, and is made beside that one', async () => {
  const film = Buffer.alloc(2000, 'their own film');
  const other = Buffer.alloc(2000, 'another couple’s');
  const outPath = join(downloads, await nameOf('ada'));
  const isThere = (...madeFor: string[]) => call('is-film-there', { path: outPath, madeFor });
  expect(await isThere('ada')).toBe(false);
  // Older versions noted nothing: their films are where their records say.
  writeFileSync(outPath, film);
  expect(await isThere('ada')).toBe(true);
  await noteHdFilm(app.folders, outPath);
  // Once noted, the film belongs to its job: one match among several ids is enough, and a
  // stranger's id gets nothing.
  expect([await isThere('ada'), await isThere('zaze_1', 'ada'), await isThere('eve')]).toEqual([
    ...[true, true, false],
  ]);
  // Both films have 2000 bytes, so their size cannot tell them apart. The first one's bytes,
  // written back below, count again although the file is newer.
  writeFileSync(outPath, other);
  expect(await isThere('ada')).toBe(false);
  writeFileSync(outPath, film);
  expect(await isThere('ada')).toBe(true);

  writeFileSync(join(folder, 'round.mp4'), other);
  // The user saves another film over this one. The job must then get a new path, and the same one
  // at each later call.
  chosen = outPath;
  await call('export-draft-movie', { moviePath: join(folder, 'round.mp4'), sources: [] });
  chosen = null;
  const next = await call('hd-output-path', { jobId: 'ada' });
  expect(next).toMatchObject({ ok: true, exists: false, wasMade: true });
  expect(next).not.toMatchObject({ outPath });
  expect(await call('hd-output-path', { jobId: 'ada' })).toEqual(next);
});

test('an HD film of others’ clips is none of a couple who found their own', async () => {
  const outPath = join(downloads, await nameOf('lia'));
  // Two clips of one name in different folders, of 3 and 4 bytes. The film is noted as made of the
  // first, so it does not exist for a couple whose source is the second.
  const [theirs, own] = ['Card/C1.mp4', 'Archive/C1.mp4'].map((name) => join(folder, name));
  for (const [path = '', bytes] of [[theirs, 3] as const, [own, 4] as const]) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, Buffer.alloc(bytes));
  }
  writeFileSync(outPath, Buffer.alloc(2000, 'a film of the wrong card'));
  await noteHdFilm(app.folders, outPath, [theirs ?? '']);
  const exists = (bytes: number, path = '') =>
    call('hd-output-path', { jobId: 'lia', sources: [{ path, bytes }] });
  expect(await exists(3, theirs)).toMatchObject({ exists: true });
  expect(await exists(4, own)).toMatchObject({ exists: false });
});

test('what an interrupted write left of the names does not cost the films theirs', async () => {
  const before = await nameOf('kept');
  await nameOf('later');
  const text = readFileSync(registry, 'utf8');
  // Half of the JSON cannot be parsed, yet the film must keep the name it had.
  writeFileSync(registry, text.slice(0, text.length / 2));
  expect(await nameOf('kept')).toBe(before);
  writeFileSync(registry, '{');
  // With the backup gone as well, names start afresh; the call must still answer and not fail.
  rmSync(`${registry}.bak`);
  expect(await nameOf('fresh')).toMatch(/^Highlights/);
});

test('a film is copied to where the user wants it, and shown there', async () => {
  const moviePath = join(folder, 'round.mov');
  writeFileSync(moviePath, 'film');
  const film = { moviePath, sources: [], suggestedName: '15.06.2024 - A/B: Film?' };
  // Nothing is chosen yet, and a cancel is no failure.
  expect(await call('export-draft-movie', film)).toEqual({ ok: true, canceled: true });
  // The slash, the colon and the question mark each become a hyphen. The ending and the filter
  // follow the film itself, here mov and not mp4.
  expect(asked.at(-1)).toEqual({
    title: 'Export film',
    defaultPath: join(app.folders.desktop, '15.06.2024 - A-B- Film-.mov'),
    filters: [{ name: 'Video', extensions: ['mov'] }],
  });
  chosen = join(folder, 'copy.mov');
  expect(await call('export-draft-movie', film)).toEqual({ ok: true, file: chosen });
  expect(readFileSync(chosen, 'utf8')).toBe('film');
  expect(revealPath).toHaveBeenCalledWith(chosen);

  // Whoever sends it later is led to the copy, for as long as it is there.
  expect(await call('find-film-copy', moviePath)).toBe(chosen);
  // Another content at the same path is no copy of the film any more.
  writeFileSync(chosen, 'another film');
  expect(await call('find-film-copy', moviePath)).toBeNull();

  const gone = { sources: [], moviePath: join(folder, 'gone.mp4') };
  expect(await call('export-draft-movie', gone)).toEqual({
    ok: false,
    error: 'Movie file not found',
  });
});

let clips: string[];
/**
 * A quoted path would end at this apostrophe unless it is escaped.
 */
const dana = join(folder, "Dana's");
beforeAll(async () => {
  mkdirSync(dana);
  clips = await makeColourClips(dana, 2, { seconds: 1 });
});

test('clips join into one film without being encoded again', async () => {
  const film = { outputDir: dana, clipPaths: clips };
  const path = await call('export-timeline-video', film);
  expect(path).toBe(join(dana, 'Film.mp4'));
  // Each clip lasts one second of 25 frames, so the second ends at 50.
  expect(await readColourShots(path)).toMatchObject([
    { clip: 0, to: 25 },
    { clip: 1, to: 50 },
  ]);
  await expect(
    call('export-timeline-video', { outputDir: dana, clipPaths: [join(dana, 'gone.mp4')] }),
  ).rejects.toThrow(/^ffmpeg failed$/);
  // The failed join leaves no work file behind and does not touch the film made before.
  expect(readdirSync(dana).sort()).toEqual(['C0001.mp4', 'C0002.mp4', 'Film.mp4']);
});

test('a second join takes over from the first', async () => {
  const started = join(folder, 'started');
  // The first run finds no marker, sets it and sleeps; a run that finds it becomes the real
  // ffmpeg. Through `exec` the sleep takes the place of the shell, so ending that process ends the
  // wait too.
  const script = `[ -e '${started}' ] && exec "$FFMPEG" "$@"; touch '${started}'; exec sleep 60`;
  const film = { outputDir: dana, clipPaths: clips, outputName: 'First.mp4' };
  const first = withScriptedFFmpeg(folder, script, () => call('export-timeline-video', film));
  // Caught at once, because the first join fails while the second is still awaited, and a
  // rejection without a handler would fail the run.
  const ended = first.catch((error: Error) => error.message);
  // The second join must not begin before the first has a process to be ended.
  await vi.waitUntil(() => existsSync(started), 30_000);
  await call('export-timeline-video', { ...film, outputName: 'Second.mp4' });
  expect(await ended).toBe('ffmpeg failed');
  expect(slots.exportProc).toBeNull();
  expect(readdirSync(dana)).toContain('Second.mp4');
  expect(readdirSync(dana)).not.toContain('First.mp4');
});
