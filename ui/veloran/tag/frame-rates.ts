/*
 * Reads the frame rates of a film's videos through the desktop bridge and judges whether they suit
 * its songs. While follow is active, changes of the files start a probe, which waits its turn,
 * reads the unknown files and merges the rates into the store. A check waits for the song analysis
 * and the newest probe, then judges both and notes the result as the gate. A missing rate or one
 * of 0 means unknown, and a later probe asks for it again. Each probe outdates the one before,
 * whose findings are dropped.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { AnalysisState } from '../../../common/films/flow.ts';
import type { SongAnalysis } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { isUsableAnalysis } from '../../film/model/beat-map.ts';
import { withHeldTags } from '../../film/model/file-tags.ts';
import {
  evaluateFpsGate,
  type FpsGateOutcome,
  frameRateSummary,
  type KnownRates,
  tolerableUnknownRateFiles,
  videoFiles,
} from '../../film/model/frame-rate-gate.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import type { FilmStore } from '../../film/saving.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { haveSameFiles } from '../../media/playing/model/song-file.ts';
import { replacedFiles } from '../../media/replaced-files.ts';
import { sendUsageEvent } from '../../service/usage-events.ts';
import { inParallel } from '../../shared/in-parallel.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { pause } from '../../shared/pause.ts';
import type { Footage } from '../footage/footage.ts';
import type { Music } from '../music/music.ts';

export type FpsGateState =
  'idle' | 'checking' | 'probing' | 'probe-error' | 'song-error' | 'blocked' | 'pending-song';

/**
 * Two states side by side: probe tells how the reading of files stands, gate where a check is or
 * what it stopped at.
 */
export interface FrameRates extends KnownRates {
  probe: 'idle' | 'probing' | 'ready' | 'error';
  gate: FpsGateState;
}

/** Whether the footage can be slowed down as far as the song wants it. */
export interface FrameRateGate {
  state: StoreApi<FrameRates>;
  check(options?: { retryProbe?: boolean }): Promise<FpsGateOutcome>;
  /** Whether the song is known to be too slow for the footage, without a check. */
  isTooSlow(): boolean;
  /** The user goes for another song. */
  waitForSong(): void;
  /** What is known of files goes with them. */
  moveFiles(moved: ReadonlyMap<string, string>): void;
  /** Reads the rates of new footage until the returned function is called. */
  follow(): () => void;
}

const TRIES = 2;
/**
 * For one try. A file that stays silent can take two of them, 90 seconds in all, before it is
 * noted as 0.
 */
const PROBE_LIMIT_MS = 45_000;
const WORKERS = 8;
const LOOK_MS = 250;
const FINISHED_WAITS_MS = 3000;

type Probe = (paths: string[]) => Promise<{
  ok: boolean;
  fpsByPath?: Record<string, number>;
  inCameraSlowByPath?: Record<string, boolean>;
}>;

/** Also over as soon as nobody wants the answer: a drive that is gone may never give it. */
const timeIsUp = async (isWanted: () => boolean): Promise<null> => {
  // Waits in steps of 250 ms, up to 180 of them, so that an outdated probe ends at the next look
  // and not after the whole limit.
  for (let waited = 0; waited < PROBE_LIMIT_MS && isWanted(); waited += LOOK_MS)
    await pause(LOOK_MS);
  return null;
};

/** A rate of 0 says that the file did not tell it. */
const probeFrameRates = async (
  probe: Probe,
  paths: string[],
  isWanted: () => boolean,
): Promise<KnownRates> => {
  const found: KnownRates = { fpsByPath: {}, inCameraSlowByPath: {} };
  const tryOnce = async (path: string): Promise<boolean> => {
    // A failed call and a timeout both become null and count as a failed try. With one path per
    // call, a bad file costs no other its rate.
    const reply = await Promise.race([probe([path]), timeIsUp(isWanted)]).catch(() => null);
    const fps = reply?.ok ? (reply.fpsByPath?.[path] ?? 0) : 0;
    if (!(Number.isFinite(fps) && fps > 0)) return false;
    found.fpsByPath[path] = fps;
    found.inCameraSlowByPath[path] = reply?.inCameraSlowByPath?.[path] === true;
    return true;
  };
  await inParallel(paths, WORKERS, async (path) => {
    // Giving up early also ends in a 0 below, which does no harm: the caller throws the findings
    // of an outdated probe away.
    for (let turn = 0; turn < TRIES && isWanted(); turn++) if (await tryOnce(path)) return;
    found.fpsByPath[path] = 0;
  });
  return found;
};

/**
 * Shared by all gates made here, which is what puts their readings in a row.
 */
let lastTurn: Promise<unknown> = Promise.resolve();

