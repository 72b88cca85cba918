import type { StoreApi } from 'zustand/vanilla';
import { mapSame } from '../../../shared/keep-identity.ts';
import { chosenSection, type SectionChoice } from '../../model/section-choice.ts';
import { isTagged, type PoolClip, taggedAs, untagged } from './clips.ts';
import type { Editing } from './editing.ts';
import type { PoolState } from './pool.ts';
import { reordered, withoutSection, withStyle } from './sections.ts';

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
  toggleSection(id: string): void;
  addPoolSection(choice: SectionChoice): void;
  editPoolSection(id: string, name: string, color: string): void;
  removePoolSection(id: string): void;
  movePoolSection(from: number, to: number): void;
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

/** From one clip to another, in either direction. */
const rangeOf = (clips: PoolClip[], from: number, to: number): Set<number> => {
  const ends = [from, to].map((id) => clips.findIndex((clip) => clip.id === id));
  return new Set(clips.slice(Math.min(...ends), Math.max(...ends) + 1).map(({ id }) => id));
};

export const createTagging = (editing: Editing, state: StoreApi<PoolState>): Tagging => {
  const { clips, setClips, sections, setSections, palette } = editing;
  const clipWith = (id: number | null) => clips.read().find((clip) => clip.id === id);

  const select = (selected: ReadonlySet<number>) => {
    if (!sameMembers(selected, state.getState().selected)) state.setState({ selected });
  };

  const activate = (id: string) => state.setState({ activeSection: id, lastSection: id });

  /** The section that clips get while none is active. */
  const nextSection = (): string | undefined => {
    const { lastSection } = state.getState();
    const known = palette.getState();
    return (known.find(({ id }) => id === lastSection) ?? known[0])?.id;
  };

  const tagSelection = () => {
    const { selected, activeSection } = state.getState();
    if (!activeSection) {
      setClips(clear(selected));
      return;
    }
    const chosen = clips.read().filter(({ id }) => selected.has(id));
    const areAll = chosen.every((clip) => isTagged(clip, activeSection));
    setClips(setTags(selected, activeSection, !areAll));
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

  const toggleTag = (id: number, { shiftKey }: Keys) => {
    const clip = clipWith(id);
    if (!clip) return;
    const { activeSection, anchor } = state.getState();
    const from = shiftKey ? clipWith(anchor) : undefined;
    if (!from) state.setState({ anchor: id });
    if (activeSection) {
      const range = from ? rangeOf(clips.read(), from.id, id) : new Set([id]);
      setClips(setTags(range, activeSection, !isTagged(clip, activeSection)));
      return;
    }
    if (clip.tag) {
      setClips(clear(new Set([id])));
      return;
    }
    const section = nextSection();
    if (!section) return;
    activate(section);
    setClips(setTags(new Set([id]), section, true));
  };

  const remove = (ids: ReadonlySet<number>) =>
    setClips((latest) => latest.filter(({ id }) => !ids.has(id)));

  return {
    pressCard: (id, keys) => {
      if (!handleCardClick(id, keys)) toggleTag(id, keys);
    },
    select,
    clearTags: () => {
      const { selected } = state.getState();
      setClips(clear(selected.size > 0 ? selected : new Set(clips.read().map(({ id }) => id))));
    },
    removeSelected: () => {
      remove(state.getState().selected);
      select(NONE);
    },
    onRemoveClip: (id) => remove(new Set([id])),

    toggleSection: (id) => {
      if (state.getState().activeSection === id) state.setState({ activeSection: null });
      else activate(id);
    },

    addPoolSection: (choice) => {
      const chosen = chosenSection(choice, { now: Date.now(), place: sections().length });
      const isHosts = editing.hasHostSections();
      if (!sections().some((section) => isTagged({ tag: section.id }, chosen.id)))
        setSections(
          [...sections(), isHosts ? chosen : { name: chosen.label, pct: 15, ...chosen }],
          { recordHistory: !isHosts },
        );
      activate(chosen.id);
    },

    editPoolSection: (id, name, color) => {
      const trimmed = name.trim();
      if (trimmed)
        setSections(withStyle(sections(), id, { name: trimmed, color, now: Date.now() }));
    },

    removePoolSection: (id) => {
      const rest = withoutSection(sections(), id);
      if (rest === sections()) return;
      const { removeSectionFiles } = editing.host();
      const taggedAt = Date.now();
      const isStep = setClips((latest) =>
        removeSectionFiles
          ? latest.filter((clip) => !isTagged(clip, id))
          : mapSame(latest, (clip) =>
              isTagged(clip, id) ? { ...clip, tag: null, tagTouched: true, taggedAt } : clip,
            ),
      );
      setSections(rest, { recordHistory: !isStep && !editing.hasHostSections() });
      if (state.getState().activeSection === id) state.setState({ activeSection: null });
    },

    movePoolSection: (from, to) => {
      if (!editing.hasHostSections()) setSections(reordered(sections(), from, to));
    },
  };
};
