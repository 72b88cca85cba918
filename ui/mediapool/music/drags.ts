/*
 * Turns presses on the music timeline into seeking, moved or trimmed songs, a selection band and
 * new track heights. Each exported handler ignores all but the main button and gives its drawing
 * to hold, which calls it with the latest pointer until the release. What a drag shows meanwhile
 * is kept in the desk's view. Songs reach the film only through desk.place at the end, so that a
 * whole drag is one step to undo.
 */
import type { PointerEvent } from 'react';
import { followPointer } from '../../kit/follow-pointer.ts';
import { clamp } from '../../shared/clamp.ts';
import {
  type ClipPart,
  dragClip,
  moveTogether,
  type SongTimelineClip,
} from '../model/song-clip.ts';
import { TRACKS, type Track } from '../songs.ts';
import { type Band, type MusicDesk, scaleOf } from './desk.ts';

type Press = PointerEvent<HTMLElement>;
type Pointer = Pick<globalThis.PointerEvent, 'clientX' | 'clientY'>;

/** Seconds of a film from where a press or a drag is on its timeline. */
const timeAt = (desk: MusicDesk, content: Element, { clientX }: Pointer): number => {
  const { left, width } = content.getBoundingClientRect();
  // With content that begins at 100 px, is 800 px wide and spans 200 seconds, a pointer at 300 px
  // gives 0.25 of it, or 50 seconds. Content without width gives 0 instead of a division by zero.
  return width > 0 ? clamp((clientX - left) / width, 0, 1) * scaleOf(desk).span : 0;
};

const contentOf = ({ currentTarget }: Press): Element =>
  currentTarget.closest('.song-content') ?? currentTarget;

/** A shorter way is a click. */
const CLICK_SLOP_PX = 4;

/**
 * Only the distance from the press counts, not the way between: a drag that comes back to within 3
 * px on both axes ends as a click.
 */
const isClick = (press: Pointer, pointer: Pointer): boolean =>
  Math.abs(pointer.clientX - press.clientX) < CLICK_SLOP_PX &&
  Math.abs(pointer.clientY - press.clientY) < CLICK_SLOP_PX;

/** Follows the pointer from a press, and draws what it does once a frame. */
const hold = (press: Press, draw: (pointer: Pointer) => void, drop = draw): void => {
  let pointer: Pointer = press;
  followPointer(press, {
    move: (event) => {
      pointer = event;
    },
    draw: () => draw(pointer),
    drop: () => drop(pointer),
    // A cancelled hold ends as if the pointer had gone back to the press, so dragged songs and
    // track heights return to what they were.
    cancel: () => drop(press),
  });
};

/** The playhead goes with the pointer; what plays plays on from there. */
export const scrub = (desk: MusicDesk, press: Press): void => {
  if (press.button !== 0) return;
  press.stopPropagation();
  const content = contentOf(press);
  const seek = (pointer: Pointer) => desk.player.seek(timeAt(desk, content, pointer));
  seek(press);
  hold(press, seek);
};

export const dragSong = (
  desk: MusicDesk,
  press: Press,
  { track, part }: { track: Track; part: ClipPart },
): void => {
  if (press.button !== 0) return;
  press.stopPropagation();
  const { view, player } = desk;
  // The songs as they were at the press. Each frame shifts these, not the ones already dragged, or
  // the shifts would add up.
  const clips = desk.clips();
  const clip = clips[track - 1];
  if (!clip) return;
  const content = contentOf(press);
  if (part === 'body') player.seek(timeAt(desk, content, press));
  const { width } = content.getBoundingClientRect();
  const both = clips.filter((other): other is SongTimelineClip => other !== null);
  // Both songs move only when the body is dragged and both are selected; trimming changes the
  // pressed one alone.
  const areTogether = part === 'body' && both.length > 1 && view.getState().selected.size > 1;

  const dragged = ({ clientX }: Pointer) => {
    const { span } = scaleOf(desk);
    // Pixels become seconds by their share of the width: 80 px of 800 in a span of 200 seconds is
    // a shift of 20.
    const shift = { by: ((clientX - press.clientX) / width) * span, span };
    if (areTogether) return moveTogether(both, shift);
    return clips.map((other) => (other === clip ? dragClip(clip, part, shift) : other));
  };
  hold(
    press,
    (pointer) => isClick(press, pointer) || view.setState({ dragged: dragged(pointer) }),
    (pointer) => desk.place(isClick(press, pointer) ? clips : dragged(pointer), clips),
  );
};

/** Songs whose clips a band touches. */
const touched = (content: Element, band: Band): Set<Track> => {
  const corner = content.getBoundingClientRect();
  return new Set(
    TRACKS.filter((track) => {
      const box = content
        .querySelector(`.song-clip[data-track="${track}"]`)
        ?.getBoundingClientRect();
      const row = content
        .querySelector(`.song-track[data-track="${track}"]`)
        ?.getBoundingClientRect();
      // A track without a clip on the page cannot be selected.
      if (!box || !row) return false;
      // The band is counted from the content's corner, the boxes from the window's, so the corner
      // is added again. Sideways the clip itself must be met, but up and down its whole track
      // counts.
      const [left, top] = [corner.left + band.left, corner.top + band.top];
      return (
        box.left < left + band.width &&
        box.right > left &&
        row.top < top + band.height &&
        row.bottom > top
      );
    }),
  );
};

/** Beside the songs: a click seeks and selects none, a drag selects those that it touches. */
export const pressTrack = (desk: MusicDesk, press: Press): void => {
  if (press.button !== 0) return;
  const content = contentOf(press);
  const { view, player } = desk;

  const draw = (pointer: Pointer) => {
    if (isClick(press, pointer)) return;
    const { left, top } = content.getBoundingClientRect();
    const band = {
      left: Math.min(press.clientX, pointer.clientX) - left,
      top: Math.min(press.clientY, pointer.clientY) - top,
      width: Math.abs(pointer.clientX - press.clientX),
      height: Math.abs(pointer.clientY - press.clientY),
    };
    view.setState({ band, selected: touched(content, band) });
  };
  hold(press, draw, (pointer) => {
    // Draws once more, as the last movement may not have had its frame yet.
    draw(pointer);
    view.setState({ band: null });
    if (!isClick(press, pointer)) return;
    view.setState({ selected: new Set() });
    player.seek(timeAt(desk, content, pointer));
  });
};

const LOWEST_TRACK = 44;
const HIGHEST_TRACK = 240;

/** One track gets what the other gives, as far as both have room. */
export const resizeTracks = ({ view }: MusicDesk, press: Press): void => {
  if (press.button !== 0) return;
  press.stopPropagation();
  const [upper, lower] = view.getState().heights;
  const within = (height: number) => clamp(height, LOWEST_TRACK, HIGHEST_TRACK);
  hold(press, ({ clientY }) => {
    // Counted from the heights at the press: 20 px down turns 72 and 72 into 92 and 52.
    const by = clientY - press.clientY;
    view.setState({ heights: [within(upper + by), within(lower - by)] });
  });
};
