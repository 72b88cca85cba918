import { ChevronDown, ChevronRight } from 'lucide-react';
import { type CSSProperties, type PointerEvent, useRef } from 'react';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import type { Place } from '../../shared/place.ts';
import { useBoard } from '../context.ts';
import { BAR_WIDTH, type ClusterShape, GRID_WIDTH } from '../model/cluster-layout.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import type { SectionCluster as Cluster } from '../model/section-clusters.ts';
import { placeSection, toggleSection } from './arrange.ts';
import { FilmGrid } from './film-grid.tsx';
import { FirstPosters } from './first-posters.tsx';
import { Link } from './link.tsx';
import { Reserves } from './reserves.tsx';
import { useSteadySize } from './use-steady-size.ts';

interface Props {
  cluster: Cluster;
  shots: FilmEntry[];
  /** How many shots its music has room for. */
  places: number;
  position: Place;
  shape: ClusterShape;
  /** No other section is open: this one has its film below the row of bars. */
  isAlone: boolean;
  /** No section is open. */
  isOverview: boolean;
}

/** A shorter way is a click. */
const DRAG_PX = 4;

/** A section's bar is its handle: pressed it opens, dragged it moves. */
const useBar = ({ cluster: { id }, position }: Props) => {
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
      arrange(placeSection(id, place), { undoable: !current.moved });
      current.moved = true;
    },
    onPointerCancel: () => {
      drag.current = null;
    },
    onClick: () => {
      const wasMoved = drag.current?.moved;
      drag.current = null;
      if (wasMoved) return;
      arrange(
        toggleSection(
          id,
          shown.getState().clusters.map((cluster) => cluster.id),
        ),
      );
    },
  };
};

const countState = (shots: number, places: number): string => {
  if (shots === places) return 'is-ready';
  return shots < places ? 'is-short' : 'is-over';
};

export const SectionCluster = (props: Props) => {
  const { cluster, shots, places, position, shape, isAlone, isOverview } = props;
  const { grid } = shape;
  const label = sectionDisplayLabel(cluster);
  const Caret = grid ? ChevronDown : ChevronRight;
  const included = shots.filter(({ excluded }) => !excluded).length;
  const centre = (grid?.x ?? 0) + GRID_WIDTH / 2;
  return (
    <section
      className={`vel-cluster ${grid ? '' : 'is-collapsed'}`}
      data-section-id={cluster.id}
      style={
        {
          '--section-color': cluster.color,
          translate: `${position.x}px ${position.y}px`,
          width: shape.width,
        } as CSSProperties
      }
    >
      {isAlone && grid && (
        <Link from={{ x: BAR_WIDTH / 2, y: 24 }} to={{ x: centre, y: grid.y - 8 }} />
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
        <b>{label}</b>
        <small className={countState(included, places)}>
          {included} / {places} cuts
        </small>
      </button>
      {isOverview && <FirstPosters shots={shots} />}
      {grid && <FilmGrid sectionId={cluster.id} shots={shots} place={grid} />}
      {isAlone && <Reserves sectionId={cluster.id} x={centre} y={shape.height} />}
    </section>
  );
};
