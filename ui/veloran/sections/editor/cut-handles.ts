/*
 * Turns pointer drags and arrow keys on the four handles of a song's cut into new trim or fade
 * values. Each handle converts between the cut and a single time, so dragging, stepping and
 * clamping share the same code for edges and fades. A drag only previews its cut until the drop,
 * while a key press or a fade reset reports at once through the callbacks the editor was given.
 */
import type { KeyboardEvent as KeyPress, PointerEvent as Press } from 'react';
import { trimSectionsToWindow } from '../../../film/model/sections.ts';
import { snapToStops } from '../../../film/model/transitions.ts';
import type { Editor } from './editor.ts';
import { cutStops, SNAP_PIXELS } from './snapping.ts';
import type { SongCut } from './state.ts';

/** The handles that trim the song and fade it; all times in the song's own seconds. */

/** So much of a song stays. */
const SHORTEST_SONG = 1;

interface Handle {
  timeOf(cut: SongCut): number;
  /** The fades never overlap, and the edges keep their distance. */
  boundsIn(cut: SongCut, songLength: number): [from: number, to: number];
  /**
   * Returns a new cut, so the one a drag started from stays intact for the next move.
   */
  moveTo(cut: SongCut, time: number): SongCut;
  trims: boolean;
}

export const CUT_HANDLES = {
  start: {
    timeOf: ({ start }) => start,
    boundsIn: ({ end }) => [0, end - SHORTEST_SONG],
    moveTo: (cut, start) => ({ ...cut, start }),
    trims: true,
  },
  end: {
    timeOf: ({ end }) => end,
    boundsIn: ({ start }, songLength) => [start + SHORTEST_SONG, songLength],
    moveTo: (cut, end) => ({ ...cut, end }),
    trims: true,
  },
  in: {
    timeOf: ({ start, fadeIn }) => start + fadeIn,
    // With a cut from 10 to 40 and a fade-out of 5, the fade-in handle can stand between 10 and
    // 35; at 14 the fade-in is 4 seconds.
    boundsIn: ({ start, end, fadeOut }) => [start, end - fadeOut],
    moveTo: (cut, time) => ({ ...cut, fadeIn: time - cut.start }),
    trims: false,
  },
  out: {
    timeOf: ({ end, fadeOut }) => end - fadeOut,
    boundsIn: ({ start, end, fadeIn }) => [start + fadeIn, end],
    moveTo: (cut, time) => ({ ...cut, fadeOut: cut.end - time }),
    trims: false,
  },
} satisfies Record<string, Handle>;

export type CutHandle = keyof typeof CUT_HANDLES;

const apply = ({ view }: Editor, { trims }: Handle, cut: SongCut): void => {
  const { onSongTrim, onSongFades } = view.state.getState().given;
  if (trims) onSongTrim?.(cut.start, cut.end);
  else onSongFades?.(cut.fadeIn, cut.fadeOut);
};

/**
 * The upper bound wins should the two ever cross.
 */
const within = (time: number, [from, to]: [number, number]): number =>
  Math.min(to, Math.max(from, time));

const PRECISE = 0.1;

export const dragCut = (editor: Editor, press: Press, name: CutHandle): void => {
  const { view, player } = editor;
  const { disabled, sections } = view.state.getState().given;
  const start = view.cut();
  if (disabled || press.button !== 0 || !start) return;
  const handle: Handle = CUT_HANDLES[name];
  const { span, offset } = view.timeline();
  const secondsPerPixel = view.secondsPerPixel();
  const stops = cutStops(view);
  const bounds = handle.boundsIn(start, span);
  const [min, max] = bounds;
  let pointed = handle.timeOf(start);
  let x = press.clientX;
  let cut = start;

  // The song below would take the press for itself.
  press.stopPropagation();
  player.pause();
  editor.drag(press, {
    move: ({ clientX, shiftKey }) => {
      if (clientX === x) return;
      // Adds up small steps, so pressing or releasing Shift midway changes the speed without a
      // jump. At 0.05 seconds per pixel, 10 pixels move 0.5 seconds, or 0.05 with Shift.
      pointed += (clientX - x) * secondsPerPixel * (shiftKey ? PRECISE : 1);
      pointed = within(pointed, bounds);
      x = clientX;
      const reach = SNAP_PIXELS * secondsPerPixel;
      // The snapped time is not written back to the pointed one, otherwise small moves could never
      // leave a stop.
      cut = handle.moveTo(start, snapToStops(pointed, stops, { reach, min, max }));
    },
    preview: () => ({
      kind: 'cut',
      cut,
      sections: trimSectionsToWindow(sections, offset, cut.start, cut.end),
    }),
    drop: () => {
      if (handle.trims) player.seek(0);
      apply(editor, handle, cut);
    },
  });
};

const STEP = 0.5;
const PRECISE_STEP = 0.1;

export const pressCutKey = (editor: Editor, press: KeyPress, name: CutHandle): void => {
  const { view } = editor;
  const directions: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };
  const direction = directions[press.key];
  const cut = view.cut();
  // Escape has no direction, so it ends the drag and then leaves at the next check.
  if (press.key === 'Escape') editor.endDrag();
  if (!direction || !cut || view.state.getState().given.disabled) return;
  press.preventDefault();
  press.stopPropagation();
  const handle: Handle = CUT_HANDLES[name];
  const step = direction * (press.shiftKey ? PRECISE_STEP : STEP);
  // Keys are held to the same bounds as a drag but do not snap to stops.
  const time = within(handle.timeOf(cut) + step, handle.boundsIn(cut, view.timeline().span));
  apply(editor, handle, handle.moveTo(cut, time));
};

export const resetFade = (editor: Editor, name: 'in' | 'out'): void => {
  const cut = editor.view.cut();
  if (!cut || editor.view.state.getState().given.disabled) return;
  const reset = name === 'in' ? { fadeIn: 0 } : { fadeOut: 0 };
  apply(editor, CUT_HANDLES[name], { ...cut, ...reset });
};
