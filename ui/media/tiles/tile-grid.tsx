import './tile-grid.css';
import {
  type HTMLAttributes,
  type ReactNode,
  type RefObject,
  useImperativeHandle,
  useRef,
} from 'react';
import type { TileShape } from './model/tile-layout.ts';
import { useNearRows } from './near-rows.ts';

interface Props extends Omit<HTMLAttributes<HTMLDivElement>, 'children'> {
  ref?: RefObject<HTMLDivElement | null>;
  /** The same object for the life of the grid. */
  shape: TileShape;
  /** Of all tiles, drawn or not. */
  count: number;
  /** Draws the tiles from one place up to another; the rest is far out of sight. */
  children(from: number, to: number): ReactNode;
}

/**
 * Tiles in rows, thousands if need be. Everything about it that is no tile goes onto its element;
 * a band over its tiles is drawn by `followBand`.
 */
export const TileGrid = ({
  ref,
  shape,
  count,
  children,
  className = '',
  style,
  ...rest
}: Props) => {
  const grid = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => grid.current as HTMLDivElement);
  const { columns, tileHeight, stepY, gap, rowGap, first, end } = useNearRows(grid, shape, count);
  const rows = Math.ceil(count / columns);
  return (
    <div
      ref={grid}
      className={`tile-grid ${className}`}
      data-columns={columns}
      style={{
        gap: `${rowGap}px ${gap}px`,
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gridAutoRows: tileHeight,
        paddingTop: Math.min(first, rows) * stepY,
        paddingBottom: Math.max(0, rows - end) * stepY,
        ...style,
      }}
      {...rest}
    >
      {children(first * columns, Math.min(count, end * columns))}
    </div>
  );
};
