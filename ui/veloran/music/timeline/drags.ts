/*
 * Turns presses and arrow keys on the timeline into seeks, song edits and choices. Pointer
 * gestures run through one shared hold, so a new one first gives up the one before. While a song
 * is dragged, its outcome goes only to the view as a preview; the film's songs change once, on the
 * drop, through the song edits. Scrubbing instead seeks in the player as it goes, and a band
 * updates which songs are chosen.
 */
import type { KeyboardEvent as KeyPress, PointerEvent as PressEvent } from 'react';
import { type DraggedSongs, dragSongs, type SongPart } from '../../../film/model/song-drag.ts';
import type { FilmStore } from '../../../film/saving.ts';
import { followPointer } from '../../../kit/follow-pointer.ts';
import type { SongPlayer } from '../../../media/playing/song-player.ts';
import type { SongEdits } from '../song-edits.ts';
import { type Band, contentWidth, type ViewStore } from './view.ts';

type Press = PressEvent<HTMLElement>;

/** What a press on the timeline begins. */
export interface TimelineDrags {
  /** The playhead follows the pointer. */
  scrub(press: Press): void;
  dragSong(press: Press, index: number, part: SongPart): void;
  /** An arrow key moves an edge or a fade, with Shift by little. */
  nudgeSong(press: KeyPress, index: number, part: SongPart): void;
  /** Beside the songs: a click seeks, a drag takes songs together. */
  pressLane(press: Press, index: number): void;
  /** Gives up what is under way. */
  stop(): void;
}

/** The whole volume, as a share of a song's height: as far as its line can travel. */
const VOLUME_TRAVEL = 0.42;
const SNAP_PIXELS = 10;
const MOST_SNAP_SECONDS = 1.5;
const BAND_BEGINS = 5;
const KEY_SECONDS: Record<string, number> = { ArrowLeft: -0.5, ArrowRight: 0.5 };

interface Parts {
  film: FilmStore;
  edits: SongEdits;
  player: SongPlayer;
  view: ViewStore;
}

interface Pointer {
  x: number;
  y: number;
}

interface Handling {
  /** Once a frame at most. */
  draw: (pointer: Pointer) => void;
  drop: (pointer: Pointer) => void;
}

/** What the timeline's time is spread over. */
const contentOf = ({ currentTarget }: Press): Element =>
  currentTarget.closest('.music-content') ?? currentTarget;

/** The songs on screen that a band touches. */
const touched = (content: Element, { left, top, width, height }: Band): number[] => {
  const corner = content.getBoundingClientRect();
  const clips = Array.from(content.querySelectorAll<HTMLElement>('.music-clip'));
  // Boxes are measured from the content's corner, as the band is, so both share coordinates. Edges
  // that merely meet do not count, and an empty array drops the clip from the result.
  return clips.flatMap((clip) => {
    const box = clip.getBoundingClientRect();
    const isTouched =
      box.left - corner.left < left + width &&
      box.right - corner.left > left &&
      box.top - corner.top < top + height &&
      box.bottom - corner.top > top;
    return isTouched ? Number(clip.dataset.song) : [];
  });
};

