/*
 * Answers the pages' questions about footage: how long it is, whether it plays and when it was
 * recorded. Lists of paths go through `probeEach`, which drops what is no path, removes duplicates
 * and limits how many probes run at once; its pairs then become objects keyed by path, or lists in
 * the order asked. Failed reads of a duration or a capture time turn into 0 or null for that path,
 * so the other paths still get their answers.
 */
import type { CeremonyFile } from '../../common/bridge/media.ts';
import { isFootageName } from '../../common/media/footage-name.ts';
import type { Feature } from '../channels.ts';
import { sizeOf } from '../files/size-of.ts';
import { lookAtFile } from '../tools/drive-lines.ts';
import { PICTURE, probeMedia } from '../tools/probe-media.ts';
import { createSlots } from '../tools/slots.ts';
import { type AskClip, clipFactsOf } from './clip-facts.ts';
import { readMp4CreationTime, readMp4Duration } from './mp4-header.ts';
import { probeMediaDurationSeconds } from './probe-duration.ts';
import { forgetOthersPictures, thumbnailCacheOf } from './thumbnail-cache.ts';

const PARALLEL_PROBES = 8;
const YEAR_2000 = 946_684_800_000;
const TWO_DAYS = 172_800_000;

/** Probes each path once, a few at a time. */
const probeEach = <T>(
  paths: unknown,
  probe: (path: string) => Promise<T>,
): Promise<[path: string, found: T][]> => {
  // Slots are made anew for each call, so the limit holds for one list and not across lists asked
  // at the same time.
  const inSlot = createSlots(PARALLEL_PROBES);
  const isPath = (path: unknown): path is string => typeof path === 'string' && path !== '';
  // A Set keeps the order of first appearance: ['b', '', 'a', 'b'] becomes ['b', 'a']. What is no
  // array counts as an empty list.
  const unique = [...new Set(Array.isArray(paths) ? paths.filter(isPath) : [])];
  const probed = unique.map((path) =>
    inSlot(async (): Promise<[string, T]> => [path, await probe(path)]),
  );
  // Results stand in the order of `unique`, whichever probe ends first. One probe that rejects
  // fails the whole list.
  return Promise.all(probed);
};

/** Seconds, or 0; a file that cannot be opened costs no further probe. */
export const durationOf = async (path: string): Promise<number> => {
  try {
    return (await readMp4Duration(path)) || (await probeMediaDurationSeconds(path));
  } catch {
    return 0;
  }
};

const captureTime = async (
  path: string,
  { ask, fallbackToModified = false }: { ask: AskClip; fallbackToModified?: boolean },
): Promise<number | null> => {
  try {
    const stamped = await ask(path, 'created', () => readMp4CreationTime(path));
    // A file without a stamp gets its modification time if the caller allows it, and a time of 0
    // becomes null. The inner `await` keeps a failed look at the file within this try.
    return stamped ?? (fallbackToModified ? (await lookAtFile(path)).mtimeMs || null : null);
  } catch {
    return null;
  }
};

const inspectCeremonyFile = async (path: string, ask: AskClip): Promise<CeremonyFile> => {
  // A copy's own date says nothing about the recording.
  const captured = (await captureTime(path, { ask })) ?? 0;
  // A missing stamp came in as 0 and fails the lower bound, just as one from 1999 does. One day
  // ahead of this computer's clock still passes, three days do not. 'get-capture-times' does not
  // apply this check.
  const isCredible = captured >= YEAR_2000 && captured <= Date.now() + TWO_DAYS;
  return {
    duration: (await durationOf(path)) || null,
    captureTime: isCredible ? captured : null,
  };
};

/** Whether a file holds moving pictures, whatever its name promises; never rejects. */
export const probePlayableVideo = async (path: string): Promise<boolean> => {
  // The cheap checks come first, so a wrong name or an empty file costs no media probe.
  if (!isFootageName(path) || !(await sizeOf(path))) return false;
  try {
    const entries = ['-show_entries', 'stream=codec_type,duration:format=duration'];
    const selection = [...PICTURE, ...entries];
    const { streams, format } = await probeMedia(path, selection);
    const picture = streams.find((stream) => stream.codec_type === 'video');
    // The container's duration goes first, the picture stream's own stands in when it is absent. A
    // missing or unreadable number becomes NaN, which the next line refuses.
    const duration = Number(format.duration ?? picture?.duration);
    return picture !== undefined && Number.isFinite(duration) && duration > 0;
  } catch {
    return false;
  }
};

export const probeChannels: Feature = (app) => ({
  /** Asked when footage is added. */
  'probe-durations': async (_caller, { filePaths }) => {
    const durations = await probeEach(filePaths, async (path) => {
      // Awaited before the duration, so that pictures of an earlier file at this path are dealt
      // with by the time the page has its answer.
      await forgetOthersPictures(path, thumbnailCacheOf(app));
      return durationOf(path);
    });
    return { ok: true, durationsByPath: Object.fromEntries(durations) };
  },
  'get-video-duration': async (_caller, path) => (await durationOf(path)) || null,
  'get-capture-times': async (_caller, paths, { fallbackToModified = true } = {}) => {
    // Pages get the modification time unless they decline it; `captureTime` by itself defaults to
    // the opposite.
    const options = { ask: clipFactsOf(app), fallbackToModified };
    return Object.fromEntries(await probeEach(paths, (path) => captureTime(path, options)));
  },
  'inspect-ceremony-files': async (_caller, { filePaths }) => {
    const inspect = (path: string) => inspectCeremonyFile(path, clipFactsOf(app));
    return { ok: true, files: Object.fromEntries(await probeEach(filePaths, inspect)) };
  },
  'validate-video-files': async (_caller, { filePaths }) => {
    const checked = await probeEach(filePaths, probePlayableVideo);
    const pathsThat = (play: boolean) =>
      checked.filter(([, plays]) => plays === play).map(([path]) => path);
    return { validPaths: pathsThat(true), invalidPaths: pathsThat(false) };
  },
});
