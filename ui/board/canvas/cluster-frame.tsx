import { ChevronDown, ChevronRight } from 'lucide-react';
import { type CSSProperties, type PointerEvent, type ReactNode, useRef } from 'react';
import type { Place } from '../../shared/place.ts';
import { useBoard } from '../context.ts';
import { BAR_WIDTH, type ClusterShape, GRID_WIDTH } from '../model/cluster-layout.ts';
import { clusterIds } from '../shown-film.ts';
import { placeSection, toggleSection } from './arrange.ts';
import { Link } from './link.tsx';
import { useSteadySize } from './use-steady-size.ts';

/** Where a cluster lies among the others, and how large it is. */
export interface PlacedCluster {
  position: Place;
  shape: ClusterShape;
  /** No other one is open: its grid hangs below the row of bars. */
  isAlone: boolean;
  /** None is open. */
  isOverview: boolean;
}

interface Props extends PlacedCluster {
  id: string;
  label: string;
  color: string;
  /** How many of its shots the film plays, and for how many there is room. */
  count: { shots: number; places: number };
  children: ReactNode;
}

/** A shorter way is a click. */
const DRAG_PX = 4;

/** A section's bar is its handle: pressed it opens, dragged it moves. */
const useBar = ({ id, position }: Pick<Props, 'id' | 'position'>) => {
  const { arrange, shown, camera } = useBoard();
  const drag = useRef<{ x: number; y: number; from: Place; moved: boolean } | null>(null);
  return {
    onPointerDown: ({ button, clientX, clientY, currentTarget, pointerId }: PointerEvent) => {
      if (button !== 0) return;
      currentTarget.setPointerCapture(pointerId);
      drag.current = { x: clientX, y: clientY, from: position, moved: false };
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      const { current } = drag;
      if (!current) return;
      const [right, down] = [clientX - current.x, clientY - current.y];
      if (!current.moved && Math.hypot(right, down) < DRAG_PX) return;
      const { zoom } = camera.state.getState();
      const place = { x: current.from.x + right / zoom, y: current.from.y + down / zoom };
      // The first move notes how it lay before; the rest belong to it.
      const ids = clusterIds(shown.getState());
      arrange(placeSection(id, place, ids), { undoable: !current.moved });
      current.moved = true;
    },
    onPointerCancel: () => {
      drag.current = null;
    },
    onClick: () => {
      const wasMoved = drag.current?.moved;
      drag.current = null;
      if (wasMoved) return;
      arrange(toggleSection(id, clusterIds(shown.getState())));
    },
  };
};

const countState = ({ shots, places }: Props['count']): string => {
  if (shots === places) return 'is-ready';
  return shots < places ? 'is-short' : 'is-over';
};

/** The middle of an open grid. */
export const gridCentre = ({ grid }: ClusterShape): number => (grid?.x ?? 0) + GRID_WIDTH / 2;

/** A bar that opens and moves a cluster, and what belongs to it. */
export const ClusterFrame = (props: Props) => {
  const { id, label, color, count, position, shape, isAlone, children } = props;
  const { grid } = shape;
  const Caret = grid ? ChevronDown : ChevronRight;
  return (
    <section
      className={`vel-cluster ${grid ? '' : 'is-collapsed'}`}
      data-section-id={id}
      style={
        {
          '--section-color': color,
          translate: `${position.x}px ${position.y}px`,
          width: shape.width,
        } as CSSProperties
      }
    >
      {isAlone && grid && (
        <Link from={{ x: BAR_WIDTH / 2, y: 24 }} to={{ x: gridCentre(shape), y: grid.y - 8 }} />
      )}
      <button
        ref={useSteadySize()}
        type="button"
        className="vel-clusterbar"
        aria-expanded={grid !== null}
        aria-label={`${grid ? 'Close' : 'Open'} ${label}`}
        {...useBar(props)}
      >
        <Caret aria-hidden="true" />
        <i />
        <b title={label}>{label}</b>
        <small className={countState(count)}>
          {count.shots} / {count.places}
          <span> cuts</span>
        </small>
      </button>
      {children}
    </section>
  );
};
