import { createHash } from 'node:crypto';
import type { Stats } from 'node:fs';
import { mkdir, readFile, realpath, rename, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DupScanResult, DupScanUnit, StillsSource } from '../../common/bridge/scans.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { publishFile, withWorkFiles, workPath } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { type ScanRange, scanRanges } from './dup-scan-plan.ts';

/**
 * Stills of every source, kept by what the source is: a second scan of the same footage decodes
 * nothing. Numbers belong to a request, never to the cache.
 */

const VERSION = 'three_spread_640x400_v1';
const INCOMPLETE = 'Incomplete footage previews';
const SOURCES_AT_ONCE = 8;
/** Seconds: the shortest source gives three stills as well. */
const LEAST_WORK = 10;
/** Starting many programs at once would hold up what the page asks for. */
const inFrameSlot = createSlots(4);

/** It is the source's own fault: the others can do without it. */
export class UnreadableSource extends Error {}

export interface SourceLength {
  /** Seconds. */
  duration: number;
  /** Seconds of one frame. */
  frameStep: number;
}

/** What a source shows at a second of it. */
export interface Still {
  time: number;
  output: string;
}

interface FrameTools {
  cacheDir: string;
  probe: (path: string) => Promise<SourceLength>;
  /** What sets a source's stills apart from those that earlier versions drew; null: nothing. */
  look?: (path: string) => Promise<string | null>;
  /** Writes the still at a second of the source. */
  extract: (path: string, time: number, output: string) => Promise<void>;
  /** Writes as many as it can of a range's stills, which takes hardly longer than one. */
  extractRange?: (path: string, stills: Still[]) => Promise<void>;
}

/** Hears how much of a source has its stills, from 0 to 1. */
type OnStills = (share: number) => void;

interface PreparedRange extends ScanRange {
  stills: string[];
  /** Of its source. */
  bytes?: number;
}

const fingerprintOf = ({ size, mtimeMs, ctimeMs }: Stats): string =>
  `${size}:${mtimeMs}:${ctimeMs}`;

const isComplete = ({ duration, frameStep }: SourceLength): boolean =>
  duration > 0 && frameStep > 0;

const readManifest = async (file: string): Promise<SourceLength | null> => {
  try {
    const manifest = JSON.parse(await readFile(file, 'utf8'));
    return manifest.version === VERSION && isComplete(manifest) ? manifest : null;
  } catch {
    return null;
  }
};

const missingOf = async (stills: Still[]): Promise<Still[]> => {
  const sizes = await Promise.all(stills.map(({ output }) => sizeOf(output)));
  return stills.filter((_, index) => !sizes[index]);
};

/** Recordings that cannot be entered everywhere, or end early, are read still by still. */
const drawStills = async (
  path: string,
  stills: Still[],
  { extract, extractRange, onStill }: Omit<FrameTools, 'probe'> & { onStill: () => void },
): Promise<void> => {
  const works = stills.map(({ output }) => workPath(output));
  await withWorkFiles(works, async () => {
    if (stills.length > 1)
      await extractRange?.(
        path,
        stills.map(({ time }, index) => ({ time, output: works[index] as string })),
      );
    for (const [index, { time, output }] of stills.entries()) {
      const work = works[index] as string;
      if (!(await sizeOf(work))) await extract(path, time, work);
      if (!(await sizeOf(work))) throw new Error(INCOMPLETE);
      await rename(work, output);
      onStill();
    }
  });
};