/** The films of a full movie read their footage in turn: at once, they would keep the back-end from all else. */
const inTurn = <Result>(read: () => Promise<Result>): Promise<Result> => {
  const turn = lastTurn.then(read);
  // The stored promise swallows a failure, or every later turn would fail with it. The caller
  // still gets the failure through turn.
  lastTurn = turn.catch(() => {});
  return turn;
};

/**
 * Outcomes that are not listed put the gate back to 'idle'.
 */
const GATE_AFTER: Partial<Record<FpsGateOutcome, FpsGateState>> = {
  wait: 'probing',
  retry: 'probe-error',
  blocked: 'blocked',
};

interface Parts {
  film: FilmStore;
  footage: Footage;
  music: Pick<Music, 'analyse'>;
}

export const createFrameRateGate = ({ film, footage, music }: Parts): FrameRateGate => {
  const state = createStore<FrameRates>(() => ({
    fpsByPath: {},
    inCameraSlowByPath: {},
    probe: 'idle',
    gate: 'idle',
  }));
  const runs = createRuns();
  // The newest probe, replaced by each start; settleProbe compares against it.
  let probing: Promise<void> = Promise.resolve();
  let first: ReturnType<typeof setTimeout> | undefined;

  // Sends the outcome with counts, and no names or paths of files.
  const tell = (outcome: string): void => {
    const summary = frameRateSummary(film.getState().files, state.getState());
    const { videoCount, checkedCount, lowCount, unknownCount } = summary;
    sendUsageEvent(
      'fps_gate',
      `${outcome} video=${videoCount} checked=${checkedCount} low=${lowCount} unknown=${unknownCount}`,
      { anonymous: true },
    );
  };

  const skipUnreadable = (): void => {
    const { files, sections, fpsSkippedFiles, review, cloudJobId } = film.getState();
    // A film that has a review or a cloud job keeps its files as they are.
    if (review || cloudJobId) return;
    const { fpsByPath } = state.getState();
    const skipped = tolerableUnknownRateFiles(
      withHeldTags(files, sections),
      fpsByPath,
      fpsSkippedFiles.length,
    );
    footage.leaveOut(skipped.map(({ path }) => path));
  };

  /** What Generate stopped at is gone. */
  const forget = (...gates: FpsGateState[]): void =>
    state.setState((known) => (gates.includes(known.gate) ? { gate: 'idle' } : known));

  // Judges what both stores hold at this moment, without waiting. The default 'done' is for check,
  // which has waited for the analyses itself.
  const judge = (
    analyses: Record<string, SongAnalysis>,
    analysisState: AnalysisState = 'done',
  ): FpsGateOutcome => {
    const { files, songs, preflightContract: contract } = film.getState();
    const { probe: probeState, ...rates } = state.getState();
    const heard = { songs, contract, analyses, analysisState };
    return evaluateFpsGate({ ...rates, ...heard, files, probeState });
  };

  const isTooSlow = (): boolean => {
    const { songAnalyses, analysisState } = film.getState();
    return judge(songAnalyses, analysisState) === 'blocked';
  };

  // A failed reading is over in any case, but a block is lifted only if the rates and songs no
  // longer lead to one.
  const forgetSolved = (): void => {
    forget('probe-error');
    if (!isTooSlow()) forget('blocked');
  };

  const probe = async (): Promise<void> => {
    const still = runs.begin();
    const paths = [...new Set(videoFiles(film.getState().files).map(({ path }) => path))];
    const { fpsByPath } = state.getState();
    // With a at 50, b at 0 and c not yet read, b and c are asked for.
    const unknown = paths.filter((path) => !((fpsByPath[path] ?? 0) > 0));
    if (unknown.length === 0) {
      state.setState({ probe: paths.length === 0 ? 'idle' : 'ready' });
      forgetSolved();
      return;
    }
    const read = desktopBridge()?.probeFramerates;
    if (!read) {
      state.setState({ probe: 'error' });
      tell('probe_error');
      return;
    }
    state.setState({ probe: 'probing' });
    // The turn may come long after the start. A probe outdated by then gives it up without reading
    // a file.
    const found = await inTurn(async () =>
      still() ? probeFrameRates(read as Probe, unknown, still) : null,
    );
    if (!found || !still()) return;
    // Merged into what is known now, since the wait may have been long and other files' rates must
    // stay.
    state.setState((known) => ({
      fpsByPath: { ...known.fpsByPath, ...found.fpsByPath },
      inCameraSlowByPath: { ...known.inCameraSlowByPath, ...found.inCameraSlowByPath },
    }));
    skipUnreadable();
    // Counted after skipUnreadable, from the film as it is then, so files that were left out there
    // do not make the probe an error.
    const { unknownCount } = frameRateSummary(film.getState().files, state.getState());
    const outcome = unknownCount > 0 ? 'error' : 'ready';
    state.setState({ probe: outcome });
    if (outcome === 'ready') forgetSolved();
    tell(`probe_${outcome}`);
  };

  const startProbe = (): Promise<void> => {
    // A delayed first probe that is still pending would otherwise start later and outdate this
    // one.
    clearTimeout(first);
    probing = probe();
    return probing;
  };

  /** A newer probe may have begun while an older one was waited for. */
  const settleProbe = async (): Promise<void> => {
    // If a second probe starts while the first is awaited, the two differ and the loop goes round
    // again; it ends once the awaited one is still the newest.
    for (let waited = null; waited !== probing; ) {
      waited = probing;
      await waited;
    }
  };

  /** What is heard in the songs, once the clips are read too: both may be exchanged meanwhile. */
  const settleInputs = async (): Promise<Record<string, SongAnalysis> | null> => {
    const { songs } = film.getState();
    const analyses = await music.analyse().catch(() => null);
    await settleProbe();
    // Analyses of songs that were exchanged during the wait are of no use, so all is asked again
    // for the new ones.
    return haveSameFiles(songs, film.getState().songs) ? analyses : settleInputs();
  };

  // Every song needs a usable analysis, and a film without songs does not count as heard.
  const isHeard = (analyses: Record<string, SongAnalysis> | null): boolean => {
    const { songs } = film.getState();
    return (
      analyses !== null &&
      songs.length > 0 &&
      songs.every(({ path }) => isUsableAnalysis(analyses[path]))
    );
  };

  return {
    state,
    isTooSlow,
    moveFiles: (moved) => {
      // The rates must move before the probe starts, or it would take the files at their new
      // places for unknown and read them again.
      state.setState(followFiles(moved));
      void startProbe();
    },
    waitForSong: () => state.setState({ gate: 'pending-song' }),

    check: async ({ retryProbe = false } = {}) => {
      const { files, songs } = film.getState();
      // A song may be exported anew to its own file.
      const needed = [...files, ...songs.map(({ path }) => path)];
      // Nothing is judged while a file is out of reach. The gate stays as it was, and the
      // footage's store carries the news.
      if (!(await allFilesOnline(needed, desktopBridge()?.checkFilesExist))) {
        footage.state.setState({ reach: 'offline' });
        return 'wait';
      }
      const { gate, probe: before } = state.getState();
      if (gate === 'checking' || gate === 'probing') return 'wait';
      // Set with no wait since the gate was looked at, so a second check cannot slip in between
      // and run beside this one.
      state.setState({ gate: retryProbe || before === 'probing' ? 'probing' : 'checking' });
      // A finished probe is not repeated unless asked for, and one under way is simply waited for
      // by settleInputs.
      if (retryProbe || before === 'idle' || before === 'error') void startProbe();
      const analyses = await settleInputs();
      if (!isHeard(analyses)) {
        tell('retry_song');
        state.setState({ gate: 'song-error' });
        return 'retry-song';
      }
      const outcome = judge(analyses ?? {});
      tell(outcome);
      state.setState({ gate: GATE_AFTER[outcome] ?? 'idle' });
      return outcome;
    },

    follow: () => {
      const videosOf = () =>
        videoFiles(film.getState().files)
          .map(({ path }) => path)
          .sort()
          .join('\n');
      // The sorted paths as one text: reordered files or other changes to them start no new
      // reading.
      let known = videosOf();
      // A finished film can wait: whatever opens beside it comes first.
      if (film.getState().review) first = setTimeout(startProbe, FINISHED_WAITS_MS);
      else void startProbe();
      const stop = film.subscribe(({ files, songs }, before) => {
        // Other songs make an earlier verdict on the songs void.
        if (!haveSameFiles(songs, before.songs)) forget('song-error', 'blocked');
        if (files === before.files) return;
        const videos = videosOf();
        if (videos === known) return;
        known = videos;
        void startProbe();
      });
      const stopReplaced = replacedFiles.subscribe(({ paths }, { paths: before }) => {
        const { fpsByPath } = state.getState();
        // Paths that have just left the set and already have an entry. Those without one are
        // unknown to the next probe anyway.
        const back = [...before].filter((path) => !paths.has(path) && path in fpsByPath);
        if (back.length === 0) return;
        // They may have been read while another wedding's clips lay there.
        const unread = Object.fromEntries(back.map((path) => [path, 0]));
        // A 0 makes the files unknown again, and without it the probe would skip them.
        state.setState({ fpsByPath: { ...fpsByPath, ...unread } });
        void startProbe();
      });
      return () => {
        clearTimeout(first);
        // Outdates the running probe, so that it stops waiting on files and writes nothing more to
        // the store.
        runs.drop();
        stop();
        stopReplaced();
      };
    },
  };
};
