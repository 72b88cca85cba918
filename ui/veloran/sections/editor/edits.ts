/*
 * Turns what the user does into new lists of sections for the host, and remembers the old ones.
 * Nothing is stored here but the history: each call reads the latest props, computes a list and
 * sends it through `change`, which records the step. Undo and redo go to the host directly, or
 * they would become steps themselves.
 */
import type { Section } from '../../../../common/films/sections.ts';
import { chosenSection, type SectionChoice } from '../../../film/model/section-choice.ts';
import { fitSectionsToLength, moveSection, removeSection } from '../../../film/model/sections.ts';
import { addToStory } from '../../../film/model/story-layout.ts';
import { createUndoHistory } from '../../../shared/undo-history.ts';
import type { Layout } from './layout.ts';
import { snapSplit } from './snapping.ts';
import type { EditorView } from './state.ts';

/** What the user does to the list of sections; each is one step back. */
export interface Edits {
  /** The same list is no change. */
  change(sections: Section[]): void;
  /** Answers whether there was something to take back. */
  undo(): boolean;
  redo(): boolean;
  add(choice: SectionChoice, playhead: number): void;
  remove(index: number): void;
  /** To another place among them. */
  move(index: number, to: number): void;
}

export const createEdits = (view: EditorView, layout: Layout): Edits => {
  const history = createUndoHistory<Section[]>();
  const latest = () => view.state.getState().given;

  const change = (next: Section[]): void => {
    const { sections, onSectionsChange, disabled = false } = latest();
    // Compared by identity: the helpers that build lists answer with the same array when nothing
    // moves, and that must not become a step.
    if (disabled || next === sections) return;
    history.record(sections);
    onSectionsChange(next);
  };

  /** The music may have another length by now. */
  const restore = (sections: Section[] | null): boolean => {
    if (!sections) return false;
    // A list covers the song it was made for, so its last end tells that song's length: one ending
    // at 100 is fitted from 100 to, say, 70.
    const end = Number(sections.at(-1)?.end);
    latest().onSectionsChange(fitSectionsToLength(sections, end, view.timeline().length));
    return true;
  };

  return {
    change,
    // The current list goes in so that redo can return to it.
    undo: () => restore(history.undo(latest().sections)),
    redo: () => restore(history.redo(latest().sections)),

    add: (choice, playhead) => {
      const { sections, maxSections = Number.POSITIVE_INFINITY } = latest();
      if (sections.length === 0 || sections.length >= maxSections) return;
      const section = chosenSection(choice, { now: Date.now(), place: sections.length });
      // The split falls at the middle unless the playhead or a turn of the music is a better
      // place.
      change(addToStory(sections, section, (middle) => snapSplit(view, playhead, middle)));
    },

    remove: (index) => {
      const { sections } = latest();
      if (sections.length > 1) change(removeSection(sections, index));
    },

    move: (index, to) => {
      const { sections } = latest();
      const next = moveSection(sections, index, to);
      // Comes before `change`: the host's answer may have the layout check at once, and it would
      // fit the new order to the music.
      if (next !== sections) layout.leave();
      change(next);
    },
  };
};
