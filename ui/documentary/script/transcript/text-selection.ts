/*
 * Ties the selection of each text box to a clip in the board's state. Letters selected in a box
 * become word spans, and `note` turns those into a clip and stores it with its path. `reveal` goes
 * the other way, from a clip's time ranges to letters, and remembers the clip in `shown` so that
 * `note` gives back the same object and not one built anew.
 */
import type { SpeechClip } from '../../../../common/films/documentary.ts';
import { clipRanges } from '../../model/clips.ts';
import type { BoardState, DrawnBoard } from './board.ts';
import {
  clipOfWords,
  heardSpans,
  rangeOfSpans,
  spansWithin,
  type TextRange,
} from './model/rows.ts';
import { showLetter } from './text-area.tsx';

/** Whole words are selected, in one text at a time. */
export const createTextSelection = (
  state: { getState(): BoardState; setState(next: Partial<BoardState>): void },
  drawn: () => DrawnBoard,
) => {
  const boxes = new Map<string, HTMLTextAreaElement>();
  /** A clip whose words are shown as it was taken out of the script, also where it had left some out. */
  let shown: { clip: SpeechClip; text: string; range: TextRange } | null = null;
  const rowOf = (path: string) => drawn().cards.find(({ row }) => row.path === path)?.row;
  // A path without a box gives the range 0 to 0, for which `spansWithin` returns nothing; a bare
  // caret does the same.
  const selectedSpans = (path: string) => {
    const box = boxes.get(path);
    const range = { start: box?.selectionStart ?? 0, end: box?.selectionEnd ?? 0 };
    return spansWithin(rowOf(path)?.spans ?? [], range);
  };

  /** Nobody shall see a selection that is none. */
  const forget = () => {
    const { selected } = state.getState();
    const box = selected && boxes.get(selected.path);
    // Collapses the selection to its end before the state is cleared, so that box and state agree.
    box?.setSelectionRange(box.selectionEnd, box.selectionEnd);
    if (selected) state.setState({ selected: null });
  };
  // Holds only while text and both ends are exactly as `reveal` left them. One letter more or
  // less, or a changed text, and the selection counts as the user's own.
  const isShown = (path: string): boolean => {
    const box = boxes.get(path);
    return (
      shown?.clip.path === path &&
      shown.text === rowOf(path)?.text &&
      shown.range.start === box?.selectionStart &&
      shown.range.end === box.selectionEnd
    );
  };
  const note = (path: string) => {
    const row = rowOf(path);
    const words = selectedSpans(path).map(({ word }) => word);
    // The selected letters run on over words that a shown clip leaves out, so building from them
    // would bring those words back.
    const clip = isShown(path) ? shown?.clip : row && clipOfWords(row, words);
    if (clip || state.getState().selected)
      state.setState({ selected: clip ? { path, clip } : null });
  };

  return {
    forget,
    attachText: (path: string, box: HTMLTextAreaElement | null) => {
      if (box) boxes.set(path, box);
      else boxes.delete(path);
    },
    listen: (page: Document, signal: AbortSignal) =>
      page.addEventListener(
        'selectionchange',
        () => {
          const path = [...boxes].find(([, box]) => box === page.activeElement)?.[0];
          if (path !== undefined) note(path);
        },
        { signal },
      ),
    snap: (path: string) => {
      const box = boxes.get(path);
      const range = rangeOfSpans(selectedSpans(path));
      if (!box || !range) return;
      // Setting an equal range again is skipped; otherwise the direction is kept, so that
      // extending the selection goes on from the same end.
      const isSnapped = box.selectionStart === range.start && box.selectionEnd === range.end;
      if (!isSnapped) box.setSelectionRange(range.start, range.end, box.selectionDirection);
      note(path);
    },
    /** What is selected of a file; null where that is nothing. */
    selectedClip: (path: string): SpeechClip | null => {
      const { selected } = state.getState();
      return selected?.path === path ? selected.clip : null;
    },
    fullClip: (path: string): SpeechClip | null => {
      const row = rowOf(path);
      return row ? clipOfWords(row) : null;
    },
    reveal: (clip: SpeechClip): boolean => {
      const { near } = state.getState();
      // A new set is made, as a changed old one would look the same to the store. This happens
      // even if false is returned below.
      if (!near.has(clip.path)) state.setState({ near: new Set([...near, clip.path]) });
      const [row, box] = [rowOf(clip.path), boxes.get(clip.path)];
      const range = row && rangeOfSpans(heardSpans(row.spans, clipRanges(clip)));
      if (!box || !range) return false;
      // Has to be set before `note` runs, which compares the box with it.
      shown = { clip, text: row.text, range };
      box.focus({ preventScroll: true });
      box.setSelectionRange(range.start, range.end);
      showLetter(box, range.start);
      note(clip.path);
      return true;
    },
  };
};
