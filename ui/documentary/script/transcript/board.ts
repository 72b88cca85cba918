import type { DragEvent, PointerEvent } from 'react';
import { createStore } from 'zustand/vanilla';
import type { SpeechClip } from '../../../../common/films/documentary.ts';
import type { CardPositions } from '../../../../common/films/script.ts';
import type { Place } from '../../../shared/place.ts';
import type { ViewerReport } from '../viewer/model/viewer-clip.ts';
import { createCardGestures, placesOf } from './card-gestures.ts';
import { type BoardSize, type CardRect, gridPoint } from './model/card-places.ts';
import type { TranscriptFile, TranscriptRow } from './model/rows.ts';
import { createTextSelection } from './text-selection.ts';

/** What the board tells its editor. */
export interface TranscriptListener {
  onAdd(clip: SpeechClip): void;
  onPlay(clip: SpeechClip): void;
  onTogglePlayback(): void;
  onDragClip(event: DragEvent, clip: SpeechClip): void;
  onPointerDragClip(event: PointerEvent, clip: SpeechClip): void;
  onDragEnd(): void;
  onPositionsChange(positions: CardPositions): void;
  /** With the file's place in the grid. */
  onResetFile(path: string, place: Place): void;
}

/** The board as it was last drawn. */
export interface DrawnBoard extends TranscriptListener {
  /** Those of the footage. */
  files: TranscriptFile[];
  cards: { row: TranscriptRow; rect: CardRect }[];
  positions: CardPositions;
  size: BoardSize;
  playback: ViewerReport;
}

export interface BoardState {
  /** Files whose texts came near what is seen; a text that is drawn stays. */
  near: ReadonlySet<string>;
  /** Null until it is measured: no card would have its size. */
  width: number | null;
  /** One text on the whole board is selected. */
  selected: { path: string; clip: SpeechClip } | null;
  /** The card that was touched last lies above the others. */
  topmost: string | null;
  /** The card that is moved or pulled at. */
  moved: { path: string; rect: CardRect } | null;
}

/** Above the first card. */
const MARGIN = 16;
/** So many words are laid out at once; more would hold up the page. */
const WORDS_AT_ONCE = 1000;

/** A clip that goes back into the script is the same one. */
const withId = (clip: SpeechClip): SpeechClip => ({
  ...clip,
  id: clip.id ?? JSON.stringify([clip.path, clip.start, clip.end, clip.ranges]),
});

/** Cards of text that can be read, heard, put in order and taken from. */
export const createTranscriptBoard = () => {
  const state = createStore<BoardState>(() => ({
    near: new Set(),
    width: null,
    selected: null,
    topmost: null,
    moved: null,
  }));
  const slots = new Map<string, number>();
  let board: DrawnBoard | null = null;
  const drawn = () => board as DrawnBoard;
  const text = createTextSelection(state, drawn);
  const gestures = createCardGestures(state, drawn);
  const clipOf = (path: string) => text.selectedClip(path) ?? text.fullClip(path);

  let area: HTMLElement | null = null;
  let frame = 0;
  const look = () => {
    frame = 0;
    if (!area) return;
    const { scrollTop, clientHeight } = area;
    const near = new Set(state.getState().near);
    let room = WORDS_AT_ONCE;
    for (const { row, rect } of drawn().cards) {
      const isNear = rect.y < scrollTop + 2 * clientHeight && rect.y + rect.height > scrollTop;
      if (!isNear || rect.hidden || near.has(row.path) || room <= 0) continue;
      near.add(row.path);
      room -= row.spans.length;
    }
    if (near.size > state.getState().near.size) state.setState({ near });
  };
  const lookSoon = () => {
    frame ||= requestAnimationFrame(look);
  };

  const endDrag = () => {
    text.forget();
    drawn().onDragEnd();
  };

  return {
    ...{ state, text, gestures, endDrag },
    draw: (next: DrawnBoard) => {
      board = next;
      lookSoon();
    },
    /** Each file keeps the place in the grid that it had first. */
    slotOf: (path: string): number => {
      const slot = slots.get(path) ?? slots.size;
      slots.set(path, slot);
      return slot;
    },
    /** Its own window hears what is done to it. */
    attach: (element: HTMLElement) => {
      const page = element.ownerDocument;
      const { ResizeObserver: Observer } = page.defaultView as Window & typeof globalThis;
      const listening = new AbortController();
      text.listen(page, listening.signal);
      const measure = () => state.setState({ width: element.clientWidth });
      const measuring = new Observer(measure);
      measuring.observe(element);
      element.addEventListener('scroll', lookSoon, { signal: listening.signal });
      area = element;
      measure();
      return () => {
        measuring.disconnect();
        listening.abort();
        cancelAnimationFrame(frame);
        gestures.letGo();
      };
    },

    /** Answers whether the clip's words are there to be shown. */
    reveal: (clip: SpeechClip): boolean => {
      const rect = drawn().cards.find(({ row }) => row.path === clip.path)?.rect;
      if (!area || !rect || !text.reveal(clip)) return false;
      const { scrollTop, clientWidth, clientHeight } = area;
      const isSeen =
        rect.y + MARGIN >= scrollTop && rect.y + MARGIN + rect.height <= scrollTop + clientHeight;
      area.scrollTo(rect.x + (rect.width - clientWidth) / 2, isSeen ? scrollTop : rect.y);
      return true;
    },
    play: (path: string) => {
      const { playback, onTogglePlayback, onPlay } = drawn();
      const selected = text.selectedClip(path);
      const clip = selected ?? text.fullClip(path);
      text.forget();
      const isHeld = playback.path === path && playback.id !== null;
      if (isHeld && (playback.playing || !selected)) onTogglePlayback();
      else if (clip) onPlay(clip);
    },
    add: (path: string) => {
      const clip = clipOf(path);
      text.forget();
      if (clip) drawn().onAdd(withId(clip));
    },
    drag: (path: string, press: PointerEvent<HTMLElement>) => {
      const clip = clipOf(path);
      if (press.button !== 0 || !clip) return;
      drawn().onPointerDragClip(press, withId(clip));
      const view = press.currentTarget.ownerDocument.defaultView;
      const ending = new AbortController();
      for (const type of ['pointerup', 'pointercancel'] as const)
        view?.addEventListener(
          type,
          () => {
            ending.abort();
            endDrag();
          },
          { signal: ending.signal },
        );
    },
    dragText: (path: string, event: DragEvent) => {
      const clip = text.selectedClip(path);
      if (clip) drawn().onDragClip(event, withId(clip));
      else event.preventDefault();
    },

    reset: (path: string) => {
      gestures.letGo();
      const { files, size, onResetFile } = drawn();
      const slot = files.findIndex((file) => file.path === path);
      onResetFile(path, gridPoint(Math.max(0, slot), size));
    },
    remove: (path: string) => {
      const places = placesOf(drawn());
      const rect = drawn().cards.find(({ row }) => row.path === path)?.rect;
      if (rect) drawn().onPositionsChange({ ...places, [path]: { ...rect, hidden: true } });
      text.forget();
    },
    restore: () => {
      const { positions, onPositionsChange } = drawn();
      const shown = Object.entries(positions).map(([path, place]) => [
        path,
        { ...place, hidden: false },
      ]);
      onPositionsChange(Object.fromEntries(shown));
    },
  };
};

export type TranscriptBoardModel = ReturnType<typeof createTranscriptBoard>;
