import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { Section } from '../../../../common/films/sections.ts';
import type { Editor } from './editor.ts';
import type { SectionsEditorProps } from './given.ts';
import type { Drag, EditorView } from './state.ts';
import { placeOf } from './timeline.ts';

export const EditorContext = createContext<Editor | null>(null);

export const useEditor = (): Editor => {
  const editor = useContext(EditorContext);
  if (!editor) throw new Error('A part of the sections editor stands outside it.');
  return editor;
};

/** What a part of the editor shows; it is drawn again only when that changes. */
export const useView = <Part>(part: (view: EditorView) => Part): Part => {
  const { view } = useEditor();
  return useStore(view.state, () => part(view));
};

export const useGiven = <Part>(part: (given: SectionsEditorProps) => Part): Part =>
  useView(({ state }) => part(state.getState().given));

export const useDrag = (): Drag | null => useView(({ state }) => state.getState().drag);

/** The sections as a drag would leave them. */
export const useSections = (): Section[] =>
  useView(({ state }) => {
    const { drag, given } = state.getState();
    return drag?.sections ?? given.sections;
  });

const percent = (share: number): string => `${(share * 100).toFixed(4)}%`;

/** Places a stretch of the film's time on the ruler, without what is cut away from the song. */
export const useStretch = (): ((start: number, end: number) => { left: string; width: string }) => {
  const timeline = useView((view) => view.timeline());
  const cut = useView((view) => view.cut());
  const from = cut?.start ?? timeline.offset;
  const to = cut?.end ?? timeline.offset + timeline.length;
  const shown = { ...timeline, offset: from };
  return (start, end) => {
    const left = Math.max(placeOf(shown, start), placeOf(shown, 0));
    const right = Math.min(placeOf(shown, end), placeOf(shown, to - from));
    return { left: percent(left), width: percent(Math.max(0, right - left)) };
  };
};
