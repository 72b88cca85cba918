import { followBand, scrollAreaOf, sightOf } from '../../../media/tiles/band.ts';
import { type Box, clipsInBox } from '../../../media/tiles/model/tile-layout.ts';
import { isElementVisible } from '../../../shared/is-element-visible.ts';
import { gridEntries } from './grid-layout.ts';
import type { Pool } from './pool.ts';
import { memberOf } from './sections.ts';

/**
 * Selects clips with a band drawn around them. It may begin beside the pool too, anywhere on the
 * step's stage, or on the part of a screen that its host marks with `data-lasso-area`.
 */

const CONTROLS = 'button, input, textarea, select, a, [role="switch"], [contenteditable="true"]';
const NO_LASSO = `${CONTROLS}, dialog, [popover], .mp-palette`;
const AREA = '[data-lasso-area], .vel-stage';
/** A press on a card that moves less is a click. */
const CARD_SLIP_PX = 8;

const hasAddKey = ({ shiftKey, metaKey, ctrlKey }: MouseEvent): boolean =>
  shiftKey || metaKey || ctrlKey;

/** Below the palette, which stays above the cards while they scroll. */
const sightOfCards = (container: HTMLElement, grid: HTMLElement): Box => {
  const sight = sightOf(scrollAreaOf(grid) ?? document.documentElement);
  const palette = container.querySelector('.mp-sticky')?.getBoundingClientRect();
  return { ...sight, top: Math.max(sight.top, palette?.bottom ?? 0) };
};

export const followLasso = (pool: Pool, container: HTMLElement): (() => void) => {
  let giveUp = () => {};

  const isMine = (target: Element): boolean => {
    if (container.contains(target)) return true;
    const area = container.closest(AREA);
    return area !== null && target.closest(AREA) === area;
  };

  const clipsIn = (box: Box, grid: HTMLElement) => {
    const { openClips, taggedOnly } = pool.state.getState();
    const wanted = taggedOnly ? memberOf(pool.palette.getState()) : null;
    const entries = gridEntries(pool.clips.getState(), openClips, wanted);
    return clipsInBox(entries, grid.getBoundingClientRect().width, box);
  };

  const press = (event: PointerEvent) => {
    const { target, button } = event;
    if (button !== 0 || !(target instanceof Element) || !isElementVisible(container)) return;
    if (target.closest(NO_LASSO) || !isMine(target)) return;
    const grid = container.querySelector<HTMLElement>('.mp-footage-grid');
    if (!grid) return;

    const isOnCard = target.closest('.mp-card') !== null;
    const kept = hasAddKey(event) ? pool.state.getState().selected : new Set<number>();
    if (!isOnCard) pool.select(kept);
    giveUp = followBand(
      event,
      {
        tiles: grid,
        sight: () => sightOfCards(container, grid),
        ...(isOnCard && { least: CARD_SLIP_PX }),
      },
      { hold: (box) => pool.select(box ? new Set([...kept, ...clipsIn(box, grid)]) : kept) },
    );
  };

  window.addEventListener('pointerdown', press);
  return () => {
    window.removeEventListener('pointerdown', press);
    giveUp();
  };
};
