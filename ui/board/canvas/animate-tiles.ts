import { type FilmTileRect, filmTileRects } from './film-tile-rects.ts';

const SLIDE = { duration: 260, easing: 'cubic-bezier(.2,.75,.25,1)' };
const FLIP_MS = 220;
const SAME_PLACE_PX = 0.5;

const FLIPPED_IN: Keyframe[] = [
  { opacity: 0.55, transform: 'perspective(420px) rotateY(-82deg) scale(0.98)', zIndex: 9 },
  { opacity: 1, transform: 'none', zIndex: 9 },
];

/** Another film is on the board: its shots slide from where they stood, and new ones turn in. */
export const animateRoundTileChanges = (
  root: HTMLElement,
  before: Map<string, FilmTileRect>,
): Animation[] => {
  if (before.size === 0 || matchMedia('(prefers-reduced-motion: reduce)').matches) return [];
  const taken = new Set([...before.values()].map(({ slot }) => slot));
  const now = filmTileRects(root);
  return [...root.querySelectorAll<HTMLElement>('[data-film-key]')].flatMap((tile) => {
    const key = tile.dataset.filmKey ?? '';
    const [was, is] = [before.get(key), now.get(key)];
    if (!is?.rect.width) return [];
    const scale = is.rect.width / tile.offsetWidth;
    const x = was ? (was.rect.x - is.rect.x) / scale : 0;
    const y = was ? (was.rect.y - is.rect.y) / scale : 0;
    if (Math.abs(x) > SAME_PLACE_PX || Math.abs(y) > SAME_PLACE_PX)
      return tile.animate(
        [
          { transform: `translate(${x}px, ${y}px)`, zIndex: 9 },
          { transform: 'none', zIndex: 9 },
        ],
        SLIDE,
      );
    const isReplaced = was ? was.frame !== is.frame : taken.has(is.slot);
    return isReplaced ? tile.animate(FLIPPED_IN, FLIP_MS) : [];
  });
};
