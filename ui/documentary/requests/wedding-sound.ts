import type { SoundReel } from '../../../common/bridge/scans.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { SoundMap, StoredSoundMap } from '../../../common/films/sound-map.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import {
  buildAudioMap,
  mergeAudioMaps,
  type Transcript,
  UNREAD,
} from '../../film/model/audio-map.ts';
import { normalizeAudioMapEvents } from '../../film/model/sound-events.ts';
import { uploadFileToPresignedUrl } from '../../projects/uploads/presigned-upload.ts';
import { type RequestOptions, request } from '../../service/request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from '../../service/time-limit.ts';
import { inParallel } from '../../shared/in-parallel.ts';
import { pause } from '../../shared/pause.ts';
import { createWaitingTime } from '../../shared/waiting-time.ts';

/** Has the service write down what is said in the footage, a few long reels side by side. */

const REELS_AT_ONCE = 5;
const UPLOADS = 3;
const FAILURES = 3;
/** Grows with every failure. */
const PAUSE_AFTER_FAILURE_MS = 15_000;
const LOOK_EVERY_MS = 5000;
const LONGEST_PAUSE_MS = 30_000;
const TIME_LIMIT_MS = 35 * 60_000;

/** What is known of a failure: trying again would end the same way, or may help. */
interface Failure {
  status?: number;
  retryable?: boolean;
}

const hasStatus = (error: unknown, statuses: number[]): boolean =>
  statuses.includes((error as Failure).status ?? 0);

/** Also asked of a whole scan before it is tried again. */
export const isFinalFailure = (error: unknown): boolean =>
  (error as Failure).retryable === false || hasStatus(error, [401, 403, 404, 422]);

interface Line {
  call?: typeof request;
  sleep?: (ms: number) => Promise<void>;
  now?: () => number;
  requestTimeoutMs?: number;
}

const ask = <Reply>(
  path: string,
  options: RequestOptions = {},
  { call = request, requestTimeoutMs = SILENCE_LIMIT_MS }: Line = {},
): Promise<Reply | null> =>
  whileHeard(requestTimeoutMs, (line) => call<Reply | null>(path, { ...options, ...line }));

interface Transcription {
  status?: string;
  result?: Transcript;
  retryable?: boolean;
}

const unfinished = (advice: string, retryable: boolean) =>
  Object.assign(new Error(`Wedding sound scan could not finish. ${advice}`), { retryable });

/** Waits for a transcript, and has it begun again where it failed. */
export const pollAudioScan = async (scanId: string, line: Line = {}): Promise<Transcript> => {
  const { sleep = pause, now = Date.now } = line;
  const waiting = createWaitingTime(TIME_LIMIT_MS, now);
  let failures = 0;
  let errors = 0;
  let isStarted = false;
  while (!waiting.isOver()) {
    try {
      const start = { method: 'POST', body: { scanId } };
      if (!isStarted) await ask('/veloran/audio-scan/start', start, line);
      isStarted = true;
      const path = `/veloran/audio-scan/result/${encodeURIComponent(scanId)}`;
      const reply = await ask<Transcription>(path, {}, line);
      errors = 0;
      if (reply?.status === 'done' && Array.isArray(reply.result?.words)) return reply.result;
      if (reply?.status === 'failed') {
        if (reply.retryable === false) throw unfinished('Try again later.', false);
        failures += 1;
        if (failures === FAILURES) break;
        isStarted = false;
        await sleep(PAUSE_AFTER_FAILURE_MS * failures);
        continue;
      }
    } catch (error) {
      if (isFinalFailure(error)) throw error;
      errors += 1;
    }
    await sleep(Math.min(LONGEST_PAUSE_MS, LOOK_EVERY_MS * Math.max(1, errors)));
  }
  throw unfinished('Try again.', failures < FAILURES);
};

const store = async (name: string, content: unknown, failure: string): Promise<string> => {
  const written = await desktopBridge()
    ?.audioScanWriteMap(name, JSON.stringify(content))
    .catch(() => null);
  if (!written?.ok) throw new Error(failure);
  return written.path;
};

const uploadReel = async ({ reelPath, size }: SoundReel): Promise<string> => {
  for (let attempt = 1; ; attempt++) {
    try {
      const place = await ask<{ scanId?: string; uploadUrl?: string }>(
        '/veloran/audio-scan/upload',
        { method: 'POST', body: { size } },
      );
      if (!place?.scanId || !place.uploadUrl) throw new Error('Wedding sound scan is unavailable');
      await uploadFileToPresignedUrl(place.uploadUrl, reelPath, 'audio/mpeg');
      return place.scanId;
    } catch (error) {
      if (attempt === UPLOADS || hasStatus(error, [401, 403, 422])) throw error;
      await pause(PAUSE_AFTER_FAILURE_MS * attempt);
    }
  }
};

