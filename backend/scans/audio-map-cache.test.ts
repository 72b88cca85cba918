/*
 * Checks when a finished sound map answers for sources that are the same, a part of a scan, moved,
 * changed or out of reach. `store` writes a map under the signature of real files on a pretend
 * drive, and `find` looks it up and reduces it to file names. The tests share both folders, so
 * they rely on these being emptied and filled again before each one.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { SourceStamp } from '../../common/films/sound-map.ts';
import { testApplication } from '../../tests/support/application.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { readCompletedAudioMap, rememberAudioSources } from './audio-map-cache.ts';
import { scanSignature, soundFingerprint } from './sound-sources.ts';

const app = testApplication();
afterAll(app.remove);
const drive = join(app.folders.application, 'drive');
const root = join(app.folders.application, 'maps');

/** Three cameras and a drone that has no sound. */
const [one, two, three, drone] = ['1.mp4', '2.mp4', '3.mp4', 'drone.mp4'].map((name) =>
  join(drive, name),
) as [string, string, string, string];
const all = [one, two, three, drone];

const stampsOf = (paths: string[]): Promise<SourceStamp[]> =>
  Promise.all(paths.map(async (path) => ({ path, fingerprint: await soundFingerprint(path) })));

/** Stores the finished map of a scan of all sources, in which the drone has no row. */
const store = async (
  more: { inventory: boolean; name?: string },
  sources = all,
): Promise<string> => {
  const stamps = await stampsOf(sources);
  const signature = scanSignature(stamps);
  // The signature counts the drone, these rows do not: without an inventory, the map alone cannot
  // account for its own signature.
  const files = stamps.filter(({ path }) => path !== drone);
  const file = join(root, `${more.name ?? signature}.audio-map.json`);
  writeFileSync(file, JSON.stringify({ schema: 'tovix_audio_map_v1', signature, files }));
  if (more.inventory) rememberAudioSources(root, signature, stamps);
  return file;
};

const find = async (paths: string[], savedMap?: string): Promise<string[] | null> => {
  const map = await readCompletedAudioMap(
    root,
    paths.map((path) => ({ path })),
    savedMap,
  );
  return map?.files.map(({ path }) => basename(path)) ?? null;
};

beforeEach(() => {
  for (const folder of [drive, root]) {
    removeFolder(folder);
    mkdirSync(folder);
  }
  // With its own path as content, no file equals another.
  for (const path of all) writeFileSync(path, path);
});

test('a scan is found for its sources and for any part of them', async () => {
  await store({ inventory: true });
  expect(await find([drone, three, two, one])).toEqual(['1.mp4', '2.mp4', '3.mp4']);
  // A part comes in the order asked for and without duplicates, while the full set above keeps the
  // order of the map.
  expect(await find([three, one, one])).toEqual(['3.mp4', '1.mp4']);
  expect(await find([two, drone])).toEqual(['2.mp4']);
  expect(await find([])).toBeNull();
});

test('an older map is found although nothing lists its silent sources', async () => {
  await store({ inventory: false });
  expect(await find([three, one])).toEqual(['3.mp4', '1.mp4']);
  // The drone is in no row, but added to the three known files it gives the signature of the scan,
  // which proves that it was there.
  expect(await find([two, drone])).toEqual(['2.mp4']);
});

test('changed or further footage needs a scan of its own', async () => {
  await store({ inventory: true });
  const further = join(drive, '4.mp4');
  writeFileSync(further, 'new');
  expect(await find([one, further])).toBeNull();
  writeFileSync(one, 'changed');
  expect(await find([one, two])).toBeNull();
  // Only the requested sources have to match, so the changed neighbour does no harm.
  expect(await find([two])).toEqual(['2.mp4']);
});

test('without the drive the saved map serves what it was made of', async () => {
  const saved = await store({ inventory: true });
  // Now no fingerprint can be read, and only a map named by the caller can answer.
  renameSync(drive, `${drive}.away`);
  expect(await find([two, drone], saved)).toEqual(['2.mp4']);
  expect(await find([two])).toBeNull();
  expect(await find([two, join(drive, '4.mp4')], saved)).toBeNull();
  expect(await find([two], join(root, '../elsewhere.audio-map.json'))).toBeNull();
  // The emptying before each test does not reach this folder.
  rmSync(`${drive}.away`, { recursive: true });
});

test('footage that was found elsewhere was heard already, with all that is known of it', async () => {
  const file = await store({ inventory: true });
  const { signature, files } = JSON.parse(readFileSync(file, 'utf8'));
  const corrected = file.replace('.audio', '-documentary-corrected.audio');
  writeFileSync(corrected, JSON.stringify({ signature, files, _documentaryWords: 2 }));
  const archive = join(drive, 'archive');
  mkdirSync(archive);
  const now = all.map((path) => join(archive, basename(path)));
  // All four files move, though only the first and the drone are asked for below.
  for (const [place, path] of all.entries()) renameSync(path, now[place] ?? '');
  const map = await readCompletedAudioMap(root, [{ path: now[0] ?? '' }, { path: now[3] ?? '' }]);
  expect(map?.files.map(({ path }) => path)).toEqual([now[0]]);
  const mapPath = map?._mapPath ?? '';
  const words = readFileSync(mapPath.replace('.audio', '-documentary-corrected.audio'), 'utf8');
  // The file beside the map keeps its three rows, and only the requested one gets its new path.
  expect(JSON.parse(words)).toMatchObject({
    signature: map?.signature,
    files: [{ path: now[0] }, {}, {}],
  });
  // Another file of that name was never heard.
  writeFileSync(now[1] ?? '', 'another');
  expect(await find(now.slice(0, 2))).toBeNull();
  // The map written for the first file and the drone at their new places also covers the first
  // alone.
  expect(await find(now.slice(0, 1))).toEqual(['1.mp4']);
});

test('damaged maps and maps under a foreign name are passed over', async () => {
  // The signature inside belongs to the sources, so it does not fit this file name.
  await store({ inventory: true, name: 'another' });
  writeFileSync(join(root, '0.audio-map.json'), '{"schema":');
  expect(await find([one])).toBeNull();
  await store({ inventory: true });
  expect(await find([one])).toEqual(['1.mp4']);
});

test('maps of other footage are not parsed for every lookup', async () => {
  await store({ inventory: true }, [two, three]);
  // Without an inventory, the map itself has to be parsed to learn its sources.
  await store({ inventory: false }, [three]);
  const parse = vi.spyOn(JSON, 'parse');
  for (let lookup = 0; lookup < 3; lookup++) expect(await find([one])).toBeNull();
  // Inventories are parsed too, but they lack the schema's name. Each lookup asks for the coverage
  // twice, and still one parse serves all three.
  const maps = parse.mock.calls.filter(([text]) => text.includes('tovix_audio_map_v1'));
  parse.mockRestore();
  expect(maps).toHaveLength(1);
});
