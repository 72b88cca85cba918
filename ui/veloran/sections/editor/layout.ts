/*
 * Proposes sections until the user arranges them: an even story for an empty list, then one fitted
 * to the music once it is analysed. Embedded sections are also kept within the song.
 */
import type { Section } from '../../../../common/films/sections.ts';
import { fitSectionsToLength, sameSpans } from '../../../film/model/sections.ts';
import { defaultStory, fitStoryToMusic } from '../../../film/model/story-layout.ts';
import type { EditorView } from './state.ts';

/** Lays out sections that nobody has shaped yet. */
export interface Layout {
  /** Looks whether the sections want something, after each change of them or of the music. */
  check(): void;
  /** The user arranges them. */
  leave(): void;
}

export const createLayout = (view: EditorView): Layout => {
  let isOwn = false;
  let isFitted = false;
  let fittedLength = 0;

  // Answers with the very list it was given when nothing is wanted, which is how `check` knows to
  // send nothing.
  const wanted = (): Section[] => {
    const { sections, analysis, areProposed, embedded = false } = view.state.getState().given;
    // Once proposed, the sections stay so here, even if the host stops saying it.
    isOwn ||= areProposed === true;
    const { length } = view.timeline();
    // Music of another length may be fitted anew.
    if (length !== fittedLength) isFitted = false;
    fittedLength = length;
    if (!(length > 0)) return sections;
    if (sections.length === 0) {
      isOwn = true;
      return defaultStory(length);
    }
    if (embedded) {
      const within = fitSectionsToLength(sections, 0, length);
      if (!sameSpans(within, sections)) return within;
    }
    if (isFitted || !(isOwn || embedded) || !analysis?.segments.length || sections.length < 2)
      return sections;
    // Set before the list is sent, since the host's answer leads to another check.
    isFitted = true;
    return fitStoryToMusic(sections, view.transitions(), length);
  };

  return {
    check: () => {
      const { sections, onSectionsChange } = view.state.getState().given;
      const next = wanted();
      if (next !== sections) onSectionsChange(next, { areProposed: isOwn });
    },
    leave: () => {
      isFitted = true;
    },
  };
};
