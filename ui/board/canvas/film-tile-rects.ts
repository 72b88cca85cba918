export interface FilmTileRect {
  /** On screen. */
  rect: DOMRect;
  slot: string | undefined;
  frame: string | undefined;
}

/** Where the film's tiles stand, to animate them to where a change puts them. */
export const filmTileRects = (root: Element | null): Map<string, FilmTileRect> => {
  const tiles = root?.querySelectorAll<HTMLElement>('[data-film-key]') ?? [];
  return new Map(
    Array.from(tiles, (tile) => {
      const { filmKey = '', filmSlot, filmFrame } = tile.dataset;
      return [filmKey, { rect: tile.getBoundingClientRect(), slot: filmSlot, frame: filmFrame }];
    }),
  );
};