const prepareSource = async (
  path: string,
  fingerprint: string,
  folder: string,
  { probe, onStills, ...tools }: FrameTools & { onStills: OnStills },
): Promise<PreparedRange[]> => {
  const manifest = join(folder, 'manifest.json');
  const known = await readManifest(manifest);
  const { duration, frameStep } = known ?? (await probe(path));
  if (!isComplete({ duration, frameStep })) throw new UnreadableSource(INCOMPLETE);

  const lastFrame = Math.max(0, duration - frameStep);
  const ranges = scanRanges(duration).map((range, index) => ({
    ...range,
    timestamps: range.timestamps.map((time) => Math.min(time, lastFrame)),
    stills: range.timestamps.map((_, still) => join(folder, `${index}_${still}.jpg`)),
  }));
  await mkdir(folder, { recursive: true });
  const missing = await Promise.all(
    ranges.map(({ timestamps, stills }) =>
      missingOf(stills.map((output, index) => ({ output, time: timestamps[index] as number }))),
    ),
  );
  const all = ranges.reduce((sum, { stills }) => sum + stills.length, 0);
  let open = missing.flat().length;
  const onStill = () => {
    open -= 1;
    onStills(1 - open / all);
  };
  const jobs = missing.map((stills) => () => drawStills(path, stills, { ...tools, onStill }));
  await runJobs(inFrameSlot, jobs);

  if (fingerprintOf(await stat(path)) !== fingerprint)
    throw new Error('Footage changed during scan');
  if (!known) {
    const content = JSON.stringify({ duration, frameStep, version: VERSION });
    await publishFile(manifest, (work) => writeFile(work, content));
  }
  return ranges;
};

const preparations = createSingleFlight<PreparedRange[], [number]>();

const rangesOf = async (
  source: string,
  tools: FrameTools,
  onStills: OnStills,
): Promise<PreparedRange[]> => {
  const path = await realpath(source);
  const found = await stat(path);
  const fingerprint = fingerprintOf(found);
  const look = await tools.look?.(path);
  const drawn = [VERSION, path, fingerprint, look].filter(Boolean).join(':');
  const key = createHash('sha256').update(drawn).digest('hex');
  const folder = join(tools.cacheDir, key);
  const prepare = (report: OnStills) =>
    prepareSource(path, fingerprint, folder, { ...tools, onStills: report });
  try {
    const ranges = await preparations.run(folder, prepare, onStills);
    return ranges.map((range) => ({ ...range, bytes: found.size }));
  } catch (error) {
    // On a drive that went away every source is unreadable.
    if (error instanceof UnreadableSource && fingerprintOf(await stat(path)) !== fingerprint)
      throw new Error('Footage changed during scan');
    throw error;
  }
};

/** Adds up what is done of sources that are as much work as they are long. */
const createShares = (files: StillsSource[], onProgress: OnStills) => {
  const weights = files.map(({ duration = 0 }) => Math.max(LEAST_WORK, duration));
  const all = weights.reduce((sum, weight) => sum + weight, 0);
  const shares = files.map(() => 0);
  let done = 0;
  return (index: number, share: number): void => {
    const risen = share - (shares[index] ?? 0);
    if (risen <= 0) return;
    shares[index] = share;
    done += risen * (weights[index] ?? 0);
    onProgress(Math.min(1, done / all));
  };
};

interface StillsRequest extends FrameTools {
  files: StillsSource[];
  onProgress?: OnStills;
}

export const extractFrames = async ({
  files,
  onProgress = () => {},
  ...tools
}: StillsRequest): Promise<DupScanResult> => {
  if (files.length === 0) return { ok: false, error: 'no files' };
  const tell = createShares(files, onProgress);
  const failures = new Map<string, UnreadableSource>();
  const prepared = await runJobs(
    createSlots(SOURCES_AT_ONCE),
    files.map(({ path }, index) => async () => {
      try {
        return await rangesOf(path, tools, (share) => tell(index, share));
      } catch (error) {
        if (!(error instanceof UnreadableSource)) throw error;
        failures.set(path, error);
        return [];
      } finally {
        tell(index, 1);
      }
    }),
  );
  const [failure] = failures.values();
  if (failure && files.every(({ path }) => failures.has(path))) throw failure;
  const plan: DupScanUnit[] = [];
  const thumbs: Record<number, string[]> = {};
  for (const [index, { name, path }] of files.entries()) {
    for (const { stills, ...range } of prepared[index] ?? []) {
      const id = plan.length + 1;
      plan.push({ id, name, path, ...range });
      thumbs[id] = stills;
    }
  }
  return { ok: true, layout: 'triplet_9_v1', plan, thumbs, unreadable: [...failures.keys()] };
};
