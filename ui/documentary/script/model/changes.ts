import type { CardPositions, ScriptClip, ScriptState } from '../../../../common/films/script.ts';
import type { Place } from '../../../shared/place.ts';
import { toggled } from '../../../shared/toggled.ts';
import { moveIdBefore, moveIdNextTo } from './order.ts';

/** What the user does with a script; the same script comes back when nothing happened. */

export type ScriptChange = (script: ScriptState) => ScriptState;

const withId = (ids: string[], id: string): string[] => (ids.includes(id) ? ids : [...ids, id]);
const withoutId = (ids: string[], id: string): string[] => ids.filter((other) => other !== id);

const withClip = (clips: ScriptClip[], clip: ScriptClip): ScriptClip[] =>
  clips.some(({ id }) => id === clip.id) ? clips : [...clips, clip];

/** A clip that nobody proposed would leave the list with its selection. */
export const toggleClip =
  (clip: ScriptClip, isOffered: boolean): ScriptChange =>
  (script) => ({
    ...script,
    returned: isOffered ? script.returned : withClip(script.returned, clip),
    selected: [...toggled(new Set(script.selected), clip.id)],
  });

/** Goes to the end of what the script holds. */
export const addClip =
  (clip: ScriptClip, listed: string[]): ScriptChange =>
  (script) => ({
    ...script,
    dismissed: withoutId(script.dismissed, clip.id),
    selected: withId(script.selected, clip.id),
    order: moveIdBefore(listed, clip.id),
    returned: withClip(script.returned, clip),
  });

const showCard = (positions: CardPositions, path: string): CardPositions => {
  const place = positions[path];
  return place?.hidden ? { ...positions, [path]: { ...place, hidden: false } } : positions;
};

/** Its words are in the transcript again. */
export const sendClipBack =
  ({ id, path }: ScriptClip): ScriptChange =>
  (script) => ({
    ...script,
    dismissed: withId(script.dismissed, id),
    selected: withoutId(script.selected, id),
    transcriptPositions: showCard(script.transcriptPositions, path),
  });

/** All of a file's text is in the transcript again, and its card at its first place. */
export const resetFile =
  (path: string, place: Place, clips: ScriptClip[]): ScriptChange =>
  (script) => {
    const ids = new Set(clips.filter((clip) => clip.path === path).map(({ id }) => id));
    const edits = Object.entries(script.edits).filter(([id]) => !ids.has(id));
    return {
      ...script,
      selected: script.selected.filter((id) => !ids.has(id)),
      dismissed: [...new Set([...script.dismissed, ...ids])],
      edits: Object.fromEntries(edits),
      transcriptPositions: { ...script.transcriptPositions, [path]: place },
    };
  };

export const shortenClip =
  ({ id, text, start, end, ranges, wordIndices, textUnits }: ScriptClip): ScriptChange =>
  (script) => ({
    ...script,
    edits: { ...script.edits, [id]: { text, start, end, ranges, wordIndices, textUnits } },
  });

export const restoreClip =
  (id: string): ScriptChange =>
  (script) => {
    const { [id]: edit, ...edits } = script.edits;
    return edit ? { ...script, edits } : script;
  };

/** Moves a clip past its neighbour; the film's clips follow. */
export const stepClip =
  (id: string, by: 1 | -1, listed: string[]): ScriptChange =>
  (script) => {
    const neighbour = listed[listed.indexOf(id) + by] ?? null;
    const order = moveIdNextTo(listed, id, { id: neighbour, after: by > 0 });
    if (order === listed) return script;
    const inOrder = (ids: string[]) => [
      ...order.filter((other) => ids.includes(other)),
      ...ids.filter((other) => !order.includes(other)),
    ];
    const unlisted = script.order.filter((other) => !order.includes(other));
    return { ...script, order: [...order, ...unlisted], selected: inOrder(script.selected) };
  };
