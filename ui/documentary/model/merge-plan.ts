/*
 * Carries a changed script into a film that was edited on the board. Each speech item is looked up
 * by key in the old and the new plan, then dropped, left alone or given its new clip. Only when
 * the keys or their order differ are the items regrouped, and overlays are checked last, against
 * the finished items.
 */
import type {
  DocumentaryEdit,
  DocumentaryItem,
  DocumentaryPlan,
  SpeechClip,
} from '../../../common/films/documentary.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { documentaryClipKey, documentaryClipSignature } from './clips.ts';

/**
 * Of clips with equal keys the last one is kept, at the place of the first.
 */
const byKey = (clips: SpeechClip[]): Map<string, SpeechClip> =>
  new Map(clips.map((clip) => [documentaryClipKey(clip), clip]));

/** The same words from another recorder, or from the camera again. */
const heardAs = (
  clip: SpeechClip,
  { audioPath, recorderSync }: Partial<SpeechClip>,
): SpeechClip => ({
  ...clip,
  ...{ audioPath, recorderSync },
});

/**
 * Blanks the recorder fields, so that two clips differ here only by what remains in their
 * signature.
 */
const wordsOf = (clip: SpeechClip | undefined): string =>
  documentaryClipSignature(clip && heardAs(clip, {}));

/**
 * Taken from the original, since the board may have changed the clip itself.
 */
const keyOf = (item: DocumentaryItem): string | null =>
  item.kind === 'speech' ? documentaryClipKey(item.original) : null;

/** Speech in the plan's order, each with the shots that follow it. */
const regroup = (
  items: DocumentaryItem[],
  clips: SpeechClip[],
  before: ReadonlyMap<string, SpeechClip>,
): DocumentaryItem[] => {
  const opening: DocumentaryItem[] = [];
  const groups = new Map<string, DocumentaryItem[]>();
  // Points at the list being filled: shots before any speech go to the opening, later ones to the
  // speech before them. Shots of a dropped speech thus join the speech that precedes it.
  let group = opening;
  for (const item of items) {
    const key = keyOf(item);
    if (key !== null) {
      group = [];
      groups.set(key, group);
    }
    group.push(item);
  }
  const groupOf = (clip: SpeechClip): DocumentaryItem[] => {
    const key = documentaryClipKey(clip);
    // Speech that was taken out on the board does not come back with the next change of the script.
    if (groups.has(key) || before.has(key)) return groups.get(key) ?? [];
    return [{ kind: 'speech', id: key, clip, original: clip }];
  };
  return [...opening, ...clips.flatMap(groupOf)];
};

/** A script that was changed since the film was made: what the board changed stays where it fits. */
export const mergeDocumentaryPlan = (
  edit: DocumentaryEdit,
  plan: DocumentaryPlan | null | undefined,
): DocumentaryEdit => {
  if (!plan?.clips?.length) return edit;
  // With no earlier script to compare, the plan is only stored and the items stay.
  if (!edit.sourcePlan) return { ...edit, sourcePlan: plan };
  const [before, now] = [byKey(edit.sourcePlan.clips), byKey(plan.clips)];
  const kept = edit.items.flatMap((item): DocumentaryItem[] => {
    const key = keyOf(item);
    if (item.kind !== 'speech' || key === null) return [item];
    const clip = now.get(key);
    if (!clip) return [];
    const was = before.get(key);
    if (documentaryClipSignature(clip) === documentaryClipSignature(was)) return [item];
    // If only the recorder differs, the board's cut stays and takes the new sound; otherwise the
    // script's clip replaces that cut.
    const isSaid = wordsOf(clip) === wordsOf(was);
    return [{ ...item, clip: isSaid ? heardAs(item.clip, clip) : clip, original: clip }];
  });
  const isSameOrder = isSameList([...before.keys()], [...now.keys()]);
  const items = isSameOrder ? kept : regroup(kept, plan.clips, before);

  const signatures = (list: DocumentaryItem[]) =>
    new Map(
      list.flatMap((item): [string, string][] =>
        item.kind === 'speech' ? [[item.id, wordsOf(item.clip)]] : [],
      ),
    );
  // Words by item id, before and after the merge. An overlay stays only where its speech is still
  // there with the same words.
  const [heard, hears] = [signatures(edit.items), signatures(items)];
  return {
    ...edit,
    sourcePlan: plan,
    music: plan.music,
    recorders: plan.recorders ?? [],
    types: plan.types ?? edit.types,
    items,
    overlays: edit.overlays.filter(({ speechId, speechIndex }) => {
      const id = speechId ?? `speech-${speechIndex}`;
      return hears.has(id) && hears.get(id) === heard.get(id);
    }),
  };
};
