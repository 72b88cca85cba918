import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  RecorderBeds,
  RecorderBedsRequest,
  RecorderReport,
} from '../../common/bridge/recorders.ts';
import type { PreparedRecorder, RecorderMatch } from '../../common/films/documentary.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { hashOf } from '../files/hash-of.ts';
import { readJson } from '../files/read-json.ts';
import { probe } from '../media/probe-recording.ts';
import { readVersion, whileUnchanged } from '../renders/sources.ts';
import { createSlots } from '../tools/slots.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { type SyncThread, withSyncThread } from '../tools/sync-thread.ts';
import { writeBed } from './bed-sound.ts';

interface Heard {
  path: string;
  /** Another one when the file changes. */
  fingerprint: string;
}

const fingerprint = async (file: string): Promise<string> => {
  const { path, size, mtimeMs } = await readVersion(file);
  return hashOf([path, size, mtimeMs].join('\0'));
};

const writeMade = (file: string, value: unknown): void =>
  atomicWrite(file, JSON.stringify(value), { flush: false });

/** A recording's loudness, listened to once. */
const envelopeOf = async (folder: string, { path, fingerprint }: Heard): Promise<Float64Array> => {
  const file = join(folder, 'envelopes', `${fingerprint}.json`);
  try {
    return Float64Array.from(JSON.parse(await readFile(file, 'utf8')));
  } catch {
    const envelope = await whileUnchanged([path], () => soundEnvelope(path));
    writeMade(file, [...envelope]);
    return envelope;
  }
};

interface Preparation {
  folder: string;
  sync: SyncThread;
  recorders: Heard[];
}

type StoredRow = PreparedRecorder | { originalPath: string };

/** What a camera's file is heard from; itself alone when no recorder surely ran beside it. */
const bedFor = async (
  { path: originalPath, name }: RecorderBedsRequest['files'][number],
  duration: number,
  { folder, sync, recorders }: Preparation,
): Promise<StoredRow & { isNew?: boolean }> => {
  const camera = { path: originalPath, fingerprint: await fingerprint(originalPath) };
  const versions = [camera, ...recorders].map((heard) => heard.fingerprint).join();
  const key = hashOf(`documentary-sync-v2-camera-bed\0${versions}`);
  const file = join(folder, `${key}.json`);
  const stored = readJson<StoredRow>(file);
  if (stored && (!('path' in stored) || existsSync(stored.path))) return stored;

  const chosen = await sync('chooseMatches', await envelopeOf(folder, camera));
  const matches = chosen
    .map(
      ({ index, end, ...match }): RecorderMatch => ({
        ...{ ...match, end: Math.min(end, duration), recorder: (recorders[index] as Heard).path },
      }),
    )
    .filter(({ start, end }) => end > start);
  const path = join(folder, `${key}.m4a`);
  if (matches.length > 0) await writeBed({ camera: originalPath, duration, matches }, path);
  const row =
    matches.length > 0 ? { path, originalPath, name, duration, matches } : { originalPath };
  writeMade(file, row);
  return { ...row, isNew: true };
};

const reasonOf = (error: unknown): string => (error as Error).message;

/** The recorders that can be heard, in the order in which the engine numbers them. */
const hearRecorders = async (
  folder: string,
  files: string[],
  sync: SyncThread,
): Promise<{ recorders: Heard[]; report: RecorderReport[] }> => {
  const recorders: Heard[] = [];
  const report: RecorderReport[] = [];
  for (const path of [...new Set(files)].sort()) {
    try {
      const { hasAudio, hasVideo, duration } = await probe(path);
      if (!hasAudio || hasVideo || !(duration > 0)) continue;
      const recorder = { path, fingerprint: await fingerprint(path) };
      await sync('addReference', await envelopeOf(folder, recorder));
      recorders.push(recorder);
    } catch (error) {
      report.push({ path, status: 'unreadable-recorder', reason: reasonOf(error) });
    }
  }
  return { recorders, report };
};

const prepare = (folder: string, { files, recorders: asked }: RecorderBedsRequest) =>
  withSyncThread(undefined, async (sync): Promise<RecorderBeds> => {
    await mkdir(join(folder, 'envelopes'), { recursive: true });
    const { recorders, report } = await hearRecorders(folder, asked, sync);
    const prepared: PreparedRecorder[] = [];
    for (const camera of recorders.length > 0 ? files : []) {
      const { path } = camera;
      try {
        const { hasVideo, hasAudio, duration } = await probe(path);
        if (!hasVideo || !hasAudio) {
          report.push({ path, status: 'no-reference-audio' });
          continue;
        }
        const { isNew, ...row } = await bedFor(camera, duration, { folder, sync, recorders });
        if ('path' in row) {
          prepared.push(row);
          report.push({ path, status: 'synced', ...(isNew && { matches: row.matches }) });
        } else report.push({ path, status: 'camera-audio' });
      } catch (error) {
        report.push({ path, status: 'camera-audio', reason: reasonOf(error) });
      }
    }
    atomicWrite(join(folder, 'latest-report.json'), JSON.stringify(report, null, 2));
    return { prepared, report };
  });

/** Two preparations would write the same beds. */
const oneByOne = createSlots(1);

export const recorderBedChannels: Feature = ({ folders }) => ({
  'documentary-recorders-prepare': (_caller, request) =>
    oneByOne(() => prepare(join(folders.userData, 'documentary-recorders-v1'), request)),
});
