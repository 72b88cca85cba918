/*
 * Mounts the sections editor over the whole page and plays the part of the page around it. Host
 * holds the song and sections as state, feeds the editor's changes back into it, and notes each
 * trim and fade in a list shared by the module. A test drives this through window.chapter: it
 * shows a film, works the editor, then takes what was told.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { Section } from '../../common/films/sections.ts';
import type { BeatMap, Song } from '../../common/films/songs.ts';
import { trimSectionsToWindow } from '../../ui/film/model/sections.ts';
import type { SectionsEditorProps } from '../../ui/veloran/sections/editor/given.ts';
import { SectionsEditor } from '../../ui/veloran/sections/editor/sections-editor.tsx';

/** Runs in a page: the sections editor as a part of another page, where its song is trimmed. */

const stage = document.body.appendChild(document.createElement('div'));
stage.id = 'chapter';
stage.style.cssText = 'position: fixed; inset: 0; z-index: 9; background: var(--ground)';
const root = createRoot(stage);

interface Chapter {
  song: Song;
  sections: Section[];
  analysis: BeatMap | null;
  /**
   * Spread last over the editor's props, so anything here replaces what Host passes, its callbacks
   * included.
   */
  given?: Partial<SectionsEditorProps>;
}

/** What the host heard, newest last. */
const told: string[] = [];

const Host = ({ song: chosen, sections: parts, analysis, given }: Chapter) => {
  const [song, setSong] = useState(chosen);
  const [sections, setSections] = useState(parts);

  const trim = (trimStart: number, trimEnd: number) => {
    // Two decimals make the text exact to compare: a trim from 1.5 to 30 is told as "trim
    // 1.50-30.00".
    told.push(`trim ${trimStart.toFixed(2)}-${trimEnd.toFixed(2)}`);
    setSong({ ...song, trimStart, trimEnd });
    // The song here is still the one of this render, so its trimStart is the old one, which is
    // passed beside the new window.
    setSections(trimSectionsToWindow(sections, song.trimStart, trimStart, trimEnd));
  };
  const fade = (fadeIn: number, fadeOut: number) => {
    told.push(`fades ${fadeIn.toFixed(2)} ${fadeOut.toFixed(2)}`);
    setSong({ ...song, fadeIn, fadeOut });
  };

  return (
    <SectionsEditor
      embedded
      keepBoundaryPosition
      songs={[song]}
      analysis={analysis}
      analysisState="done"
      sections={sections}
      onSectionsChange={setSections}
      onSongTrim={trim}
      onSongFades={fade}
      {...given}
    />
  );
};

const chapter = {
  // State starts from the props only when Host mounts; a key other than the last one mounts it
  // anew.
  show: (shown: Chapter) => root.render(<Host key={told.length} {...shown} />),
  // Empties the list as it returns it, so each message is taken once.
  takeTold: () => told.splice(0),
};

declare global {
  interface Window {
    chapter: typeof chapter;
  }
}

window.chapter = chapter;
