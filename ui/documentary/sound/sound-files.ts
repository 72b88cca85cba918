import { createStore, type StoreApi } from 'zustand/vanilla';
import { desktopBridge } from '../../bridge.ts';
import type { DocumentaryStateStore } from '../project-state.ts';
import { MOST_RECORDERS } from '../recorders/audio-files.ts';
import { readList } from '../saved-script.ts';
import { documentaryStateStore } from '../state-store.ts';

/** Recordings and the song that a film of speeches takes besides its footage. */

interface ChosenFiles {
  /** Empty without one. */
  music: string;
  recorders: string[];
}

export interface SoundFiles {
  state: StoreApi<ChosenFiles>;
  addRecorders(): Promise<void>;
  removeRecorder(path: string): void;
  chooseMusic(): Promise<void>;
  removeMusic(): void;
}

const readMusic = (store: DocumentaryStateStore, key: string): string => {
  try {
    return store.getItem(key) ?? '';
  } catch {
    return '';
  }
};

export const readSoundFiles = (store: DocumentaryStateStore, base: string): ChosenFiles => ({
  music: readMusic(store, `${base}:music`),
  recorders: readList<string>(store, `${base}:recorders`).slice(0, MOST_RECORDERS),
});

interface Parts {
  /** Told also of files that are chosen after the page was left. */
  onRecorders?: (paths: string[]) => void;
  store?: DocumentaryStateStore;
  /** Answers no file when the user gives up. */
  choose?: () => Promise<string[]>;
}

export const createSoundFiles = (
  base: string,
  {
    onRecorders = () => {},
    store = documentaryStateStore,
    choose = async () => (await desktopBridge()?.selectAudioFiles()) ?? [],
  }: Parts = {},
): SoundFiles => {
  const state = createStore(() => readSoundFiles(store, base));

  const setRecorders = (recorders: string[]): void => {
    store.setItem(`${base}:recorders`, JSON.stringify(recorders));
    state.setState({ recorders });
    onRecorders(recorders);
  };

  return {
    state,
    addRecorders: async () => {
      const chosen = await choose();
      if (chosen.length === 0) return;
      const all = new Set([...state.getState().recorders, ...chosen]);
      setRecorders([...all].slice(0, MOST_RECORDERS));
    },
    removeRecorder: (path) =>
      setRecorders(state.getState().recorders.filter((recorder) => recorder !== path)),
    chooseMusic: async () => {
      const [music] = await choose();
      if (!music) return;
      store.setItem(`${base}:music`, music);
      state.setState({ music });
    },
    removeMusic: () => {
      store.removeItem(`${base}:music`);
      state.setState({ music: '' });
    },
  };
};
