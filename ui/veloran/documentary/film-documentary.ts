import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DocumentaryPlan } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { BuildHooks } from '../../board/rounds/build.ts';
import { readEarlierScript } from '../../documentary/earlier-script.ts';
import { documentaryPlanSignature } from '../../documentary/model/plan.ts';
import type { Script } from '../../documentary/script/script.ts';
import { addRecorders } from '../../documentary/sound/sound-files.ts';
import {
  createScriptStore,
  ownPlan,
  restoreScript,
  type ScriptStore,
  type StoredScript,
} from '../../documentary/stored-script.ts';
import { findFilesBeside } from '../../film/files-beside.ts';
import { scriptKey } from '../../film/keys.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { filesBesideFootage, followFiles } from '../../film/model/moved-files.ts';
import { speechOfBoard, writtenPlan } from '../../film/model/round-speech.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { FilmStore } from '../../film/saving.ts';
import type { Keeper } from '../../projects/storage/kept-value.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import type { Preferences } from '../flow/preferences.ts';
import type { Footage } from '../footage/footage.ts';
import type { SoundScan } from '../scans/scans.ts';
import { createDocumentaryBuilds } from './builds.ts';
import { followNotedSources } from './noted-sources.ts';
import { type FollowedSpeech, followRoundSpeech } from './round-speech.ts';
import { createSpeechSound, type SpeechSound } from './speech-sound.ts';

/** The speech that a film opens with: chosen on its Footage step, written on its Tag step. */
export interface FilmDocumentary {
  script: ScriptStore;
  sound: SpeechSound;
  /** Somebody wants to know what is said in the footage. */
  inUse: DerivedStore<boolean>;
  /** The clip under the pointer on the Tag step, which the script's monitor shows. */
  pointed: StoreApi<FootageFile | null>;
  pointAt(clip: FootageFile): void;
  /** The script editor, while the Tag step is open. */
  editor: StoreApi<Script | null>;
  /** Why the last film was not made, or not with its speech. */
  error: StoreApi<string>;
  /** The script that the next film opens with; fails while its sound cannot be had yet. */
  prepare(): Promise<DocumentaryPlan | null>;
  hooks: BuildHooks;
  /** The speech that the last film was asked for with. */
  asked(): FilmSpeech;
  /** The film on the board opens with other speech than the next one would. */
  hasChanged(): boolean;
  /** Those that came with the footage join the ones of the sound panel. */
  addRecorders(paths: string[]): void;
  /** Files of the film lie elsewhere now, and perhaps its recorders, songs and music with them. */
  moveFiles(moved: ReadonlyMap<string, string>): Promise<void>;
  retry(): void;
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  place: Pick<FilmPlace, 'keyOf' | 'chapter'>;
  storage: Pick<ProjectStorage, 'readItem'>;
  keep: Keeper['keep'];
  onOwnSpeech: FollowedSpeech['onOwnSpeech'];
  footage: Footage;
  preferences: Preferences;
  hear: SoundScan['ensureSoundScan'];
}

const openScript = ({ film, place, storage, keep }: Parts, isOffered: boolean): ScriptStore => {
  const { projectId } = film.getState();
  const keyOf = (part: string) => place.keyOf(`tovix.documentary.${part}.${projectId}`);
  const key = place.keyOf(scriptKey(projectId));
  return createScriptStore({
    kept: keep<StoredScript>(key),
    read: async () => {
      if (!isOffered) return {};
      const text = await storage.readItem(key);
      if (text !== null) return restoreScript(text);
      return readEarlierScript({
        readItem: storage.readItem,
        page: safeLocalStorage,
        base: keyOf('preview'),
        typesKey: keyOf('types'),
        recordersKey: keyOf('recorders'),
      });
    },
    rendered: () => (isOffered ? speechOfBoard(film.getState()) : null),
  });
};

export const createFilmDocumentary = (parts: Parts): FilmDocumentary => {
  const { film, place, footage, hear } = parts;
  /** A chapter of a full movie opens with no speech. */
  const isOffered = place.chapter() === null;
  const script = openScript(parts, isOffered);
  const sound = createSpeechSound({ ...parts, script, isOffered });
  const error = createStore(() => '');
  const editor = createStore<Script | null>(() => null);
  const pointed = createStore<FootageFile | null>(() => null);
  const { prepare, ...hooks } = createDocumentaryBuilds({ ...parts, script, sound, error });
  const signatureNow = memoLast((chosen: StoredScript) =>
    documentaryPlanSignature(ownPlan(chosen), chosen.types.length > 0),
  );
  const signatureMade = memoLast((made: FilmSpeech) =>
    documentaryPlanSignature(writtenPlan(made), made.types.length > 0 && !made.isLeftOut),
  );
  const isWanted = () => script.state.getState().types.length > 0;

  return {
    script,
    sound,
    inUse: deriveStore([sound.outlook], () => sound.outlook.getState().on),
    ...{ error, pointed, editor },
    pointAt: (clip) => pointed.setState(clip, true),
    ...{ prepare, hooks, asked: hooks.asked },

    hasChanged: () => {
      // Nobody knows yet.
      if (!script.loaded.getState()) return false;
      const { waiting, without } = sound.outlook.getState();
      const plan = ownPlan(script.state.getState());
      if (isWanted() && !plan) return waiting;
      // Another film would have none, though its user wants some: a script that is empty is as it was wanted.
      if (without && without !== 'script') return false;
      return (
        signatureNow(script.state.getState()) !== signatureMade(speechOfBoard(film.getState()))
      );
    },

    addRecorders: (paths) => addRecorders(script, paths),

    moveFiles: async (moved) => {
      script.moveFiles(followFiles(moved));
      const wereHeard = sound.recorders.state.getState().status !== 'idle';
      const { music, recorders } = script.state.getState();
      const others = filesBesideFootage(film.getState());
      const paths = [music, ...recorders, ...others];
      const found = await findFilesBeside(filmSources(film.getState(), paths), moved);
      if (found.size === 0) return;
      footage.moveFiles(found);
      if (wereHeard) sound.recorders.start();
    },

    retry: () => {
      error.setState('');
      const { scan, recorderStatus } = sound.progress();
      if (scan.status !== 'done' || scan.map?.partial) void hear({ retry: true });
      if (recorderStatus === 'failed') sound.recorders.retry();
      if (sound.outlook.getState().without === 'proposals') sound.lookAgain();
    },

    follow: () => {
      if (!isOffered) return () => {};
      // The storage tells the user when it fails.
      script.load().catch(() => {});
      // What stood in the way of the last film, such as a recorder that was away, may do so no more.
      const stopListening = sound.recorders.state.subscribe(() => error.setState(''));
      const stops = [
        sound.follow(),
        ...[followRoundSpeech, followNotedSources].map((follow) => follow({ ...parts, script })),
      ];
      return () => {
        stopListening();
        for (const stop of stops) stop();
      };
    },
  };
};
