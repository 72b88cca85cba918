/*
 * Turns a list of films and recordings into at most five MP3 reels, with a manifest per reel of
 * which source is heard where. Requested sources become fingerprinted rows, and the rows'
 * signature names the files of the scan. Reels kept under that signature are reused if they are
 * still whole. Otherwise the sources are encoded one by one, joined without a second encode and
 * cut at borders chosen for the whole length. The reel list is written last, so it exists only
 * once its reels are cut.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { SoundReel, SoundReelSet, SoundSource } from '../../common/bridge/scans.ts';
import type { SourceStamp } from '../../common/films/sound-map.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { sizeOf } from '../files/size-of.ts';
import { isWholeMedia } from '../files/whole-media.ts';
import { enterSound } from '../tools/clip-entry.ts';
import { concatEntry } from '../tools/concat-list.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { IN_TIME } from '../tools/sound-track.ts';
import { rememberAudioSources } from './audio-map-cache.ts';
import { reelBorders } from './reel-borders.ts';
import { type PlacedSound, reelManifest } from './reel-manifest.ts';
import { encodeSound, soundLength } from './sound-encoding.ts';
import { scanSignature, soundFingerprint } from './sound-sources.ts';

/**
 * All sound of a wedding on a few reels of nearly equal length, which the service transcribes side by side.
 * Every source's sound is kept, so that one more camera costs only its own encode.
 */

const MOST_REELS = 5;
const SEGMENTS_AT_ONCE = 4;
/**
 * Mono at 16 kHz and 32 kbit/s: about 4,000 bytes a second, or 14.4 MB an hour. Segments share
 * these settings, which is what lets them be joined by copying.
 */
const MP3 = ['-vn', '-ac', '1', '-ar', '16000', '-b:a', '32k'];

interface SoundRow extends SourceStamp {
  name: string;
  tag: string;
}

interface Segment extends SoundRow {
  file: string;
  duration: number;
  /** An MP3 is up to a tenth of a second longer: speech would end where its film has no picture. */
  sourceDuration: number;
}

/** Null for a source without sound, or with sound that cannot be read. */
const segmentOf = async (row: SoundRow, folder: string): Promise<Segment | null> => {
  const file = join(folder, `${row.fingerprint}.mp3`);
  // The name holds the fingerprint, so a source that changed gets a new file and never meets its
  // old sound. A damaged file is encoded again.
  if (!(await isWholeMedia(file))) {
    const input = { file: row.path, options: enterSound(0) };
    // Its words are told by the seconds of the film, whose sound may begin later.
    const output = ['-map', '0:a:0?', '-af', `aresample=${IN_TIME}`, ...MP3];
    // A returned failure drops this one source, while a thrown error leaves this function and
    // fails the whole scan.
    const failure = await encodeSound({ input, output, target: file });
    if (failure !== null) return null;
  }
  const duration = await soundLength(file);
  // Written this way round so that NaN is refused as well as zero.
  if (!(duration > 0)) return null;
  const sourceDuration = Math.min(duration, (await soundLength(row.path)) || duration);
  return { ...row, file, duration, sourceDuration };
};

/**
 * A path asked for twice counts once, with the name and tag of its last mention. Sources whose
 * fingerprint fails are left out here, before the signature is made.
 */
const rowsOf = async (requested: SoundSource[]): Promise<SoundRow[]> => {
  const sources = new Map(requested.filter(({ path }) => path).map((each) => [each.path, each]));
  const rows = [...sources.values()].map(async ({ path, name, tag }) => ({
    name: name || basename(path),
    path,
    tag: tag || 'untagged',
    fingerprint: await soundFingerprint(path).catch(() => ''),
  }));
  return (await Promise.all(rows)).filter(({ fingerprint }) => fingerprint);
};

/**
 * Null means that the reels must be made anew: the list is missing, unreadable or empty, or one
 * reel has another size or is no longer whole.
 */
const readReels = async (file: string): Promise<SoundReel[] | null> => {
  try {
    const reels: SoundReel[] = JSON.parse(await readFile(file, 'utf8'));
    const isKept = async ({ reelPath, size }: SoundReel) =>
      (await sizeOf(reelPath)) === size && isWholeMedia(reelPath);
    const kept = await Promise.all(reels.map(isKept));
    return kept.length > 0 && !kept.includes(false) ? reels : null;
  } catch {
    return null;
  }
};

