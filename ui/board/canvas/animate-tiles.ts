/*
 * Animates tiles from where they were to where they are. The caller measures before the page
 * changes and passes that map in afterwards; keys tie a tile to its former place, and each moved
 * tile starts with the offset between the two and runs to none. The list of changes is complete
 * before start() sets any of it going. Where reduced motion is preferred, the new layout simply
 * appears.
 */
import type { BoardRow } from '../../../common/films/review.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { type FilmTileRect, filmTileRects } from './film-tile-rects.ts';

const SLIDE = { duration: 260, easing: 'cubic-bezier(.2,.75,.25,1)' };
const FADE = { duration: 120, easing: 'ease-out' };
const FLIP_MS = 220;
/**
 * Smaller shifts come from fractions of a pixel in measuring, and count as no move.
 */
const SAME_PLACE_PX = 0.5;

const FLIPPED_IN: Keyframe[] = [
  { opacity: 0.55, transform: 'perspective(420px) rotateY(-82deg) scale(0.98)', zIndex: 9 },
  { opacity: 1, transform: 'none', zIndex: 9 },
];

interface Change {
  tile: HTMLElement;
  frames: Keyframe[];
  timing: number | KeyframeAnimationOptions;
}

/** Only now that all tiles were measured: after each that moves, the page would be laid out again. */
const start = (changes: Change[]): Animation[] =>
  changes.map(({ tile, frames, timing }) => tile.animate(frames, timing));

const isStill = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Another shot is in this place. */
export const turnIn = (picture: Element | null): void => {
  if (!isStill()) picture?.animate(FLIPPED_IN, FLIP_MS);
};

/** Another film is on the board: its shots slide from where they stood, and new ones turn in. */
export const animateRoundTileChanges = (
  root: HTMLElement,
  before: Map<string, FilmTileRect>,
): Animation[] => {
  // An empty map means that there was no film to compare with, so nothing moves on the first
  // drawing.
  if (before.size === 0 || isStill()) return [];
  const taken = new Set([...before.values()].map(({ slot }) => slot));
  const now = filmTileRects(root);
  const tiles = [...root.querySelectorAll<HTMLElement>('[data-film-key]')];
  const changes = tiles.flatMap((tile): Change[] => {
    const key = tile.dataset.filmKey ?? '';
    const [was, is] = [before.get(key), now.get(key)];
    // A tile that was not measured or has no width is not on screen, and could give no usable
    // scale.
    if (!is?.rect.width) return [];
    // Rects are in screen pixels, but the transform acts inside the zoomed plane. A tile 100 wide
    // that is drawn 50 wide has scale 0.5, so a shift of 30 on the screen becomes 60 here.
    const scale = is.rect.width / tile.offsetWidth;
    const x = was ? (was.rect.x - is.rect.x) / scale : 0;
    const y = was ? (was.rect.y - is.rect.y) / scale : 0;
    if (Math.abs(x) > SAME_PLACE_PX || Math.abs(y) > SAME_PLACE_PX) {
      const from = { transform: `translate(${x}px, ${y}px)`, zIndex: 9 };
      return [{ tile, frames: [from, { transform: 'none', zIndex: 9 }], timing: SLIDE }];
    }
    // A tile that stayed in place turns only if its frame differs. One with a new key turns only
    // if its slot was filled before; in a slot that was free it appears without any motion.
    const isReplaced = was ? was.frame !== is.frame : taken.has(is.slot);
    return isReplaced ? [{ tile, frames: FLIPPED_IN, timing: FLIP_MS }] : [];
  });
  return start(changes);
};

/**
 * A start that is missing or is no number counts as 0, so such a row has the same key as one that
 * starts at 0.
 */
export const transferKeyOf = (file: string, { start }: BoardRow): string =>
  storageClipId({ file, start_in_file: Number(start) || 0 });

/**
 * Direct children of the two grids only: a tile with a transfer key elsewhere is neither measured
 * nor moved.
 */
const inPlaces = ':is(.vel-clustergrid, .vel-reservesgrid) > [data-transfer-key]';

const tilesOf = (root: HTMLElement): [key: string, tile: HTMLElement][] =>
  Array.from(root.querySelectorAll<HTMLElement>(inPlaces), (tile) => [
    tile.dataset.transferKey ?? '',
    tile,
  ]);

/** Where each clip lies on the screen. */
export const transferRects = (root: HTMLElement): Map<string, DOMRect> =>
  new Map(tilesOf(root).map(([key, tile]) => [key, tile.getBoundingClientRect()]));

/** Clips changed places: they slide there, and what nobody saw before fades in. */
export const animateTransfer = (
  root: HTMLElement,
  before: Map<string, DOMRect>,
  duration: number,
): void => {
  if (isStill()) return;
  const changes = tilesOf(root).flatMap(([key, tile]): Change[] => {
    const [was, is] = [before.get(key), tile.getBoundingClientRect()];
    // A hidden tile gives 0 / 0, which is NaN; 1 stands in so that the offsets stay numbers.
    const scale = is.width / tile.offsetWidth || 1;
    const [x, y] = was ? [(was.x - is.x) / scale, (was.y - is.y) / scale] : [0, 0];
    if (!was) return [{ tile, frames: [{ opacity: 0.72, scale: 0.985 }, {}], timing: FADE }];
    if (Math.hypot(x, y) < SAME_PLACE_PX) return [];
    // The last frame names no transform, so the tile ends at whatever its own style says.
    const frames = [{ transform: `translate(${x}px, ${y}px)`, zIndex: 9 }, { zIndex: 9 }];
    return [{ tile, frames, timing: { ...SLIDE, duration } }];
  });
  start(changes);
};

/** The shot has no other one to show. */
export const shake = (tile: HTMLElement): void => {
  if (isStill()) return;
  // Offsets are shares of the 240 ms: left at about 67 ms, right at about 139 ms, then back.
  const steps = [{}, { opacity: 0.72, translate: '-1px', offset: 0.28 }];
  tile.animate([...steps, { translate: '1px', offset: 0.58 }, {}], 240);
};
