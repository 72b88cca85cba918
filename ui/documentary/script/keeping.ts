import type { SoundType } from '../../../common/films/documentary.ts';
import type { DerivedStore } from '../../shared/derive-store.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { clipRanges, clipsWithBounds } from '../model/clips.ts';
import { clipFromWords } from '../model/words.ts';
import { EMPTY_SCRIPT, type ScriptStore } from '../stored-script.ts';
import type { ScriptClip } from './model/changes.ts';
import type { CutClip, ScriptLists } from './model/lists.ts';

/** What a plan is written from. */
interface Written {
  lists: DerivedStore<ScriptLists>;
  types: SoundType[];
  /** The service has said what the film may hold. */
  isKnown: boolean;
}

const planClip = ({ id, path, audioPath, text, words, ...clip }: CutClip) => ({
  ...{ id, path, audioPath, text, words },
  ranges: clipRanges(clip),
});

/** The plan has a clip as it was shortened, and what else it held only as words. */
const asItWas = (clip: ScriptClip): ScriptClip => clipFromWords(clip, clip.words ?? []) ?? clip;

/** Clips stay in the script that were proposed when its last plan was written, and are no more. */
export const takePlanned = ({ change }: ScriptStore): void =>
  change(({ script, plan }) => {
    if (!script) return {};
    const { selected, returned, edits } = script;
    const missing = clipsWithBounds(plan).filter(
      ({ id }) => selected.includes(id) && !returned.some((clip) => clip.id === id),
    );
    const clips = missing.map((clip) => (clip.id in edits ? asItWas(clip) : clip));
    return { script: { ...script, returned: [...returned, ...clips] } };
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
      script: script ?? { ...EMPTY_SCRIPT, selected: fresh },
    }));
  };

  return ({ lists, types, isKnown }: Written): void => {
    if (!isKnown) return;
    meetOptions(lists.getState().options);
    const { selected } = lists.getState();
    const isPlanned = planned && isSameList(selected, planned) && types === plannedTypes;
    if (isPlanned || !state.getState().script) return;
    [planned, plannedTypes] = [selected, types];
    change(() => ({ plan: { types, clips: selected.map(planClip) } }));
  };
};
