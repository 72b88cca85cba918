import { createStore, type StoreApi } from 'zustand/vanilla';
import type { RecorderBedsRequest } from '../../../common/bridge/recorders.ts';
import type { RecorderTranscripts } from '../../../common/films/sound-map.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { RecorderStatus } from '../model/sound-gate.ts';
import { inThreeTries } from '../requests/three-tries.ts';
import { prepareRecorderTranscripts } from './transcripts.ts';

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
}

export interface DocumentaryRecorders {
  state: StoreApi<RecorderState>;
  /** To be told of every change; a run for other inputs is dropped. */
  give(inputs: RecorderInputs): void;
  /** Once for each set of footage and recorders. */
  start(): void;
  /** Also after a failure. */
  retry(): void;
  close(): void;
}

const IDLE: RecorderState = { result: null, status: 'idle' };
/** Recorders are added one after the other. */
const START_AFTER_MS = 500;

/** Films of the same footage and recorders share a run, and how it ended. */
const recorderPrepareRuns = new Map<string, Promise<RecorderTranscripts>>();

export const createDocumentaryRecorders = (): DocumentaryRecorders => {
  const state = createStore<RecorderState>(() => IDLE);
  const runs = createRuns();
  let inputs: RecorderInputs = { enabled: false, files: [], recorders: [] };
  let started: string | null = null;
  let running: string | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const runKey = (): string => {
    const paths = inputs.files.map(({ path }) => path).sort();
    return JSON.stringify([paths, inputs.recorders.toSorted()]);
  };

  const run = async (key: string): Promise<void> => {
    const still = runs.begin();
    const files = inputs.files.map(({ path, name }) => ({ path, name }));
    const recorders = inputs.recorders.toSorted();
    const shared =
      recorderPrepareRuns.get(key) ??
      inThreeTries(() => prepareRecorderTranscripts(files, recorders));
    recorderPrepareRuns.set(key, shared);
    const ended = await shared.then(
      (result): RecorderState => ({ result, status: 'done' }),
      (): RecorderState => ({ result: null, status: 'failed' }),
    );
    if (still()) state.setState(ended);
  };

  const look = (): void => {
    const { enabled, files, recorders } = inputs;
    const isWanted = enabled && started !== null && files.length > 0 && recorders.length > 0;
    const key = isWanted && started === runKey() ? started : null;
    if (key === running) return;
    running = key;
    runs.drop();
    clearTimeout(timer);
    state.setState(key ? { result: null, status: 'preparing' } : IDLE);
    if (key) timer = setTimeout(() => void run(key), START_AFTER_MS);
  };

  const start = (): void => {
    started = runKey();
    look();
  };

  return {
    state,

    give: (next) => {
      inputs = next;
      look();
    },
    start,

    retry: () => {
      recorderPrepareRuns.delete(runKey());
      running = null;
      start();
    },

    close: () => {
      runs.drop();
      clearTimeout(timer);
    },
  };
};
