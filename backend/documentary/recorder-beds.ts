/*
 * Gives each camera file a sound bed made from the recorders that ran beside it. The recorders are
 * heard first and handed to the sync thread as references; then each camera is compared with them,
 * and its bed and a row about it are stored under a key made from all the recordings. Later
 * requests are answered from these rows, even while the recordings are away or after they moved. A
 * recorder or camera that fails becomes a line in the report and does not stop the others.
 */
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type {
  RecorderBeds,
  RecorderBedsRequest,
  RecorderReport,
} from '../../common/bridge/recorders.ts';
import type { PreparedRecorder, RecorderMatch } from '../../common/films/documentary.ts';
import { mapTexts } from '../../common/map-texts.ts';
import { isSource, type SourceFile } from '../../common/media/source.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { hashOf } from '../files/hash-of.ts';
import { readJson } from '../files/read-json.ts';
import { probe } from '../media/probe-recording.ts';
import { type CompareSource, createSourceLook } from '../media/source-look.ts';
import { assertUnchanged, readVersion, type SourceVersion } from '../renders/sources.ts';
import { createSlots } from '../tools/slots.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { type SyncThread, withSyncThread } from '../tools/sync-thread.ts';
import { writeBed } from './bed-sound.ts';

/**
 * Lies in the same folder as the rows, which is why readRows has to leave it out.
 */
const REPORT = 'latest-report.json';

/** A recording as it was when it was listened to. */
interface Heard {
  version: SourceVersion;
  /** Another one when the file changes. */
  fingerprint: string;
}

const heardAs = (version: SourceVersion): Heard => {
  const { path, size, mtimeMs } = version;
  // A path cannot contain the null character, so two different versions cannot be joined into the
  // same text.
  return { version, fingerprint: hashOf([path, size, mtimeMs].join('\0')) };
};

const writeMade = (file: string, value: unknown): void =>
  atomicWrite(file, JSON.stringify(value), { flush: false });

/** A recording's loudness, listened to once. */
const envelopeOf = async (
  folder: string,
  { version, fingerprint }: Heard,
): Promise<Float64Array> => {
  const file = join(folder, 'envelopes', `${fingerprint}.json`);
  try {
    return Float64Array.from(JSON.parse(await readFile(file, 'utf8')));
  } catch {
    // The file may be away, or another one in its place.
    await assertUnchanged(version);
    // Checked before and after listening: when the file changes in between, this throws, and
    // nothing is stored under the fingerprint of the old one.
    const envelope = await soundEnvelope(version.path).finally(() => assertUnchanged(version));
    writeMade(file, [...envelope]);
    return envelope;
  }
};

/** Files in whose places others of their names lie, by their paths. */
type Replaced = ReadonlyMap<string, SourceFile>;

/**
 * What the steps of one request share. The recorders stand in the order in which the sync thread
 * got them, since its answers name them by index.
 */
interface Preparation {
  folder: string;
  sync: SyncThread;
  recorders: Heard[];
  replaced: Replaced;
  /** What was prepared before, for these or other files. */
  known: () => KeptRow[];
}

/**
 * A row without a path says that the camera was compared and is heard by itself, so the comparison
 * need not be repeated.
 */
type StoredRow = PreparedRecorder | { originalPath: string };

/** With the camera and the recorders that it was made for. */
type KeptRow = StoredRow & { heard?: Heard[] };

const withoutHeard = ({ heard: _heard, ...row }: KeptRow): StoredRow => row;

/**
 * A row with a bed counts while that file exists; one without a bed has nothing to lose.
 */
const isMade = (row: StoredRow): boolean => !('path' in row) || existsSync(row.path);

const readRows = (folder: string): KeptRow[] =>
  readdirSync(folder)
    .filter((name) => name.endsWith('.json') && name !== REPORT)
    .flatMap((name) => readJson<KeptRow>(join(folder, name)) ?? []);

