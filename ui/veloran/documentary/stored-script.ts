import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DocumentaryPlan, SoundType } from '../../../common/films/documentary.ts';
import { documentaryPlanFromRounds } from '../../documentary/model/plan.ts';
import { singleSoundType } from '../../documentary/model/sound-types.ts';
import type { DocumentaryStateStore } from '../../documentary/project-state.ts';
import { loadDocumentarySnapshot, seedDocumentaryState } from '../../documentary/saved-script.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { FilmStore } from '../../film/saving.ts';
import { readStored } from '../../shared/stored-json.ts';

interface ChosenSpeech {
  /** One at most. */
  types: SoundType[];
  /** As the script editor has it. */
  plan: DocumentaryPlan | null;
}

/** A project's script: what the user goes on writing, and what its film is made with. */
export interface StoredScript {
  /** What the names of all its parts begin with. */
  base: string;
  recordersKey: string;
  /** A chapter of a full movie opens with no speech. */
  isOffered: boolean;
  state: StoreApi<ChosenSpeech>;
  chooseTypes(types: SoundType[]): void;
  setPlan(plan: DocumentaryPlan): void;
  /** What was written for the sound type that is chosen now. */
  ownPlan(): DocumentaryPlan | null;
  /** The next film's; null: it has no speech. */
  run(): DocumentaryPlan | null;
  setRun(plan: DocumentaryPlan | null): void;
  /** As it was last written, also where the project was opened from elsewhere. */
  saved(): DocumentaryPlan | null;
  follow(): () => void;
}

const NOTHING: ChosenSpeech = { types: [], plan: null };
const PLAN_CHANGE = 'tovix-documentary-plan-change';

interface Parts {
  film: FilmStore;
  place: Pick<FilmPlace, 'keyOf' | 'chapter'>;
  store: DocumentaryStateStore;
  storage: { getItem(key: string): string | null };
}

export const createStoredScript = ({ film, place, store, storage }: Parts): StoredScript => {
  const { projectId } = film.getState();
  const keyOf = (part: string) => place.keyOf(`tovix.documentary.${part}.${projectId}`);
  const [base, typesKey] = [keyOf('preview'), keyOf('types')];
  const [planKey, runKey] = [`${base}:plan`, `${base}:run`];
  const put = (key: string, value: unknown) => store.setItem(key, JSON.stringify(value));
  const saved = () => loadDocumentarySnapshot(storage, base, film.getState());

  /** Each look into the store holds up the page: a film without speech takes one. */
  const read = (): ChosenSpeech => {
    const rendered = documentaryPlanFromRounds(film.getState());
    if (rendered) seedDocumentaryState(store, base, typesKey, saved());
    const types = singleSoundType(readStored(store, typesKey) ?? rendered?.types);
    return types.length > 0 ? { types, plan: readStored(store, planKey) } : NOTHING;
  };

  const isOffered = place.chapter() === null;
  const state = createStore<ChosenSpeech>(() => (isOffered ? read() : NOTHING));

  return {
    base,
    recordersKey: keyOf('recorders'),
    isOffered,
    state,
    saved,

    ownPlan: () => {
      const { types, plan } = state.getState();
      return plan?.types?.[0] === types[0] ? plan : null;
    },

    chooseTypes: (chosen) => {
      const types = singleSoundType(chosen);
      put(typesKey, types);
      state.setState({ types, plan: readStored(store, planKey) });
    },

    setPlan: (plan) => {
      put(planKey, plan);
      state.setState({ plan });
    },

    run: () => readStored(store, runKey),
    setRun: (plan) => put(runKey, plan),

    follow: () => {
      if (!isOffered) return () => {};
      const hear = (event: Event) => {
        if ((event as CustomEvent<{ key: string }>).detail?.key === base)
          state.setState({ plan: readStored(store, planKey) });
      };
      window.addEventListener(PLAN_CHANGE, hear);
      return () => window.removeEventListener(PLAN_CHANGE, hear);
    },
  };
};