/** How far a reel came; a scan that was broken off goes on from here. */
interface Checkpoint {
  signature: string;
  scanId?: string;
  result?: SoundMap;
}

const scanReel = async (reel: SoundReel, signature: string, mapPath: string): Promise<SoundMap> => {
  const name = `${signature}-part-${reel.index}`;
  const keep = (checkpoint: Omit<Checkpoint, 'signature'>) =>
    store(name, { signature, ...checkpoint }, 'Wedding sound scan could not be saved');
  const file = mapPath.replace(/[^\\/]*$/, `${name}.audio-map.json`);
  const kept = (await desktopBridge()
    ?.readJsonFile(file)
    .catch(() => null)) as Checkpoint | null | undefined;
  const known = kept?.signature === signature ? kept : null;
  if (known?.result) return known.result;
  const send = async (): Promise<string> => {
    const scanId = await uploadReel(reel);
    await keep({ scanId });
    return scanId;
  };
  try {
    let scanId = known?.scanId ?? (await send());
    const transcript = await pollAudioScan(scanId).catch(async (error) => {
      // What went up long ago may be gone.
      if (!known?.scanId || !hasStatus(error, [404])) throw error;
      scanId = await send();
      return pollAudioScan(scanId);
    });
    const result = buildAudioMap(transcript, reel.manifest, signature);
    // What was heard counts also where it cannot be kept.
    await keep({ scanId, result }).catch(() => {});
    return result;
  } catch (error) {
    // Nobody has listened to the reel yet: that is no silence.
    if (!isFinalFailure(error) || hasStatus(error, [401, 403])) throw error;
    // The film can do without the speech of one reel.
    console.warn('[veloran] a reel of the wedding sound was not read', error);
    return buildAudioMap(UNREAD, reel.manifest, signature);
  }
};

/** Null for a map that lacks a reel as well: only that is read then, the others are kept. */
const readFinishedMap = async (path: string, signature: string): Promise<StoredSoundMap | null> => {
  const map = (await desktopBridge()
    ?.readJsonFile(path)
    .catch(() => null)) as SoundMap | null | undefined;
  const isFinished =
    map?.schema === 'tovix_audio_map_v1' &&
    map.signature === signature &&
    Array.isArray(map.files) &&
    !map.partial;
  return isFinished ? { ...normalizeAudioMapEvents(map), _mapPath: path } : null;
};

type SoundFile = Pick<FootageFile, 'path' | 'name' | 'tag' | 'size' | 'lastModified'>;

export const runWeddingSoundScan = async (files: SoundFile[]): Promise<StoredSoundMap> => {
  const prepared = await desktopBridge()?.audioScanPrepare(
    files.filter(({ path }) => path).map(({ name, path, tag }) => ({ name, path, tag })),
  );
  if (!prepared?.ok) throw new Error(prepared?.error || 'Unable to prepare wedding sound');
  const { signature, mapPath, reels = [] } = prepared;
  const finished = mapPath ? await readFinishedMap(mapPath, signature) : null;
  if (finished) return finished;

  const finish = async (map: SoundMap): Promise<StoredSoundMap> => {
    const path = await store(signature, map, 'Wedding sound map could not be saved');
    return { ...map, _mapPath: path };
  };
  if (prepared.noAudio)
    return finish({ schema: 'tovix_audio_map_v1', signature, language: '', files: [] });
  const maps: SoundMap[] = [];
  const failures: unknown[] = [];
  await inParallel([...reels.entries()], REELS_AT_ONCE, async ([place, reel]) => {
    try {
      maps[place] = await scanReel(reel, signature, mapPath);
    } catch (error) {
      // What the others say is kept for the next try.
      failures.push(error);
    }
  });
  if (failures.length > 0) throw failures.find(isFinalFailure) ?? failures[0];
  return finish(mergeAudioMaps(maps, signature));
};

const scans = createSingleFlight<StoredSoundMap>();

/** Whoever asks for the sound of the same files at the same time shares one scan. */
export const scanWeddingSound = (files: SoundFile[]): Promise<StoredSoundMap> => {
  const stamps = files
    .filter(({ path }) => path)
    .map(({ path, size, lastModified }) => [path, size, lastModified] as const)
    .sort(([one], [other]) => one.localeCompare(other));
  return scans.run(JSON.stringify(stamps), () => runWeddingSoundScan(files));
};