/** The row of the same recordings, which lay elsewhere when they were heard. */
const findMoved = (rows: KeptRow[], recordings: Heard[]): StoredRow | null => {
  for (const row of rows) {
    const { heard = [] } = row;
    if (heard.length !== recordings.length || !isMade(row)) continue;
    const places = new Map(
      recordings.flatMap(({ version }): [string, string][] => {
        // The same file name, and the old fingerprint comes out again when today's size and time
        // are put together with the old path. So /card/a.wav is found as /archive/a.wav if nothing
        // but its folder changed.
        const isSame = ({ version: { path }, fingerprint }: Heard) =>
          basename(path) === basename(version.path) &&
          heardAs({ ...version, path }).fingerprint === fingerprint;
        const was = heard.find(isSame);
        return was ? [[was.version.path, version.path]] : [];
      }),
    );
    // The map is keyed by old paths, so two recordings that both resemble one old file count once
    // and the row is refused. In an accepted row the old paths are exchanged for the new ones; the
    // bed's own path is not among them and stays.
    if (places.size === heard.length)
      return mapTexts(withoutHeard(row), (text) => places.get(text) ?? text);
  }
  return null;
};

const isAway = (path: string, replaced: Replaced): boolean =>
  replaced.has(path) || !existsSync(path);

const assertThere = (paths: string[], replaced: Replaced): void => {
  const away = paths.find((path) => isAway(path, replaced));
  if (away) throw new Error(`${basename(away)} is offline`);
};

/** A file that is away is the one that was heard there last. */
const recognise = async (
  path: string,
  { known, replaced }: Pick<Preparation, 'known' | 'replaced'>,
): Promise<Heard> => {
  try {
    assertThere([path], replaced);
    return heardAs(await readVersion(path));
  } catch (error) {
    // When another file lies in its place, a version counts only if its size fits the file that
    // was asked for. Of those left the latest is taken; with none, the first error goes on to the
    // caller.
    const own = replaced.get(path);
    const versions = known().flatMap(({ heard = [] }) => heard.map(({ version }) => version));
    const [last] = versions
      .filter((version) => version.path === path)
      .filter(({ size }) => !own || isSource(own, { bytes: size }))
      .sort((a, b) => b.mtimeMs - a.mtimeMs);
    if (!last) throw error;
    return heardAs(last);
  }
};

/**
 * What a camera's file is heard from; itself alone when no recorder surely ran beside it. Null where there
 * is nothing to compare with.
 */
const bedFor = async (
  { path: originalPath, name }: RecorderBedsRequest['files'][number],
  { folder, sync, recorders, known, replaced }: Preparation,
): Promise<(StoredRow & { isNew?: boolean }) | null> => {
  const camera = await recognise(originalPath, { known, replaced });
  const heard = [camera, ...recorders];
  const versions = heard.map(({ fingerprint }) => fingerprint).join();
  // Any recording that changes, comes or goes gives another key. The recorders are sorted by path
  // before this, so the order of the request does not matter.
  const key = hashOf(`documentary-sync-v2-camera-bed\0${versions}`);
  const file = join(folder, `${key}.json`);
  const stored = readJson<KeptRow>(file);
  if (stored && isMade(stored)) return withoutHeard(stored);
  const moved = findMoved(known(), heard);
  if (moved) {
    writeMade(file, { ...moved, heard });
    return moved;
  }

  // Comes after the stored rows were searched, so a camera that is away can still be given its
  // earlier bed. From here on its file itself is needed.
  assertThere([originalPath], replaced);
  const { hasVideo, hasAudio, duration } = await probe(originalPath);
  if (!hasVideo || !hasAudio) return null;
  const chosen = await sync('chooseMatches', await envelopeOf(folder, camera));
  // A match may run on behind the camera's end. In a film of 90 seconds an end at 90.3 becomes 90,
  // and a match from 90.1 is left with nothing and dropped.
  const matches = chosen
    .map(
      ({ index, end, ...match }): RecorderMatch => ({
        ...{
          ...match,
          end: Math.min(end, duration),
          recorder: (recorders[index] as Heard).version.path,
        },
      }),
    )
    .filter(({ start, end }) => end > start);
  const matched = matches.map(({ recorder }) => recorder);
  // A recorder may have been compared from its stored loudness alone, but a bed needs its sound.
  // Those that did not match may stay away.
  assertThere(matched, replaced);
  const path = join(folder, `${key}.m4a`);
  if (matches.length > 0) await writeBed({ camera: originalPath, duration, matches }, path);
  const row =
    matches.length > 0 ? { path, originalPath, name, duration, matches } : { originalPath };
  // Written after the bed, so that a row does not name a bed whose making failed.
  writeMade(file, { ...row, heard });
  return { ...row, isNew: true };
};

