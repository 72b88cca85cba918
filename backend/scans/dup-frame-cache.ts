import { createHash } from 'node:crypto';
import { readFile, realpath, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DupScanResult, DupScanUnit, ScanSource } from '../../common/bridge/scans.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { createSlots } from '../tools/slots.ts';
import { type ScanRange, scanRanges } from './dup-scan-plan.ts';
import { runJobs } from './run-jobs.ts';

/**
 * Stills of every source, kept by what the source is: a second scan of the same footage decodes
 * nothing. Numbers belong to a request, never to the cache.
 */

const VERSION = 'three_spread_640x400_v1';
const INCOMPLETE = 'Incomplete footage previews';
const SOURCES_AT_ONCE = 8;
/** Leaves the processor time for playback and editing, however many requests come. */
const inFrameSlot = createSlots(8);

export interface SourceLength {
  /** Seconds. */
  duration: number;
  /** Seconds of one frame. */
  frameStep: number;
}

interface FrameTools {
  cacheDir: string;
  probe: (path: string) => Promise<SourceLength>;
  /** Writes the still at a second of the source. */
  extract: (path: string, time: number, output: string) => Promise<void>;
}

interface PreparedRange extends ScanRange {
  stills: string[];
}

const fingerprintOf = async (path: string): Promise<string> => {
  const { size, mtimeMs, ctimeMs } = await stat(path);
  return `${size}:${mtimeMs}:${ctimeMs}`;
};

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

const prepareSource = async (
  path: string,
  fingerprint: string,
  folder: string,
  { probe, extract }: FrameTools,
): Promise<PreparedRange[]> => {
  const manifest = join(folder, 'manifest.json');
  const known = await readManifest(manifest);
  const { duration, frameStep } = known ?? (await probe(path));
  if (!isComplete({ duration, frameStep })) throw new Error(INCOMPLETE);

  const lastFrame = Math.max(0, duration - frameStep);
  const ranges = scanRanges(duration).map((range, index) => ({
    ...range,
    timestamps: range.timestamps.map((time) => Math.min(time, lastFrame)),
    stills: range.timestamps.map((_, still) => join(folder, `${index}_${still}.jpg`)),
  }));
  const frames = ranges.flatMap(({ timestamps, stills }) =>
    stills.map((still, index) => ({ still, time: timestamps[index] as number })),
  );
  const sizes = await Promise.all(frames.map(({ still }) => sizeOf(still)));
  const missing = frames.filter((_, index) => !sizes[index]);
  const extractMissing = missing.map(({ still, time }) => async () => {
    await publishFile(still, async (work) => {
      await extract(path, time, work);
      if (!(await sizeOf(work))) throw new Error(INCOMPLETE);
    });
  });
  await runJobs(inFrameSlot, extractMissing);

  if ((await fingerprintOf(path)) !== fingerprint) throw new Error('Footage changed during scan');
  if (!known) {
    const content = JSON.stringify({ duration, frameStep, version: VERSION });
    await publishFile(manifest, (work) => writeFile(work, content));
  }
  return ranges;
};

const preparations = createSingleFlight<PreparedRange[]>();

const rangesOf = async (source: string, tools: FrameTools): Promise<PreparedRange[]> => {
  const path = await realpath(source);
  const fingerprint = await fingerprintOf(path);
  const key = createHash('sha256').update(`${VERSION}:${path}:${fingerprint}`).digest('hex');
  const folder = join(tools.cacheDir, key);
  return preparations.run(folder, () => prepareSource(path, fingerprint, folder, tools));
};

interface StillsRequest extends FrameTools {
  files: ScanSource[];
  /** Hears how many sources are done. */
  onSource?: (done: number) => void;
}

export const extractFrames = async ({
  files,
  onSource,
  ...tools
}: StillsRequest): Promise<DupScanResult> => {
  if (files.length === 0) return { ok: false, error: 'no files' };
  let done = 0;
  const prepared = await runJobs(
    createSlots(SOURCES_AT_ONCE),
    files.map(({ path }) => async () => {
      const ranges = await rangesOf(path, tools);
      onSource?.(++done);
      return ranges;
    }),
  );
  const plan: DupScanUnit[] = [];
  const thumbs: Record<number, string[]> = {};
  for (const [index, { name, path }] of files.entries()) {
    for (const { stills, ...range } of prepared[index] ?? []) {
      const id = plan.length + 1;
      plan.push({ id, name, path, ...range });
      thumbs[id] = stills;
    }
  }
  return { ok: true, layout: 'triplet_9_v1', plan, thumbs };
};
