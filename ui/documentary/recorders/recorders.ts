import { createStore, type StoreApi } from 'zustand/vanilla';
import type { RecorderBedsRequest } from '../../../common/bridge/recorders.ts';
import type { RecorderTranscripts } from '../../../common/films/sound-map.ts';
import { withNotes } from '../../../common/media/source.ts';
import { watchOfflineFiles } from '../../media/offline-files.ts';
import { createOutageEnds } from '../../service/outage.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { RecorderStatus } from '../model/sound-gate.ts';
import { inThreeTries } from '../requests/three-tries.ts';
import type { KnownFiles } from './recorded-clips.ts';
import { type HeardRecorders, prepareRecorderTranscripts, withoutCameras } from './transcripts.ts';

/** For what the recorders are heard. */
export interface RecorderInputs {
  enabled: boolean;
  files: RecorderBedsRequest['files'];
  /** Their files, in any order. */
  recorders: string[];
}

export interface RecorderState {
  result: RecorderTranscripts | null;
  status: RecorderStatus;
  /** Recorders that were never heard, and are not there. */
  away: string[];
}

export interface DocumentaryRecorders {
  state: StoreApi<RecorderState>;
  /** To be told of every change; a run for other inputs is dropped. */
  give(inputs: RecorderInputs): void;
  /** Once for each set of recorders: further footage is then heard by itself. */
  start(): void;
  /** Also after a failure. */
  retry(): void;
  close(): void;
}

const IDLE: RecorderState = { result: null, status: 'idle', away: [] };
/** Clips are added one after the other. */
const START_AFTER_MS = 500;

/** Films of the same footage and recorders share a run, and how it ended. */
const recorderPrepareRuns = new Map<string, Promise<HeardRecorders>>();

/** What is listened to, or was: it serves as long as all footage is among its own. */
interface Run {
  for: RecorderInputs;
  paths: ReadonlySet<string>;
  ended: RecorderState | null;
}

const recordersKey = ({ recorders }: RecorderInputs): string =>
  JSON.stringify(recorders.toSorted());

const runKey = (inputs: RecorderInputs): string =>
  JSON.stringify([recordersKey(inputs), inputs.files.map(({ path }) => path).sort()]);

export const createDocumentaryRecorders = (
  known: KnownFiles = (paths) => withNotes(paths),
): DocumentaryRecorders => {
  const outageEnds = createOutageEnds();
  const state = createStore<RecorderState>(() => IDLE);
  const runs = createRuns();
  let inputs: RecorderInputs = { enabled: false, files: [], recorders: [] };
  let started: string | null = null;
  let running: Run | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopWaiting = () => {};

  /** Clips that were taken out since are heard no more. */
  const publish = ({ ended }: Run): void => {
    if (!ended) return;
    const paths = new Set(inputs.files.map(({ path }) => path));
    const result = ended.result && withoutCameras(ended.result, (path) => !paths.has(path));
    if (result !== state.getState().result || ended.status !== state.getState().status)
      state.setState({ ...ended, result });
  };

  const run = async (own: Run): Promise<void> => {
    const still = runs.begin();
    const began = Date.now();
    const key = runKey(own.for);
    const files = own.for.files.map(({ path, name }) => ({ path, name }));
    const recorders = own.for.recorders.toSorted();
    const shared =
      recorderPrepareRuns.get(key) ??
      inThreeTries(() => {
        const paths = [...files.map(({ path }) => path), ...recorders];
        return prepareRecorderTranscripts({ files, recorders, known: known(paths) });
      });
    recorderPrepareRuns.set(key, shared);
    const heard = await shared.catch(() => null);
    const missing = heard?.away ?? [];
    // What is said without a file says nothing of it.
    if (missing.length > 0) recorderPrepareRuns.delete(key);
    if (!still()) return;
    const away = missing.filter((path) => recorders.includes(path));
    own.ended = {
      ...{ result: heard?.result ?? null, away },
      status: away.length > 0 ? 'away' : heard ? 'done' : 'failed',
    };
    publish(own);
    if (missing.length > 0) waitFor(missing);
    if (own.ended.status === 'failed' && (await outageEnds(still, began))) retry();
  };

  const waitFor = (missing: string[]): void => {
    stopWaiting = watchOfflineFiles(
      () => known(missing),
      ({ size }) => size < missing.length && retry(),
      new Set(missing),
    );
  };

  const look = (): void => {
    const { enabled, files, recorders } = inputs;
    const isWanted =
      enabled && files.length > 0 && recorders.length > 0 && started === recordersKey(inputs);
    if (!isWanted && !running) return;
    const isServed =
      isWanted &&
      running &&
      recordersKey(running.for) === started &&
      files.every(({ path }) => running?.paths.has(path));
    if (running && isServed) {
      publish(running);
      return;
    }
    runs.drop();
    stopWaiting();
    clearTimeout(timer);
    const own = { for: inputs, paths: new Set(files.map(({ path }) => path)), ended: null };
    running = isWanted ? own : null;
    state.setState(isWanted ? { ...IDLE, status: 'preparing' } : IDLE);
    if (isWanted) timer = setTimeout(() => void run(own), START_AFTER_MS);
  };

  const start = (): void => {
    started = recordersKey(inputs);
    look();
  };

  const retry = (): void => {
    if (running) recorderPrepareRuns.delete(runKey(running.for));
    running = null;
    start();
  };

  return {
    state,

    give: (next) => {
      inputs = next;
      look();
    },
    start,

    retry,

    close: () => {
      runs.drop();
      stopWaiting();
      clearTimeout(timer);
    },
  };
};
