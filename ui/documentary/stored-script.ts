import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DocumentaryPlan, SoundType } from '../../common/films/documentary.ts';
import type { FilmSpeech } from '../../common/films/made-of.ts';
import type { ScriptClip, ScriptState } from '../../common/films/script.ts';
import { listOf, recordOf, text } from '../../common/shape.ts';
import type { FollowFiles } from '../film/model/moved-files.ts';
import { NO_SPEECH, speechOfPlan, writtenPlan } from '../film/model/round-speech.ts';
import type { KeptValue } from '../projects/storage/kept-value.ts';
import { parseStored } from '../shared/stored-json.ts';
import { createUndoHistory, type UndoHistory } from '../shared/undo-history.ts';
import { clipsWithBounds } from './model/clips.ts';
import { singleSoundType } from './model/sound-types.ts';
import { clipFromWords } from './model/words.ts';

/** The speech of a project's film: all that its user has decided of it, kept as one value. */
export interface StoredScript extends Omit<FilmSpeech, 'isLeftOut'> {
  /** Ids of proposals that the script has met. */
  seen: string[];
}

/** The one place where it is read and changed, for as long as its film is open. */
export interface ScriptStore {
  /** As of a film without speech until it is loaded. */
  state: StoreApi<StoredScript>;
  /** What can be taken back in the script editor. */
  steps: UndoHistory<ScriptState>;
  loaded: StoreApi<boolean>;
  load(): Promise<void>;
  /** Waits for what is kept, where that is not loaded yet. */
  change(change: (stored: StoredScript) => Partial<StoredScript>): void;
  /** Files lie elsewhere now. */
  moveFiles(follow: FollowFiles): void;
  /** How often they were moved: who knows the files of before that cannot write a plan. */
  moves(): number;
}

export const EMPTY_SCRIPT: ScriptState = {
  ...{ selected: [], returned: [], edits: {}, dismissed: [], order: [], sampleOrder: [] },
  ...{ transcriptOrder: [], transcriptPositions: {} },
};

const NOTHING_CHOSEN: StoredScript = { ...NO_SPEECH, seen: [] };

/** The part of a stored script that films and rounds keep, too. */
export const speechOf = ({ seen: _seen, selectedFor, ...speech }: StoredScript): FilmSpeech => ({
  ...speech,
  // One that says that it has none would differ from the same one that was stored.
  ...(selectedFor && { selectedFor }),
});

/**
 * The speech that a film or a round was made with, in place of another one. Of one that was found again only
 * the plan is known. Whoever goes on without speech keeps the script, as one who turns it off.
 */
export const withSpeechOf =
  ({ isLeftOut: _isLeftOut, ...speech }: FilmSpeech) =>
  (stored: StoredScript): Partial<StoredScript> => {
    const { types, script, plan, selectedFor } = speech;
    if (!plan && !script) return { types, selectedFor };
    const clips = clipsWithBounds(plan);
    const ids = clips.map(({ id }) => id);
    return {
      ...{ ...speech, selectedFor, types: singleSoundType(types) },
      script: script ?? { ...EMPTY_SCRIPT, selected: ids, returned: clips },
      seen: [...new Set([...stored.seen, ...ids])],
    };
  };

/** Speech that was selected stays so: that it is of another type has to be said. */
export const chooseTypes =
  (chosen: SoundType[]) =>
  ({ types, selectedFor = types[0] }: StoredScript): Partial<StoredScript> => ({
    types: chosen,
    selectedFor,
  });

/** None while it is still to be written for the sound type that is chosen now. */
export const ownPlan = (stored: StoredScript): DocumentaryPlan | null =>
  stored.plan?.types?.[0] === stored.types[0] ? writtenPlan(stored) : null;

/** The plan has a clip as it was shortened, and what else it held only as words. */
const asItWas = (clip: ScriptClip): ScriptClip => clipFromWords(clip, clip.words ?? []) ?? clip;

/** The script with the clips that were only proposed for it when its last plan was written. */
export const withPlanned = ({ script, plan }: StoredScript): ScriptState | null => {
  if (!script) return null;
  const { selected, returned, edits } = script;
  const missing = clipsWithBounds(plan).filter(
    ({ id }) => selected.includes(id) && !returned.some((clip) => clip.id === id),
  );
  if (missing.length === 0) return script;
  const clips = missing.map((clip) => (clip.id in edits ? asItWas(clip) : clip));
  return { ...script, returned: [...returned, ...clips] };
};

const texts = listOf(text);
const clips = listOf(recordOf<ScriptClip>({ path: text, text, ranges: listOf(recordOf()) }));

const isSound = recordOf<StoredScript>({
  types: texts,
  music: text,
  recorders: texts,
  script: recordOf<ScriptState>(
    {
      ...{ selected: texts, returned: clips, dismissed: texts, order: texts },
      ...{ edits: recordOf(), transcriptOrder: texts },
    },
    ['selected', 'returned', 'dismissed', 'order', 'edits', 'transcriptOrder'],
  ),
  seen: texts,
  plan: recordOf<DocumentaryPlan>({ types: texts, clips }, ['clips']),
});

/** What no screen could show is none: the script is then the one that its film was made with. */
export const restoreScript = (stored: string): Partial<StoredScript> => {
  const script = parseStored<StoredScript>(stored);
  if (!isSound(script)) return {};
  const members = Object.entries(script ?? {}).filter(([, value]) => value !== null);
  return Object.fromEntries(members);
};

interface Parts {
  kept: Pick<KeptValue<StoredScript>, 'set'>;
  /** Fails where it could not be read: what is there must not be written over. */
  read: () => Promise<Partial<StoredScript>>;
  /** The speech that the film was made with. */
  rendered: () => FilmSpeech | null;
}

export const createScriptStore = ({ kept, read, rendered }: Parts): ScriptStore => {
  const state = createStore(() => NOTHING_CHOSEN);
  const loaded = createStore(() => false);
  let loading: Promise<void> | null = null;

  const fill = async (): Promise<void> => {
    const found = await read();
    const made = found.script ? null : found.plan ? speechOfPlan(found.plan) : rendered();
    state.setState((nothing) => ({ ...(made && withSpeechOf(made)(nothing)), ...found }));
    loaded.setState(true, true);
  };

  const load = (): Promise<void> => {
    loading ??= fill().catch((error) => {
      loading = null;
      throw error;
    });
    return loading;
  };

  const change: ScriptStore['change'] = (change) => {
    if (!loaded.getState()) {
      // The storage has told the user of what could not be read.
      void load().then(
        () => store.change(change),
        () => {},
      );
      return;
    }
    state.setState(change);
    kept.set(state.getState());
  };
  const steps = createUndoHistory<ScriptState>();
  let moves = 0;
  const store: ScriptStore = {
    ...{ state, steps, loaded, load, change },
    moves: () => moves,
    moveFiles: (follow) => {
      moves += 1;
      // What is proposed from then on is called otherwise.
      change((stored) => follow({ ...stored, script: withPlanned(stored) }));
      steps.amend(follow);
    },
  };
  return store;
};
