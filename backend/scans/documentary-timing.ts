/*
 * Places a documentary's sources one behind the other on a single time line and works out which
 * stretches of them each sound reel holds. Lengths probed from the segments set where sources
 * begin, the reels' own rows set the reel borders, and reelManifest cuts the one by the other.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  DocumentaryTimingLayout,
  ReelManifestRow,
  SoundReel,
} from '../../common/bridge/scans.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { reelManifest } from './reel-manifest.ts';

const PROBES_AT_ONCE = 4;

const exactDuration = async (segment: string): Promise<number> => {
  const selection = ['-select_streams', 'a:0', '-show_packets'];
  const entries = ['-show_entries', 'packet=duration_time'];
  const { packets } = await probeMedia(segment, [...selection, ...entries]);
  return packets.reduce((sum, packet) => sum + Number(packet.duration_time), 0);
};

const readJson = async <T>(file: string): Promise<T> => JSON.parse(await readFile(file, 'utf8'));

export const documentaryTimingLayout = async (
  root: string,
  signature: string,
): Promise<DocumentaryTimingLayout> => {
  const reels = await readJson<SoundReel[]>(join(root, `${signature}.reels.json`));
  const sources = new Map<string, ReelManifestRow>();
  // The first row of a path fixes the source's place in the order, from which later starts are
  // added up.
  for (const row of reels.flatMap(({ manifest }) => manifest))
    if (!sources.has(row.path)) sources.set(row.path, row);
  const rows = [...sources.values()];
  const durations = await runJobs(
    createSlots(PROBES_AT_ONCE),
    rows.map(
      ({ fingerprint }) =>
        () =>
          exactDuration(join(root, 'segments', `${fingerprint}.mp3`)),
    ),
  );

  let next = 0;
  const sounds = rows.map((row, index) => {
    const start = next;
    next += durations[index] as number;
    // With 10.03 s probed and a sourceDuration of 10, the sound covers 0 to 10 and the next starts
    // at 10.03.
    return { ...row, start, end: start + row.sourceDuration };
  });
  let border = 0;
  const laidOut = reels.map(async ({ manifest }, index) => {
    const start = border;
    // This must stay before the first await, so that borders add up in reel order.
    border += manifest.reduce((length, { duration }) => length + duration, 0);
    const end = border;
    const checkpoint = join(root, `${signature}-part-${index}.audio-map.json`);
    const { scanId } = await readJson<{ scanId: string }>(checkpoint);
    return { scanId, manifest: reelManifest(sounds, start, end) };
  });
  return { reels: await Promise.all(laidOut) };
};