export const createTimelineDrags = ({ film, edits, player, view }: Parts): TimelineDrags => {
  // Gives up the gesture under way; does nothing between gestures.
  let stop = (): void => {};

  /** Until the pointer is released, or the window loses it to another one. */
  const hold = (press: Press, { draw, drop }: Handling): void => {
    stop();
    let pointer = { x: press.clientX, y: press.clientY };
    let isStopped = false;
    // Release and cancel both end here, so a cancelled gesture still lands at its last pointer.
    // Only one given up through stop skips the drop.
    const end = () => {
      window.removeEventListener('blur', giveUp);
      stop = () => {};
      if (!isStopped) drop(pointer);
    };
    const giveUp = followPointer(press, {
      move: ({ clientX, clientY }) => {
        pointer = { x: clientX, y: clientY };
      },
      draw: () => draw(pointer),
      drop: end,
      cancel: end,
    });
    window.addEventListener('blur', giveUp);
    stop = () => {
      // Must be set before giving up, as the end reads it to decide on the drop.
      isStopped = true;
      giveUp();
    };
  };

  const timeAt = (content: Element, x: number): number => {
    const { end } = view.getState();
    const { left, width } = content.getBoundingClientRect();
    // With the content's left at 100, a width of 800 and an end of 40 seconds, x = 300 gives 10
    // seconds. Beyond the edges it stays within 0 and the end.
    return Math.min(end, Math.max(0, ((x - left) / Math.max(1, width)) * end));
  };

  return {
    stop: () => stop(),

    scrub: (press) => {
      if (press.button !== 0) return;
      press.stopPropagation();
      const content = contentOf(press);
      const seek = ({ x }: Pick<Pointer, 'x'>) => player.seek(timeAt(content, x));
      seek({ x: press.clientX });
      hold(press, { draw: seek, drop: seek });
    },

    dragSong: (press, index, part) => {
      if (press.button !== 0) return;
      // Handles lie inside their clip, which listens too: without this, a press on one would go on
      // to drag the whole body.
      press.stopPropagation();
      player.pause();
      const { chosen, end } = view.getState();
      // Only a body drag takes the other chosen songs along, and only if the pressed one is among
      // them.
      const moved = part === 'body' && chosen.includes(index) ? chosen : [index];
      view.setState({ selected: index, chosen: part === 'body' ? moved : chosen });
      const perPixel = end / contentWidth(view.getState());
      // At 0.05 seconds a pixel this is 0.5 seconds; at 0.2 it would be 2, and is held to 1.5.
      const reach = Math.min(MOST_SNAP_SECONDS, SNAP_PIXELS * perPixel);
      const clip = press.currentTarget.closest('.music-clip');
      const travel = Math.max(1, (clip?.clientHeight ?? 0) * VOLUME_TRAVEL);
      const { clientX, clientY } = press;

      const dragged = ({ x, y }: Pointer): DraggedSongs => {
        // Measured from the press against the film's unchanged songs, so frames do not add up. Up
        // is louder: with a travel of 42 pixels, 21 upwards add 0.5.
        const by = part === 'volume' ? (clientY - y) / travel : (x - clientX) * perPixel;
        const snapping = { playhead: player.state.getState().time, reach };
        return dragSongs(film.getState().songs, { part, index, moved, by }, snapping);
      };
      hold(press, {
        draw: (pointer) => view.setState({ dragged: dragged(pointer) }),
        drop: (pointer) => {
          const { songs } = dragged(pointer);
          // One change for the whole drag makes one step to undo.
          edits.change(() => songs);
          view.setState({ dragged: null });
        },
      });
    },

    nudgeSong: (press, index, part) => {
      const by = (KEY_SECONDS[press.key] ?? 0) * (press.shiftKey ? 0.2 : 1);
      // Other keys leave here, keeping what they usually do.
      if (!by) return;
      press.preventDefault();
      player.pause();
      const drag = { part, index, moved: [index], by };
      edits.change((songs) => dragSongs(songs, drag, { playhead: 0, reach: 0 }).songs);
    },

    pressLane: (press, index) => {
      if (press.button !== 0) return;
      const { clientX, clientY } = press;
      const content = contentOf(press);
      let isBand = false;

      const draw = ({ x, y }: Pointer) => {
        // Once a band, it stays one, even if the pointer returns to where it began.
        isBand ||= Math.hypot(x - clientX, y - clientY) >= BAND_BEGINS;
        if (!isBand) return;
        const { left, top } = content.getBoundingClientRect();
        const band = {
          left: Math.min(x, clientX) - left,
          top: Math.min(y, clientY) - top,
          width: Math.abs(x - clientX),
          height: Math.abs(y - clientY),
        };
        view.setState({ band, chosen: touched(content, band) });
      };
      hold(press, {
        draw,
        drop: (pointer) => {
          // Catches movement since the last frame, which may still turn a click into a band.
          draw(pointer);
          view.setState({ band: null });
          if (isBand) return;
          view.setState({ chosen: [], selected: index });
          player.seek(timeAt(content, pointer.x));
        },
      });
    },
  };
};
