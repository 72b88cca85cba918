import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { ScriptClip, ScriptState } from '../../../common/films/script.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { withChanges } from '../../shared/keep-identity.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { createSpeechOptions, type SpeechOptions } from '../options/speech-options.ts';
import { EMPTY_SCRIPT, type ScriptStore, withPlanned } from '../stored-script.ts';
import { createScriptKeeping } from './keeping.ts';
import { createListDrag, type ListDrag } from './list-drag.ts';
import type { ScriptChange } from './model/changes.ts';
import { knownSpeech, type ScriptLists, scriptLists } from './model/lists.ts';
import { type ScriptStatus, type SoundStatus, scriptStatus } from './model/status.ts';
import { createPlaying, type Playing } from './playing.ts';

/** What the page around it knows of the film. */
export interface GivenFilm {
  /** Null while the recorders are prepared. */
  map: SpokenMap | null;
  status: SoundStatus;
  files: FootageFile[];
  types: SoundType[];
  /** Excerpts may be asked for. */
  soundEnabled: boolean;
}

export interface ScriptView {
  window: 'clips' | 'request' | null;
  tab: 'clips' | 'transcript';
  /** To be selected on its card in the transcript. */
  reveal: { clip: ScriptClip } | null;
  /** The card that is to come into sight. */
  shown: string | null;
  hasMonitor: boolean;
}

/** One showing of a project's script. */
export interface Script {
  given: StoreApi<GivenFilm>;
  state: DerivedStore<ScriptState>;
  lists: DerivedStore<ScriptLists>;
  speech: SpeechOptions;
  playing: Playing;
  drag: ListDrag;
  view: StoreApi<ScriptView>;
  /** To be told of every change. */
  give(film: GivenFilm): void;
  /** As one step that can be taken back. */
  change(change: ScriptChange): void;
  /** False when there is nothing to take back. */
  step(direction: 'undo' | 'redo'): boolean;
  /** Keeps what changes, and tells how far the script is. */
  open(tell: (status: ScriptStatus) => void): () => void;
}

const NO_FILM: GivenFilm = {
  ...{ map: null, status: 'idle', files: [], types: [], soundEnabled: false },
};

const FIRST_VIEW: ScriptView = {
  ...{ window: null, tab: 'clips', reveal: null, shown: null, hasMonitor: false },
};

const pathsOf = (files: FootageFile[]): string[] => files.map(({ path }) => path);

export const createScript = (stored: ScriptStore): Script => {
  const keep = createScriptKeeping(stored);
  const given = createStore(() => NO_FILM);
  const state = deriveStore([stored.state], () => stored.state.getState().script ?? EMPTY_SCRIPT);
  const view = createStore(() => FIRST_VIEW);
  const speech = createSpeechOptions();
  const playing = createPlaying();
  const drag = createListDrag();

  /** When the film was given. */
  let moves = stored.moves();
  const speechOf = memoLast(knownSpeech);
  const listsOf = memoLast(scriptLists);
  const lists = deriveStore([state, speech.state, given], () =>
    listsOf(state.getState(), speechOf(speech.state.getState(), given.getState().files)),
  );

  return {
    ...{ given, state, lists, speech, playing, drag, view },

    give: (film) => {
      moves = stored.moves();
      const { map, types, soundEnabled, status } = film;
      // First: what was proposed for other sound makes no plan for this one.
      speech.give({ map, types, files: film.files, enabled: soundEnabled && status === 'done' });
      const { files } = given.getState();
      const isSameFootage = isSameList(pathsOf(film.files), pathsOf(files));
      const next = withChanges(given.getState(), {
        ...film,
        files: isSameFootage ? files : film.files,
      });
      if (next !== given.getState()) given.setState(next, true);
    },

    change: (change) => {
      const before = state.getState();
      const after = change(before);
      if (after === before) return;
      stored.steps.record(before);
      stored.change(() => ({ script: after, selectedFor: undefined }));
    },

    step: (direction) => {
      const found = stored.steps[direction](state.getState());
      if (!found) return false;
      drag.end();
      playing.unload();
      view.setState({ shown: null });
      stored.change(() => ({ script: found }));
      return true;
    },

    open: (tell) => {
      let told: unknown[] = [];
      const report = (): void => {
        const { map, status: sound } = given.getState();
        const { options, error, busy } = speech.state.getState();
        const selected = lists.getState().selected.length;
        const situation = { sound, map, options, busy, selected, hasError: error !== '' };
        const status = scriptStatus(situation);
        // The page asks for each footage and sound anew.
        const news = [status, sound, map, options];
        if (isSameList(news, told)) return;
        told = news;
        tell(status);
      };
      const follow = (): void => {
        const { types, map } = given.getState();
        const recorders = map?._documentaryReplacement ? stored.state.getState().recorders : [];
        const isKnown = speech.state.getState().options !== null && moves === stored.moves();
        keep({ lists, types, recorders, isKnown });
        report();
      };
      // Earlier versions kept them in the plan alone.
      stored.change((kept) => ({ script: withPlanned(kept) }));
      const stop = lists.subscribe(follow);
      follow();
      return () => {
        stop();
        stored.steps.clear();
        drag.end();
        speech.close();
        playing.unload();
        tell('idle');
      };
    },
  };
};
