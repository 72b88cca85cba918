import type { StoreApi } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { DerivedStore } from '../../shared/derive-store.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { clipRanges } from '../model/clips.ts';
import { readSoundFiles } from '../sound/sound-files.ts';
import { documentaryStateStore } from '../state-store.ts';
import type { ScriptState } from './model/changes.ts';
import type { CutClip, ScriptLists } from './model/lists.ts';
import { createScriptStore } from './stored-script.ts';

/** What a script is written down from. */
interface Written {
  state: StoreApi<ScriptState>;
  lists: DerivedStore<ScriptLists>;
  types: SoundType[];
  /** The service has said what the film may hold. */
  isKnown: boolean;
}

/** Writes down a project's script, and the plan that its film is made with. */
export interface ScriptKeeping {
  first: ScriptState;
  /** From now on nothing is selected but by the user. */
  touch(): void;
  keep(written: Written): void;
}

const planClip = ({ id, path, audioPath, text, words, ...clip }: CutClip) => ({
  ...{ id, path, audioPath, text, words },
  ranges: clipRanges(clip),
});

export const createScriptKeeping = (base: string): ScriptKeeping => {
  const store = createScriptStore(base);
  const sound = readSoundFiles(documentaryStateStore, base);
  const { seen: known, ...saved } = store.read();
  let seen = known;
  /** Nobody has chosen yet: what is proposed first is taken as a whole. */
  let isUntouched = store.isNew;
  let planned: CutClip[] | null = null;
  let plannedTypes: SoundType[] = [];

  const meetOptions = ({ state, lists }: Written): void => {
    const fresh = lists.getState().options.filter((id) => !seen.includes(id));
    if (fresh.length > 0) seen = [...seen, ...fresh];
    if (!isUntouched) return;
    isUntouched = false;
    const { selected, dismissed } = state.getState();
    const taken = fresh.filter((id) => !dismissed.includes(id));
    state.setState({ selected: [...new Set([...selected, ...taken])] });
  };

  const writePlan = ({ lists, types }: Written): void => {
    const { selected } = lists.getState();
    if (planned && isSameList(selected, planned) && types === plannedTypes) return;
    [planned, plannedTypes] = [selected, types];
    store.writePlan({ ...sound, types, clips: selected.map(planClip) });
  };

  return {
    first: { ...saved, sampleOrder: [] },
    touch: () => {
      isUntouched = false;
    },
    keep: (written) => {
      if (written.isKnown) meetOptions(written);
      const { sampleOrder, selected, ...script } = written.state.getState();
      const isUndecided = isUntouched && selected.length === 0;
      store.write({ ...script, seen, ...(!isUndecided && { selected }) });
      if (written.isKnown) writePlan(written);
    },
  };
};