const reasonOf = (error: unknown): string => (error as Error).message;

/** The recorders that can be heard, in the order in which the engine numbers them. */
const hearRecorders = async (
  files: string[],
  { folder, sync, known, replaced }: Omit<Preparation, 'recorders'>,
): Promise<{ recorders: Heard[]; report: RecorderReport[] }> => {
  const recorders: Heard[] = [];
  const report: RecorderReport[] = [];
  // Each file is taken once and in a fixed order, on which both the numbering and the keys of the
  // rows depend.
  for (const path of [...new Set(files)].sort()) {
    try {
      const recorder = await recognise(path, { known, replaced });
      // A file that is away cannot be probed; it was recognised from an earlier row. One that is
      // there but has a picture, no sound or no length is passed over without a line in the
      // report.
      if (!isAway(path, replaced)) {
        const { hasAudio, hasVideo, duration } = await probe(path);
        if (!hasAudio || hasVideo || !(duration > 0)) continue;
      }
      // Added to the list after the sync thread took it, so that a failure here does not shift the
      // numbers of those that follow.
      await sync('addReference', await envelopeOf(folder, recorder));
      recorders.push(recorder);
    } catch (error) {
      const status = isAway(path, replaced) ? 'away' : 'unreadable-recorder';
      report.push({ path, status, reason: reasonOf(error) });
    }
  }
  return { recorders, report };
};

const findReplaced = async (known: SourceFile[], compare: CompareSource): Promise<Replaced> => {
  const isOwn = await Promise.all(known.map((file) => compare(file).catch(() => null)));
  // Only a clear no counts. A comparison that failed gives null, which leaves the file to be
  // treated as its own.
  const replaced = known.filter((_file, at) => isOwn[at] === false);
  return new Map(replaced.map((file) => [file.path, file]));
};

const prepare = (
  folder: string,
  { files, recorders: asked, known: sources = [] }: RecorderBedsRequest,
  compare: CompareSource,
) =>
  withSyncThread(undefined, async (sync): Promise<RecorderBeds> => {
    await mkdir(join(folder, 'envelopes'), { recursive: true });
    let rows: KeptRow[] | null = null;
    // The rows are read at the first need and once for a request; what this request writes is not
    // among them.
    const known = () => {
      rows ??= readRows(folder);
      return rows;
    };
    const replaced = await findReplaced(sources, compare);
    const places = { folder, sync, known, replaced };
    const { recorders, report } = await hearRecorders(asked, places);
    const preparation = { ...places, recorders };
    const prepared: PreparedRecorder[] = [];
    // Without recorders there is nothing to compare with, so the cameras are neither opened nor
    // reported.
    for (const camera of recorders.length > 0 ? files : []) {
      const { path } = camera;
      try {
        const found = await bedFor(camera, preparation);
        if (!found) {
          report.push({ path, status: 'no-reference-audio' });
          continue;
        }
        const { isNew, ...row } = found;
        if ('path' in row) {
          prepared.push(row);
          report.push({ path, status: 'synced', ...(isNew && { matches: row.matches }) });
        } else report.push({ path, status: 'camera-audio' });
      } catch (error) {
        // The camera comes first, then the recorders. The first of them that is away is named in
        // the report, so a missing recorder is not put down to the camera.
        const needed = [path, ...recorders.map(({ version }) => version.path)];
        const gone = needed.find((file) => isAway(file, replaced));
        const status = gone ? 'away' : 'camera-audio';
        report.push({ path: gone ?? path, status, reason: reasonOf(error) });
      }
    }
    atomicWrite(join(folder, REPORT), JSON.stringify(report, null, 2));
    return { prepared, report };
  });

/** Two preparations would write the same beds. */
const oneByOne = createSlots(1);

export const recorderBedChannels: Feature = ({ folders }) => {
  const folder = join(folders.userData, 'documentary-recorders-v1');
  const compare = createSourceLook({ folders });
  return {
    'documentary-recorders-prepare': (_caller, request) =>
      oneByOne(() => prepare(folder, request, compare)),
  };
};
