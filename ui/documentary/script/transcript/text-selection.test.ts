/*
 * Checks that a clip with gaps survives being shown in the text again, and that a selection made
 * by hand replaces it. The text box is a plain object that stores its selection, and `showLetter`
 * is mocked because nothing is laid out here.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { BoardState, DrawnBoard } from './board.ts';
import { transcriptRows } from './model/rows.ts';

vi.mock('./text-area.tsx', () => ({ showLetter: () => {} }));
const { createTextSelection } = await import('./text-selection.ts');

const PATH = '/a.mp4';
/**
 * Gaps of 0.2 seconds keep all five words in one paragraph, so letters count as in the sentence.
 */
const words = 'We met there by chance'
  .split(' ')
  .map((text, sourceIndex) => ({ text, sourceIndex, start: sourceIndex, end: sourceIndex + 0.8 }));

test('a shortened clip that goes back into the script leaves out the same words', () => {
  const [row] = transcriptRows([{ path: PATH, words }], [{ path: PATH }], []);
  const state = createStore(() => ({ near: new Set(), selected: null }) as unknown as BoardState);
  const selection = createTextSelection(state, () => ({ cards: [{ row }] }) as DrawnBoard);
  const box = {
    ...{ selectionStart: 0, selectionEnd: 0, focus: () => {} },
    setSelectionRange: (start: number, end: number) =>
      Object.assign(box, { selectionStart: start, selectionEnd: end }),
  };
  selection.attachText(PATH, box as unknown as HTMLTextAreaElement);
  const clip = {
    ...{ id: 'own', path: PATH, text: 'met by chance' },
    ranges: [
      { start: 1, end: 1.8 },
      { start: 3, end: 4.8 },
    ],
  };
  // Selects letters 3 to 22, from "met" to "chance", with "there" in between.
  expect(selection.reveal(clip)).toBe(true);
  expect(selection.selectedClip(PATH)).toBe(clip);
  // What the user selects is taken as it is read.
  box.setSelectionRange(0, 12);
  // Letters 0 to 12 no longer equal the shown range, so a new clip is built from the words.
  selection.snap(PATH);
  expect(selection.selectedClip(PATH)).toMatchObject({ text: 'We met there', start: 0 });
});
