import { readdir, readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { SoundMap, SourceStamp, StoredSoundMap } from '../../common/films/sound-map.ts';
import { mapTexts } from '../../common/map-texts.ts';
import { createMemory } from '../../common/memory.ts';
import { isRecord } from '../../common/record.ts';
import { atomicWrite, fileStamp } from '../files/atomic-write.ts';
import { fileHolds } from '../files/file-holds.ts';
import { createSlots } from '../tools/slots.ts';
import { findMoved, type MovedSource } from './moved-sources.ts';
import { scanSignature, soundFingerprint } from './sound-sources.ts';

/** Finds finished sound maps, also for a part of the sources they were made of. */

const MAP_ENDING = '.audio-map.json';

const inventoryFile = (root: string, signature: string) => join(root, `${signature}.sources.json`);

/** Keeps which sources a scan had; silent ones are missing from its map. */
export const rememberAudioSources = (
  root: string,
  signature: string,
  rows: SourceStamp[],
): void => {
  if (signature !== scanSignature(rows)) return;
  const sources = rows.map(({ path, fingerprint }) => ({ path, fingerprint }));
  atomicWrite(inventoryFile(root, signature), JSON.stringify({ signature, sources }));
};

const readRecord = async (file: string): Promise<Record<string, unknown> | null> => {
  try {
    const content: unknown = JSON.parse(await readFile(file, 'utf8'));
    return isRecord(content) ? content : null;
  } catch {
    return null;
  }
};

/** Null for what is no finished map, or lies under another's name. */
const readMap = async (root: string, file: string): Promise<SoundMap | null> => {
  if (dirname(resolve(file)) !== resolve(root)) return null;
  const map = (await readRecord(file)) as SoundMap | null;
  if (map?.schema !== 'tovix_audio_map_v1' || !map.signature || !Array.isArray(map.files))
    return null;
  if (!map.files.every(isRecord)) return null;
  return resolve(file) === resolve(root, `${map.signature}${MAP_ENDING}`) ? map : null;
};

const isInventory = (sources: unknown, signature: string): sources is SourceStamp[] =>
  Array.isArray(sources) &&
  sources.every((source) => source?.path && source.fingerprint) &&
  new Set(sources.map(({ path }) => path)).size === sources.length &&
  scanSignature(sources) === signature;

/** The fingerprints of all that a map was made of, by path. */
type Coverage = Map<string, string>;

const coverageFrom = (sources: SourceStamp[]): Coverage =>
  new Map(sources.map(({ path, fingerprint }) => [path, fingerprint]));

const readInventory = async (root: string, signature: string): Promise<SourceStamp[] | null> => {
  const listed = (await readRecord(inventoryFile(root, signature)))?.sources;
  return isInventory(listed, signature) ? listed : null;
};

const coverageOf = async (root: string, map: SoundMap): Promise<Coverage> => {
  const { sourceFiles, signature, files } = map;
  if (isInventory(sourceFiles, signature)) return coverageFrom(sourceFiles);
  return coverageFrom((await readInventory(root, signature)) ?? files);
};

const readCoverages = createMemory<Coverage | null>({ most: 1000 });

/** Without parsing the map, which can be many megabytes, again for every lookup. */
const storedCoverage = async (root: string, signature: string): Promise<Coverage | null> => {
  const sources = await readInventory(root, signature);
  if (sources) return coverageFrom(sources);
  const file = join(root, `${signature}${MAP_ENDING}`);
  return readCoverages(`${file}\n${fileStamp(file)}`, async () => {
    if (!fileHolds(file, [JSON.stringify(signature)])) return null;
    const map = await readMap(root, file);
    return map && coverageOf(root, map);
  });
};

const covers = (coverage: Coverage, requested: SourceStamp[]): boolean =>
  requested.every(({ path, fingerprint }) => coverage.get(path) === fingerprint);

/**
 * Older maps left silent sources out. If the requested ones complete a map's sources to those of its
 * scan, they were there.
 */
const completes = (
  root: string,
  signature: string,
  coverage: Coverage,
  requested: SourceStamp[],
): boolean => {
  const all = new Map(coverage);
  for (const { path, fingerprint } of requested) all.set(path, fingerprint);
  const rows = [...all].map(([path, fingerprint]) => ({ path, fingerprint }));
  if (!rows.every(({ fingerprint }) => fingerprint) || scanSignature(rows) !== signature)
    return false;
  rememberAudioSources(root, signature, rows);
  return true;
};

/** To ask for hundreds of files in one turn would hold up the back-end. */
const FILES_AT_ONCE = 8;

/** Null while any of the sources cannot be reached. */
const stampsOf = async (paths: string[]): Promise<SourceStamp[] | null> => {
  const inSlot = createSlots(FILES_AT_ONCE);
  try {
    const stamp = async (path: string) => ({ path, fingerprint: await soundFingerprint(path) });
    return await Promise.all(paths.map((path) => inSlot(() => stamp(path))));
  } catch {
    return null;
  }
};

const limitedTo = (paths: string[], map: SoundMap, file: string): StoredSoundMap => {
  const requested = new Set(paths);
  return { ...map, files: map.files.filter(({ path }) => requested.has(path)), _mapPath: file };
};

/** Files beside a map that tell more of the same sound. */
const BESIDE = [
  `-documentary-corrected${MAP_ENDING}`,
  `${MAP_ENDING}.documentary-layout.json`,
  `${MAP_ENDING}.documentary-options.json`,
];

/** Writes down for the places of today what was heard in the same files elsewhere. */
const takeOver = async (
  root: string,
  map: SoundMap,
  sources: MovedSource[],
): Promise<StoredSoundMap> => {
  const stamps = sources.map(({ is }) => is);
  const signature = scanSignature(stamps);
  const names = new Map([[map.signature, signature]]);
  for (const { was, is } of sources)
    names.set(was.path, is.path).set(was.fingerprint, is.fingerprint);
  const renamed = <Value>(value: Value) => mapTexts(value, (text) => names.get(text) ?? text);
  for (const ending of BESIDE) {
    const content = await readRecord(join(root, map.signature + ending));
    if (content) atomicWrite(join(root, signature + ending), JSON.stringify(renamed(content)));
  }
  const paths = new Set(stamps.map(({ path }) => path));
  const { sourceFiles: _sources, ...heard } = renamed(map);
  const moved: SoundMap = {
    ...heard,
    files: heard.files.filter(({ path }) => paths.has(path)),
    movedFrom: {
      signature: map.signature,
      paths: sources.map(({ was, is }) => [was.path, is.path]),
    },
  };
  const file = join(root, `${signature}${MAP_ENDING}`);
  atomicWrite(file, JSON.stringify(moved));
  rememberAudioSources(root, signature, stamps);
  return { ...moved, _mapPath: file };
};

const findElsewhere = async (
  root: string,
  scans: string[],
  requested: SourceStamp[],
): Promise<StoredSoundMap | null> => {
  for (const scanned of scans) {
    const coverage = await storedCoverage(root, scanned).catch(() => null);
    const moved = coverage && (await findMoved(coverage, requested));
    const map = moved && (await readMap(root, join(root, scanned + MAP_ENDING)));
    if (map) return takeOver(root, map, moved);
  }
  return null;
};

/** A map saved earlier stays readable while its sources are out of reach. */
const readSavedMap = async (
  root: string,
  paths: string[],
  file: string,
): Promise<StoredSoundMap | null> => {
  const map = file ? await readMap(root, file) : null;
  if (!map) return null;
  const coverage = await coverageOf(root, map);
  if (map.files.length > 0 && !paths.every((path) => coverage.has(path))) return null;
  return limitedTo(paths, map, file);
};

/** The map of the requested sources as they are now; a partial or outdated scan never stands in. */
export const readCompletedAudioMap = async (
  root: string,
  files: { path: string }[],
  savedMapPath = '',
): Promise<StoredSoundMap | null> => {
  const paths = [...new Set(files.map(({ path }) => path).filter(Boolean))];
  if (paths.length === 0) return null;
  const requested = await stampsOf(paths);
  if (!requested) return readSavedMap(root, paths, savedMapPath);

  const signature = scanSignature(requested);
  const exact = join(root, `${signature}${MAP_ENDING}`);
  const map = await readMap(root, exact);
  if (map) {
    rememberAudioSources(root, signature, requested);
    return limitedTo(paths, map, exact);
  }

  const names = await readdir(root).catch(() => []);
  const scans = names
    .filter((name) => name.endsWith(MAP_ENDING))
    .map((name) => name.slice(0, -MAP_ENDING.length))
    .sort();
  for (const scanned of scans) {
    const coverage = await storedCoverage(root, scanned).catch(() => null);
    if (!coverage) continue;
    if (!covers(coverage, requested) && !completes(root, scanned, coverage, requested)) continue;
    const file = join(root, scanned + MAP_ENDING);
    const larger = await readMap(root, file);
    if (!larger) continue;
    const rows = paths.flatMap((path) => larger.files.filter((row) => row.path === path));
    return { ...larger, files: rows, _mapPath: file };
  }
  return findElsewhere(root, scans, requested);
};
