import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { desktopBridge } from '../../bridge.ts';
import { createOutageEnds } from '../../service/outage.ts';
import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import type { Excerpt } from '../model/excerpts.ts';
import { SOUND_UNAVAILABLE } from '../model/sound-gate.ts';
import { fillWordSpeakers } from '../model/transcripts.ts';
import { filesOfCameras, mergeRecorderTranscripts } from '../recorders/transcripts.ts';
import { loadCorrectedAudioMap } from './corrected-map.ts';
import { findSpeechExcerpts } from './speech-excerpts.ts';

export interface SpeechOptionsState {
  map: SpokenMap | null;
  /** Null until the service's proposals are known. */
  options: Excerpt[] | null;
  /** Proposed earlier. */
  history: Excerpt[];
  /** All that may be used. */
  eligible: Excerpt[];
  /** Empty when there is none. */
  error: string;
  /** The service is being asked. */
  busy: boolean;
}

export interface SpeechInputs {
  /** Without one the back-end's own map of the footage is looked up. */
  map: SpokenMap | null;
  files: FootageFile[];
  types?: SoundType[];
  /** The service may be asked. */
  enabled?: boolean;
}

export interface SpeechOptions {
  state: StoreApi<SpeechOptionsState>;
  /** To be told of every change; only what makes a difference begins anything. */
  give(inputs: SpeechInputs): void;
  retry(): void;
  close(): void;
}

const NO_CHOICE = { options: null, history: [], eligible: [], error: '', busy: false };
const NOTHING: SpeechOptionsState = { map: null, ...NO_CHOICE };

/** Equal texts: the same files as they are on the disk. */
export const fileSetKey = (files: FootageFile[]): string => {
  const rows = files.map(({ path, name, size, lastModified, duration }) =>
    JSON.stringify([
      path || name || '',
      ...[size, lastModified, duration].map((value) => Number(value) || 0),
    ]),
  );
  return `[${rows.sort()}]`;
};

/** What of it belongs to the footage there is now. */
export const limitToFiles = <State extends Partial<SpeechOptionsState>>(
  state: State,
  files: FootageFile[],
): State => {
  const paths = new Set(files.map(({ path }) => path));
  const own = <Item extends { path: string }>(list: Item[]): Item[] =>
    list.every(({ path }) => paths.has(path)) ? list : list.filter(({ path }) => paths.has(path));
  const { map, options, history, eligible } = state;
  return {
    ...state,
    ...(map && { map: { ...map, files: own(map.files) } }),
    ...(options && { options: own(options) }),
    ...(history && { history: own(history) }),
    ...(eligible && { eligible: own(eligible) }),
  };
};

/** The cameras' own sound, with the recorders' in its place where there is one. */
const loadMap = async ({ map, files }: SpeechInputs): Promise<SpokenMap | null> => {
  const found =
    map ??
    (await desktopBridge()
      ?.audioScanReadMap(files)
      .catch(() => null)) ??
    null;
  if (!found) return null;
  const corrected = await loadCorrectedAudioMap(found);
  const recorders = map?._documentaryReplacement;
  if (!recorders?._transcript) return fillWordSpeakers(corrected);
  const beds = await loadCorrectedAudioMap(recorders._transcript);
  const heard = filesOfCameras(beds.files, recorders._origins ?? []);
  return fillWordSpeakers(mergeRecorderTranscripts(corrected, { ...recorders, files: heard }));
};

/** A film's speech, and what the service proposes of it, for as long as somebody looks at it. */
export const createSpeechOptions = (): SpeechOptions => {
  const outageEnds = createOutageEnds();
  const state = createStore<SpeechOptionsState>(() => NOTHING);
  const [loads, choices] = [createRuns(), createRuns()];
  /** Of more footage than there may be now. */
  let found = NOTHING;
  let inputs: (Required<SpeechInputs> & { footage: string }) | null = null;
  let stopFollowing = () => {};

  const publish = (changes: Partial<SpeechOptionsState>): void => {
    found = { ...found, ...changes };
    state.setState(limitToFiles(changes, inputs?.files ?? []));
  };

  /** Looked at again by itself once a service that was away answers. */
  const fail = async (still: StillCurrent, since: number): Promise<void> => {
    publish({ error: SOUND_UNAVAILABLE, busy: false });
    if (await outageEnds(still, since)) await load({ again: true });
  };

  const choose = async ({ again = false } = {}): Promise<void> => {
    const still = choices.begin();
    const began = Date.now();
    stopFollowing();
    publish(NO_CHOICE);
    const { map } = found;
    if (!inputs?.enabled || !map?.files.some(({ utterances }) => utterances?.length)) return;
    const { answer, isAsking, follow } = findSpeechExcerpts(map, inputs.types, again);
    // It stays until the answer is there.
    const tell = () => isAsking() && publish({ busy: true });
    stopFollowing = follow(tell);
    tell();
    try {
      const { options, eligible, history = [] } = await answer;
      if (still()) publish({ options, eligible, history, busy: false });
    } catch (error) {
      if (!still()) return;
      console.warn('[documentary] no speech was proposed', error);
      await fail(still, began);
    }
  };

  const load = async (asked?: { again: boolean }): Promise<void> => {
    const still = loads.begin();
    const began = Date.now();
    choices.drop();
    stopFollowing();
    publish(NOTHING);
    if (!inputs) return;
    try {
      const map = await loadMap(inputs);
      if (!still()) return;
      publish({ map });
    } catch (error) {
      if (!still()) return;
      console.warn('[documentary] the sound could not be read', error);
      return fail(still, began);
    }
    await choose(asked);
  };

  return {
    state,

    give: ({ map, files, types = ['Interviews'], enabled = true }) => {
      const before = inputs;
      if (
        before?.map === map &&
        before.files === files &&
        before.types === types &&
        before.enabled === enabled
      )
        return;
      const footage = before?.files === files ? before.footage : fileSetKey(files);
      inputs = { map, files, types, enabled, footage };
      if (before?.map !== map || before.footage !== footage) void load();
      else if (before.enabled !== enabled || String(before.types) !== String(types)) void choose();
      else publish(found);
    },

    retry: () => void load({ again: true }),

    close: () => {
      inputs = null;
      loads.drop();
      choices.drop();
      stopFollowing();
    },
  };
};
