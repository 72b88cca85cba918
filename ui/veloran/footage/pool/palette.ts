/*
 * Changes the section list through the editing object and keeps the active section in the pool's
 * state. Where a section goes away, its clips change first and the list second, so that both can
 * share one step of the history.
 */
import type { StoreApi } from 'zustand/vanilla';
import { chosenSection, type SectionChoice } from '../../../film/model/section-choice.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { isTagged } from './clips.ts';
import type { Editing } from './editing.ts';
import type { PoolState } from './pool.ts';
import { reordered, withoutSection, withSection, withStyle } from './sections.ts';

/** The sections that clips are tagged with, and the one that the next clip gets. */
export interface Palette {
  toggleSection(id: string): void;
  addPoolSection(choice: SectionChoice): void;
  editPoolSection(id: string, name: string, color: string): void;
  removePoolSection(id: string): void;
  movePoolSection(from: number, to: number): void;
}

export const createPalette = (editing: Editing, state: StoreApi<PoolState>): Palette => {
  const { setClips, sections, setSections } = editing;
  // Sets both fields, while switching off clears only activeSection, so lastSection still knows
  // what was in use.
  const activate = (id: string) => state.setState({ activeSection: id, lastSection: id });

  return {
    toggleSection: (id) => {
      if (state.getState().activeSection === id) state.setState({ activeSection: null });
      else activate(id);
    },

    addPoolSection: (choice) => {
      const chosen = chosenSection(choice, { now: Date.now(), place: sections().length });
      const isHosts = editing.hasHostSections();
      // The pool's own sections also get a name and a pct of 15; chosen is spread last, so its own
      // values win.
      const section = isHosts ? chosen : { name: chosen.label, pct: 15, ...chosen };
      // A section that is already there is not added twice, but it still becomes the active one
      // below.
      if (!sections().some(({ id }) => isTagged({ tag: id }, chosen.id)))
        setSections(withSection(sections(), section), { recordHistory: !isHosts });
      activate(chosen.id);
    },

    editPoolSection: (id, name, color) => {
      const trimmed = name.trim();
      // A blank name drops the whole edit, the colour too.
      if (trimmed)
        setSections(withStyle(sections(), id, { name: trimmed, color, now: Date.now() }));
    },

    removePoolSection: (id) => {
      const rest = withoutSection(sections(), id);
      // Getting the same array back means nothing was taken out, so the clips and the active
      // section stay as they are.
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
      // Makes a step of its own only if the clips made none and the list is the pool's.
      setSections(rest, { recordHistory: !isStep && !editing.hasHostSections() });
      if (state.getState().activeSection === id) state.setState({ activeSection: null });
    },

    movePoolSection: (from, to) => {
      if (!editing.hasHostSections()) setSections(reordered(sections(), from, to));
    },
  };
};