const cutReels = async (base: string, segments: Segment[]): Promise<SoundReel[]> => {
  let total = 0;
  // Places follow the lengths of the MP3s, not of the films, because those are what lies in the
  // joined file. Two segments of 10 seconds get 0 to 10 and 10 to 20.
  const sounds = segments.map(({ file: _file, duration, ...row }): PlacedSound => {
    const start = total;
    total += duration;
    return { ...row, start, end: total };
  });
  // No more reels than begun seconds: 20 seconds give 5 reels, 2.4 seconds give 3, and 0.8 seconds
  // give 1.
  const count = Math.min(MOST_REELS, Math.max(1, Math.ceil(total)));
  const joined = `${base}.full.mp3`;
  const borders = await reelBorders(joined, total, count);
  const cut = async (index: number): Promise<SoundReel> => {
    // Two neighbouring borders enclose a reel; where no further border follows, the reel runs to
    // the end of the sound.
    const [start = 0, end = total] = borders.slice(index);
    const reelPath = `${base}.part-${String(index + 1).padStart(2, '0')}.mp3`;
    const options = ['-ss', start.toFixed(6), '-t', (end - start).toFixed(6)];
    const input = { file: joined, options };
    const failure = await encodeSound({ input, output: MP3, target: reelPath });
    if (failure !== null) throw new Error(failure || 'audio reel split failed');
    const manifest = reelManifest(sounds, start, end);
    return { index, reelPath, size: await sizeOf(reelPath), manifest };
  };
  const cuts = Array.from({ length: count }, (_, index) => () => cut(index));
  return runJobs(createSlots(MOST_REELS), cuts);
};

/** Writes the sound of all sources that have any into one file, end to end. */
const joinSounds = async (root: string, rows: SoundRow[], base: string): Promise<Segment[]> => {
  const folder = join(root, 'segments');
  await mkdir(folder, { recursive: true });
  const jobs = rows.map((row) => () => segmentOf(row, folder));
  const found = await runJobs(createSlots(SEGMENTS_AT_ONCE), jobs);
  // The concat list and the places in the manifest both follow the order of this array, so it must
  // not be sorted in between.
  const segments = found.filter((segment) => segment !== null);
  if (segments.length === 0) return [];
  const concatList = `${base}.concat.txt`;
  await writeFile(concatList, segments.map(({ file }) => concatEntry(file)).join('\n'));
  const target = `${base}.full.mp3`;
  const failure = await encodeSound({ input: { concatList }, output: ['-c', 'copy'], target });
  if (failure !== null) throw new Error(failure || 'audio reel failed');
  return segments;
};

const prepare = async (
  root: string,
  rows: SoundRow[],
  signature: string,
): Promise<SoundReelSet> => {
  const base = join(root, signature);
  const prepared = { ok: true, signature, mapPath: `${base}.audio-map.json` } as const;
  rememberAudioSources(root, signature, rows);
  const known = await readReels(`${base}.reels.json`);
  if (known) return { ...prepared, reels: known };
  let segments: Segment[];
  try {
    segments = await joinSounds(root, rows, base);
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
  if (segments.length === 0) return { ...prepared, noAudio: true, reelPath: null, manifest: [] };
  const reels = await cutReels(base, segments);
  // Stored only after all cuts succeeded. A scan without sound returns earlier and leaves no list,
  // so it is looked at again next time.
  atomicWrite(`${base}.reels.json`, JSON.stringify(reels));
  return { ...prepared, reels };
};

const preparations = createSingleFlight<SoundReelSet>();

/**
 * The signature ignores order, so the same sources asked for in another order get the reels as
 * first joined. Simultaneous requests for one set share a single preparation, which keeps two runs
 * from writing the same files.
 */
export const prepareSoundReels = async (
  root: string,
  requested: SoundSource[],
): Promise<SoundReelSet> => {
  const rows = await rowsOf(requested);
  if (rows.length === 0) return { ok: false, error: 'no files' };
  const signature = scanSignature(rows);
  return preparations.run(join(root, signature), () => prepare(root, rows, signature));
};
