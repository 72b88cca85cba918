import type { StoreApi } from 'zustand/vanilla';
import { shownAmong } from '../../../media/tiles/model/tile-layout.ts';
import { idsBetween } from '../../../shared/items-between.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { isTagged, type PoolClip, taggedAs, untagged } from './clips.ts';
import type { Editing } from './editing.ts';
import type { PoolState } from './pool.ts';
import { memberOf } from './sections.ts';

type Keys = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>;

/** Which clips are chosen, and which section of the day they belong to. */
export interface Tagging {
  /** A press on a card: it selects, or tags what is selected, or the one clip. */
  pressCard(id: number, keys: Keys): void;
  select(ids: ReadonlySet<number>): void;
  /** The selected clips lose their tags, without a selection all do. */
  clearTags(): void;
  removeSelected(): void;
  onRemoveClip(id: number): void;
  /** Moments are marked for the active section: of a clip that belongs nowhere no film has any. */
  withSection(clip: PoolClip): PoolClip;
}

const NONE: ReadonlySet<number> = new Set();

const sameMembers = (one: ReadonlySet<number>, other: ReadonlySet<number>): boolean =>
  one.size === other.size && [...one].every((id) => other.has(id));

/** Tags the clips, or takes that tag from those that have it. */
const setTags =
  (ids: ReadonlySet<number>, section: string, on: boolean) =>
  (clips: PoolClip[]): PoolClip[] =>
    mapSame(clips, (clip) => {
      if (!ids.has(clip.id)) return clip;
      if (on) return taggedAs(clip, section);
      return isTagged(clip, section) ? untagged(clip) : clip;
    });

const clear =
  (ids: ReadonlySet<number>) =>
  (clips: PoolClip[]): PoolClip[] =>
    mapSame(clips, (clip) => (ids.has(clip.id) ? untagged(clip) : clip));

export const createTagging = (editing: Editing, state: StoreApi<PoolState>): Tagging => {
  const { clips, setClips, palette } = editing;
  const clipWith = (id: number) => clips.getState().find((clip) => clip.id === id);

  const select = (selected: ReadonlySet<number>) => {
    if (!sameMembers(selected, state.getState().selected)) state.setState({ selected });
  };

  // A clip that is gone is not selected any more, whoever took it away.
  clips.subscribe(() => {
    const { selected } = state.getState();
    if (selected.size === 0) return;
    const ids = clips.getState().map(({ id }) => id);
    select(new Set(ids.filter((id) => selected.has(id))));
  });

  /** None when its host took it away meanwhile. */
  const activeSection = (): string | undefined => {
    const { activeSection: active } = state.getState();
    return palette.getState().find(({ id }) => id === active)?.id;
  };

  /** The section that clips get while none is active. */
  const nextSection = (): string | undefined => {
    const { lastSection } = state.getState();
    const known = palette.getState();
    return (known.find(({ id }) => id === lastSection) ?? known[0])?.id;
  };

  const tagSelection = () => {
    const { selected } = state.getState();
    const section = activeSection();
    if (!section) {
      setClips(clear(selected));
      return;
    }
    const chosen = clips.getState().filter(({ id }) => selected.has(id));
    const areAll = chosen.every((clip) => isTagged(clip, section));
    setClips(setTags(selected, section, !areAll));
  };

  const handleCardClick = (id: number, { shiftKey, metaKey, ctrlKey }: Keys): boolean => {
    const { selected } = state.getState();
    if (!shiftKey && (metaKey || ctrlKey)) {
      const others = new Set(selected);
      if (!others.delete(id)) others.add(id);
      select(others);
      return true;
    }
    if (!shiftKey && selected.has(id)) {
      tagSelection();
      return true;
    }
    select(NONE);
    return false;
  };

  /** Clips that are not seen are in no range. */
  const shownClips = (): PoolClip[] => {
    const isWanted = state.getState().taggedOnly ? memberOf(palette.getState()) : null;
    return clips.getState().filter(shownAmong(clips.getState(), isWanted));
  };

  const toggleTag = (id: number, { shiftKey }: Keys) => {
    const clip = clipWith(id);
    if (!clip) return;
    const active = activeSection();
    const { anchor } = state.getState();
    const shown = shiftKey ? shownClips() : [];
    const from = shown.find((other) => other.id === anchor);
    if (!from) state.setState({ anchor: id });
    if (active) {
      const range = from ? idsBetween(shown, from.id, id) : new Set([id]);
      setClips(setTags(range, active, !isTagged(clip, active)));
      return;
    }
    if (memberOf(palette.getState())(clip)) {
      setClips(clear(new Set([id])));
      return;
    }
    const section = nextSection();
    if (!section) return;
    state.setState({ activeSection: section, lastSection: section });
    setClips(setTags(new Set([id]), section, true));
  };

  const remove = (ids: ReadonlySet<number>): void => {
    setClips((latest) => latest.filter(({ id }) => !ids.has(id)));
  };

  return {
    pressCard: (id, keys) => {
      if (!handleCardClick(id, keys)) toggleTag(id, keys);
    },
    select,
    clearTags: () => {
      const { selected } = state.getState();
      setClips(clear(selected.size > 0 ? selected : new Set(clips.getState().map(({ id }) => id))));
    },
    removeSelected: () => remove(state.getState().selected),
    onRemoveClip: (id) => remove(new Set([id])),
    withSection: (clip) => {
      const active = activeSection();
      return active && clip.moments?.length && !clip.tag ? taggedAs(clip, active) : clip;
    },
  };
};
