import { errorMessage } from '../../../common/coded-error.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { AudioScanState, StoredSoundMap } from '../../../common/films/sound-map.ts';
import { desktopBridge } from '../../bridge.ts';
import { isFinalFailure, scanWeddingSound } from '../../documentary/requests/wedding-sound.ts';
import { footageSignature, signatureCovers } from '../../film/model/scan-records.ts';
import { normalizeAudioMapEvents } from '../../film/model/sound-events.ts';
import { stepIndexOf } from '../../film/model/steps.ts';
import type { FilmStore } from '../../film/saving.ts';
import { createOutageEnds } from '../../service/outage.ts';
import type { DerivedStore } from '../../shared/derive-store.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { Footage } from '../footage/footage.ts';
import { followRetries, mayStartByItself } from './retries.ts';
import type { ScanStart, SoundScan } from './scans.ts';

const FOOTAGE = stepIndexOf('footage');
const MOST_RETRIES = 2;
/** Doubles with every retry. */
const FIRST_RETRY_MS = 15_000;

const retryAt = (scan: AudioScanState, signature: string, now: number): number | null => {
  const { autoRetries = 0, retryable, completedAt } = scan;
  if (scan.status !== 'failed' || scan.signature !== signature) return null;
  if (retryable === false || autoRetries >= MOST_RETRIES) return null;
  return (completedAt || now) + FIRST_RETRY_MS * 2 ** autoRetries;
};

/** Milliseconds until a failed scan is tried again by itself; null when it is not. */
export const soundScanRetryDelay = (
  scan: AudioScanState,
  signature: string,
  now: number,
): number | null => {
  const due = retryAt(scan, signature, now);
  return due === null ? null : Math.max(0, due - now);
};

const spentRetries = (before: AudioScanState | null, { retry, automatic }: ScanStart): number => {
  const spent = before?.autoRetries ?? 0;
  if (automatic) return spent + 1;
  return retry ? 0 : spent;
};

interface Parts {
  film: FilmStore;
  footage: Footage;
  /** Whether the film wants speech at all. */
  inUse: DerivedStore<boolean>;
}

interface Running {
  signature: string;
  /** A search for an earlier map; one that leads to a scan where there is none; the scan itself. */
  stage: 'search' | 'start' | 'scan';
  state: Promise<AudioScanState>;
}

