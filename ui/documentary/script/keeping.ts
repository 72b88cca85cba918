import type { SoundType } from '../../../common/films/documentary.ts';
import type { DerivedStore } from '../../shared/derive-store.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { clipRanges } from '../model/clips.ts';
import { EMPTY_SCRIPT, type ScriptStore, withPlanned } from '../stored-script.ts';
import type { CutClip, ScriptLists } from './model/lists.ts';

/** What a plan is written from. */
interface Written {
  lists: DerivedStore<ScriptLists>;
  types: SoundType[];
  /** Those that the film's speech is heard from. */
  recorders: string[];
  /** The service has said what the film may hold. */
  isKnown: boolean;
}

const planClip = ({ id, path, audioPath, recorderSync, text, words, ...clip }: CutClip) => ({
  ...{ id, path, audioPath, recorderSync, text, words },
  ranges: clipRanges(clip),
});

/** Writes down what the script has met, and the plan that its film is made with. */
export const createScriptKeeping = ({ state, change }: ScriptStore) => {
  let planned: CutClip[] | null = null;
  let plannedTypes: SoundType[] = [];

  const meetOptions = (options: string[]): void => {
    const { seen, script } = state.getState();
    const fresh = options.filter((id) => !seen.includes(id));
    if (fresh.length === 0) return;
    change(() => ({
      seen: [...seen, ...fresh],
      ...(!script && { script: { ...EMPTY_SCRIPT, selected: fresh }, selectedFor: undefined }),
    }));
  };

  return ({ lists, types, recorders, isKnown }: Written): void => {
    if (!isKnown) return;
    meetOptions(lists.getState().options);
    const { selected } = lists.getState();
    const isPlanned = planned && isSameList(selected, planned) && types === plannedTypes;
    if (isPlanned || !state.getState().script) return;
    [planned, plannedTypes] = [selected, types];
    change((stored) => {
      const plan = { types, recorders, clips: selected.map(planClip) };
      // What is in the film stays in the script, whatever is proposed next.
      return { plan, script: withPlanned({ ...stored, plan }) };
    });
  };
};
