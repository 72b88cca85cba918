import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DocumentaryPlan } from '../../../common/films/documentary.ts';
import type { BuildHooks } from '../../board/rounds/build.ts';
import { documentaryPlanSignature } from '../../documentary/model/plan.ts';
import { createDocumentaryStateStore } from '../../documentary/project-state.ts';
import { recorderList } from '../../documentary/recorders/audio-files.ts';
import { readList } from '../../documentary/saved-script.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { FilmStore } from '../../film/saving.ts';
import type { ProjectStorage, StorageWrites } from '../../projects/storage/project-storage.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import type { Preferences } from '../flow/preferences.ts';
import type { Footage } from '../footage/footage.ts';
import type { SoundScan } from '../scans/scans.ts';
import { createDocumentaryBuilds } from './builds.ts';
import { createSpeechSound, type SpeechSound } from './speech-sound.ts';
import { createStoredScript, type StoredScript } from './stored-script.ts';

/** The speech that a film opens with: chosen on its Footage step, written on its Tag step. */
export interface FilmDocumentary {
  script: StoredScript;
  sound: SpeechSound;
  /** Somebody wants to know what is said in the footage. */
  inUse: DerivedStore<boolean>;
  /** Why the last film was not made, or not with its speech. */
  error: StoreApi<string>;
  /** The script that the next film opens with; fails while its sound cannot be had yet. */
  prepare(): Promise<DocumentaryPlan | null>;
  hooks: BuildHooks;
  /** Tells films apart by the speech that they are made with. */
  signature(): string;
  /** The film on the board opens with other speech than the next one would. */
  hasChanged(): boolean;
  /** Those that came with the footage join the ones of the sound panel. */
  addRecorders(paths: string[]): void;
  retry(): void;
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  place: Pick<FilmPlace, 'keyOf' | 'chapter'>;
  storage: Pick<ProjectStorage, 'getItem'>;
  writes: Pick<StorageWrites, 'writeItem'>;
  footage: Footage;
  preferences: Preferences;
  hear: SoundScan['ensureSoundScan'];
}

export const createFilmDocumentary = (parts: Parts): FilmDocumentary => {
  const { film, storage, writes, hear } = parts;
  const store = createDocumentaryStateStore(safeLocalStorage, {
    getItem: storage.getItem,
    // The storage tells the user when it fails.
    setItem: (key, value) => void writes.writeItem(key, value).catch(() => {}),
  });
  const script = createStoredScript({ ...parts, store });
  const sound = createSpeechSound({ ...parts, store, script });
  const error = createStore(() => '');
  const { prepare, ...hooks } = createDocumentaryBuilds({ ...parts, script, sound, error });
  const signatureOf = memoLast(documentaryPlanSignature);
  const isWanted = () => script.state.getState().types.length > 0;

  return {
    script,
    sound,
    inUse: deriveStore([sound.outlook], () => sound.outlook.getState().on),
    error,
    prepare,
    hooks,
    signature: () => signatureOf(script.run(), isWanted()),

    hasChanged: () => {
      const { waiting, without } = sound.outlook.getState();
      const plan = script.ownPlan();
      if (isWanted() && !plan) return waiting;
      // Another film would have no other speech.
      if (without) return false;
      return signatureOf(plan, isWanted()) !== film.getState().boardDocumentarySignature;
    },

    addRecorders: (paths) => {
      const key = `${script.base}:recorders`;
      const all = recorderList([...readList<string>(store, key), ...paths]);
      store.setItem(key, JSON.stringify(all));
      sound.recorders.replaceRecorders(all);
    },

    retry: () => {
      error.setState('');
      const { scan, recorderStatus } = sound.progress();
      if (scan.status !== 'done') void hear({ retry: true });
      if (recorderStatus === 'failed') sound.recorders.retry();
    },

    follow: () => {
      const stops = [script.follow(), sound.follow()];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
