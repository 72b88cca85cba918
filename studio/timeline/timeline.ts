/*
 * Turns presses on the timeline into seeks, moves and trims. Each kind of press builds a `draw`
 * from the pointer's place and gives it to `hold`, which runs it both when the pointer moves and
 * when the sight scrolls the film at an edge. Distances are taken in film pixels, so that such
 * scrolling counts as part of the drag. A carried clip waits in `moved` until the drop makes one
 * edit, while a trim is passed on as it goes.
 */
import type { PointerEvent as Press } from 'react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { followPointer } from '../../ui/kit/follow-pointer.ts';
import { moveClip, trimClipEnd, trimClipStart } from '../model/clip-edits.ts';
import { clipStartTime, type StudioEdit } from '../model/edit.ts';
import { dropGap, placeInGap, snapEnd } from '../model/timeline.ts';
import type { Studio } from '../studio.ts';
import { createSight, type Sight } from './sight.ts';

export interface MovedClip {
  id: string;
  /** Pixels that the pointer has carried it. */
  by: number;
  /** Before which clip it would land. */
  gap: number;
}

/** The timeline as it is touched. */
export interface Timeline {
  sight: Sight;
  /** The clip that a drag carries. */
  moved: StoreApi<{ clip: MovedClip | null }>;
  /** Beside the clips: the playhead follows the pointer. */
  pressGround(press: Press): void;
  pressClip(press: Press, id: string): void;
  pressEdge(press: Press, id: string, edge: 'start' | 'end'): void;
}

/** Pixels; a shorter way is a click. */
const MOVE_BEGINS = 5;

interface Drag {
  /** Once a frame at most, with the pointer's place on screen. */
  draw: (clientX: number) => void;
  /** Without it the last place is drawn. */
  drop?: (clientX: number) => void;
  cancel?: () => void;
}

export const createTimeline = (studio: Studio): Timeline => {
  const { state, player, editing } = studio;
  const sight = createSight(studio);
  const moved: Timeline['moved'] = createStore(() => ({ clip: null }));
  // Read anew at each call, as a trim changes the edit during the drag. The cast needs a film to
  // be open.
  const film = () => state.getState().edit as StudioEdit;

  /** The clip under the pointer may leave the page while it is dragged; the timeline stays. */
  const hold = (press: Press, { draw, drop = draw, cancel }: Drag) => {
    const currentTarget = sight.scroller();
    if (!currentTarget) return;
    const { pointerId } = press;
    let { clientX } = press;
    let isMoved = false;
    // Null until the pointer has gone 5 pixels, so a mere click near an edge does not scroll. Once
    // moved it stays moved, even back at the start.
    const release = sight.hold(
      () => (isMoved ? clientX : null),
      () => draw(clientX),
    );
    const move = (event: PointerEvent) => {
      clientX = event.clientX;
      isMoved ||= Math.abs(clientX - press.clientX) >= MOVE_BEGINS;
    };
    followPointer(
      { pointerId, currentTarget },
      {
        move,
        draw: () => draw(clientX),
        drop: () => {
          // Dropped while still held: a playhead moved by it is only noted, and release follows it
          // after a click but not after a drag.
          drop(clientX);
          release();
        },
        cancel: () => {
          release();
          cancel?.();
        },
      },
    );
  };

  return {
    sight,
    moved,

    pressGround: (press) => {
      if (press.button !== 0) return;
      studio.select(null);
      const draw = (x: number) => studio.seek(sight.timeAt(x));
      hold(press, { draw });
      draw(press.clientX);
    },

    pressClip: (press, id) => {
      if (press.button !== 0) return;
      press.stopPropagation();
      const startX = sight.filmX(press.clientX);
      const draw = (x: number) => {
        const by = sight.filmX(x) - startX;
        // A clip carried 3 pixels is still a click. Once it was carried 6, going back to 2 is
        // drawn as well.
        if (!moved.getState().clip && Math.abs(by) < MOVE_BEGINS) return;
        moved.setState({ clip: { id, by, gap: dropGap(film(), sight.timeAt(x)) } });
      };
      const cancel = () => moved.setState({ clip: null });
      const drop = (x: number) => {
        draw(x);
        // Read before `cancel` clears it; null means a click, and no edit is made.
        const { clip } = moved.getState();
        cancel();
        const from = film().clips.findIndex((own) => own.id === id);
        if (clip) editing.edit(moveClip(id, placeInGap(clip.gap, from)));
      };
      hold(press, { draw, drop, cancel });
      studio.select(id);
    },

    pressEdge: (press, id, edge) => {
      if (press.button !== 0) return;
      press.stopPropagation();
      state.setState({ selectedId: id });
      const change = editing.begin();
      const clip = film().clips.find((own) => own.id === id);
      // Taken once at the press: the distances below count from there, not from the last draw.
      const end = clipStartTime(film(), id) + (clip?.dur ?? 0);
      const startX = sight.filmX(press.clientX);
      const draw = (x: number) => {
        const { zoom, isSnapping } = state.getState();
        const by = (sight.filmX(x) - startX) / zoom;
        // An end at 12 seconds dragged by 0.4 is wanted at 12.4; if that snaps to 12.5, the trim
        // is 0.5. The start does not snap.
        const wanted = isSnapping ? snapEnd(end + by, player.time(), zoom) : end + by;
        change(edge === 'start' ? trimClipStart(id, by) : trimClipEnd(id, wanted - end));
      };
      hold(press, { draw });
    },
  };
};