/** Writes down what is said in the footage, while the editor goes on working. */
export const createSoundScan = ({ film, footage, inUse }: Parts): SoundScan => {
  const outageEnds = createOutageEnds();
  const isInUse = inUse.getState;
  const runs = createRuns();
  let running: Running | null = null;

  const current = (): string => footageSignature(film.getState().files);

  const keep = (audioScan: AudioScanState): AudioScanState => {
    film.setState({ audioScan });
    return audioScan;
  };

  const finish = (map: StoredSoundMap): AudioScanState => {
    const { files, audioScan } = film.getState();
    const signature = current();
    // One that is only read again changes nothing about its film.
    const isKnown = audioScan.status === 'done' && audioScan.signature === signature;
    const paths = new Set(files.map(({ path }) => path));
    const heard = map.files.filter(({ path }) => paths.has(path));
    return keep({
      status: 'done',
      signature,
      map: normalizeAudioMapEvents({ ...map, files: heard }),
      mapPath: map._mapPath,
      error: '',
      completedAt: (isKnown && audioScan.completedAt) || Date.now(),
    });
  };

  const findMap = async (files: FootageFile[], mapPath = '') =>
    desktopBridge()
      ?.audioScanReadMap(files, mapPath)
      .catch(() => null);

  const run = async (signature: string, start: ScanStart): Promise<AudioScanState> => {
    const { retry = false, automatic = false, restoreOnly = false } = start;
    const isNewest = runs.begin();
    /** Clips may be taken out meanwhile. */
    const still = () => isNewest() && signatureCovers({ signature }, current());
    const { files, audioScan } = film.getState();
    const before = audioScan.signature === signature ? audioScan : null;
    const mapPath = before?.map?._mapPath ?? before?.mapPath ?? '';

    const found = await findMap(files, mapPath);
    if (!still()) return film.getState().audioScan;
    // Asked again, what could not be read may be: the rest is kept.
    if (found && !(retry && found.partial)) return finish(found);
    if (restoreOnly || (before?.status === 'failed' && !retry)) return audioScan;
    const isThere = await footage.confirm({ automatic });
    if (!still() || !isThere) return film.getState().audioScan;

    const autoRetries = spentRetries(before, start);
    const own = { map: found ?? null, mapPath, autoRetries };
    if (running) running.stage = 'scan';
    const startedAt = Date.now();
    keep({
      ...own,
      signature: current(),
      status: 'preparing',
      error: '',
      startedAt,
    });
    try {
      const map = await scanWeddingSound(files);
      return still() ? finish(map) : film.getState().audioScan;
    } catch (error) {
      if (!still()) return film.getState().audioScan;
      if (found) return finish(found);
      const failed = keep({
        ...own,
        signature: current(),
        status: 'failed',
        retryable: !isFinalFailure(error),
        error: errorMessage(error) || 'Wedding sound scan failed',
        completedAt: Date.now(),
      });
      if (failed.retryable && autoRetries >= MOST_RETRIES) void retryAfterOutage(still, startedAt);
      return failed;
    }
  };

  const retryAfterOutage = async (still: () => boolean, startedAt: number): Promise<void> => {
    if ((await outageEnds(still, startedAt)) && mayStartByItself(footage))
      await ensureSoundScan({ retry: true, automatic: true });
  };

  const ensureSoundScan = async (start: ScanStart = {}): Promise<AudioScanState | null> => {
    if (!isInUse()) return null;
    const signature = current();
    const { audioScan } = film.getState();
    // A search for an earlier map does not stand in for a scan.
    const isServed =
      running?.stage === 'scan'
        ? signatureCovers(running, signature)
        : start.restoreOnly && running?.signature === signature;
    if (running && isServed) return running.state;
    const isDone = audioScan.status === 'done' && audioScan.signature === signature;
    if (isDone && audioScan.map && !start.retry) return audioScan;
    const stage = start.restoreOnly ? 'search' : 'start';
    const own: Running = { signature, stage, state: Promise.resolve(audioScan) };
    running = own;
    own.state = run(signature, start).finally(() => {
      if (running === own) running = null;
    });
    return own.state;
  };

  /** What is under way goes on for the clips that are left, unless those were heard before. */
  const goOn = async (): Promise<void> => {
    const { files, audioScan } = film.getState();
    const signature = current();
    if (audioScan.status === 'preparing') keep({ ...audioScan, signature });
    const found = await findMap(files);
    if (!found || !running || signature !== current()) return;
    runs.drop();
    running = null;
    finish(found);
  };

  const dueAt = (): number | null => {
    const { audioScan } = film.getState();
    if (!isInUse() || audioScan.status !== 'failed') return null;
    return retryAt(audioScan, current(), Date.now());
  };

  return {
    ensureSoundScan,
    isInUse,
    willRetry: () => mayStartByItself(footage) && dueAt() !== null,

    follow: () => {
      let known: string | null = null;
      /** What was heard is not kept in the film: it is looked up once for each set of files. */
      const restore = ({ begins = false } = {}): void => {
        if (!isInUse()) return;
        const signature = current();
        if (signature === known) return;
        known = signature;
        const { status, signature: scanned, map } = film.getState().audioScan;
        if (map && scanned === signature) {
          // A scan that begins for clips that went again would take its place.
          runs.drop();
          return;
        }
        if (running && running.stage !== 'search' && signatureCovers(running, signature))
          return void goOn();
        const wasUnderWay = scanned === signature && status !== 'idle' && status !== 'failed';
        void ensureSoundScan({ automatic: true, restoreOnly: !wasUnderWay && !begins });
      };
      restore();
      const stops = [
        film.subscribe(({ files }, before) => {
          if (files !== before.files) restore();
        }),
        // Speech can be had again, or is known to be: the footage may have been left long ago.
        inUse.subscribe(() => restore({ begins: film.getState().stepIndex > FOOTAGE })),
        followRetries({
          film,
          footage,
          dueAt,
          retry: () => void ensureSoundScan({ retry: true, automatic: true }),
        }),
      ];
      return () => {
        runs.drop();
        for (const stop of stops) stop();
      };
    },
  };
};
