import type { ReactNode, RefObject } from 'react';
import { CLIP_TILES, type TileEntry, type TileShape, tilesOf } from './model/tile-layout.ts';
import { TileGrid } from './tile-grid.tsx';

interface Props<Clip> {
  ref?: RefObject<HTMLDivElement | null>;
  entries: TileEntry<Clip>[];
  shape?: TileShape;
  /** Draws a clip's card; `open`: its moments follow. */
  card(clip: Clip, entry: { index: number; open: boolean }): ReactNode;
  /** Draws the tiles of an open clip that are near: the first one closes the others. */
  moments(clip: Clip, near: { from: number; to: number }): ReactNode;
}

/** The cards of footage, each followed by its open moments; only those in sight or near it are drawn. */
export const ClipTiles = <Clip,>({
  ref,
  entries,
  shape = CLIP_TILES,
  card,
  moments,
}: Props<Clip>) => {
  const draw =
    (from: number, to: number) =>
    ({ item, index, at, size }: TileEntry<Clip>) => [
      at >= from && card(item, { index, open: size > 1 }),
      size > 1 &&
        moments(item, { from: Math.max(0, from - at - 1), to: Math.min(size, to - at) - 1 }),
    ];
  return (
    <TileGrid
      ref={ref}
      className="mp-footage-grid"
      shape={shape}
      count={tilesOf(entries)}
      // The grid takes the keys for its cards.
      tabIndex={0}
    >
      {(from, to) =>
        entries.filter(({ at, size }) => at < to && at + size > from).flatMap(draw(from, to))
      }
    </TileGrid>
  );
};
