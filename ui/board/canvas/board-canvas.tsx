import './board-canvas.css';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { FitTask } from '../model/camera.ts';
import { zoomedAt } from '../model/camera.ts';
import { clusterShape, layoutBoardClusters } from '../model/cluster-layout.ts';
import { slotsBySection } from '../model/film-entries.ts';
import { useBoard, useBoardView } from '../use-board.ts';
import { followPlayhead } from './film-playhead.ts';
import { SectionCluster } from './section-cluster.tsx';

/** Where each section lies, and how large it is. */
const useClusters = () => {
  const { clusters, entries, slots } = useStore(useBoard().shown);
  const positions = useBoardView((view) => view.positions);
  const collapsed = useBoardView((view) => view.collapsed);
  const places = layoutBoardClusters(
    positions,
    clusters.map(({ id }) => id),
  );
  const slotsOf = slotsBySection(slots);
  const open = clusters.filter(({ id }) => !collapsed.includes(id));
  return clusters.map((cluster, index) => {
    const { id } = cluster;
    const shots = entries.filter(({ sectionId }) => sectionId === id);
    return {
      cluster,
      shots,
      places: slots.length > 0 ? (slotsOf.get(id)?.length ?? 0) : shots.length,
      position: places[id] ?? { x: 0, y: 0 },
      shape: clusterShape({
        count: shots.length,
        isOpen: open.includes(cluster),
        isAlone: open.length === 1,
        index,
        among: clusters.length,
      }),
    };
  });
};

type PlacedCluster = ReturnType<typeof useClusters>[number];

const fitTask = (canvas: HTMLElement | null, clusters: PlacedCluster[]): FitTask | null => {
  const { clientWidth: width = 0, clientHeight: height = 0 } = canvas ?? {};
  if (width === 0 || height === 0 || clusters.length === 0) return null;
  const open = clusters.filter(({ shape }) => shape.grid).length;
  return {
    width,
    height,
    open: open === 0 ? 'none' : open === clusters.length ? 'all' : 'some',
    bounds: {
      left: Math.min(...clusters.map(({ position }) => position.x)),
      top: Math.min(...clusters.map(({ position }) => position.y)),
      right: Math.max(...clusters.map(({ position, shape }) => position.x + shape.width)),
      bottom: Math.max(...clusters.map(({ position, shape }) => position.y + shape.height)),
    },
  };
};

const ZOOM_SPEED = 0.012;
const PAN_SPEED = 1.25;

/** The plane that holds the film's sections; the camera moves it as a whole. */
export const BoardCanvas = ({ visible }: { visible: boolean }) => {
  const board = useBoard();
  const { camera } = board;
  const canvas = useRef<HTMLDivElement>(null);
  const clusters = useClusters();

  useLayoutEffect(() => {
    if (visible) camera.fit();
  }, [visible, camera]);
  useLayoutEffect(() => {
    if (visible) camera.settle(() => fitTask(canvas.current, clusters));
  });

  useLayoutEffect(() => {
    const show = () => {
      const { x, y, zoom } = camera.state.getState();
      const { style } = canvas.current as HTMLDivElement;
      style.setProperty('--x', `${x}px`);
      style.setProperty('--y', `${y}px`);
      style.setProperty('--zoom', String(zoom));
    };
    show();
    return camera.state.subscribe(show);
  }, [camera]);

  useEffect(() => {
    const element = canvas.current as HTMLDivElement;
    const move = (event: WheelEvent) => {
      event.preventDefault();
      const { x, y, zoom } = camera.state.getState();
      if (!event.metaKey && !event.ctrlKey)
        return camera.look({
          x: x - event.deltaX * PAN_SPEED,
          y: y - event.deltaY * PAN_SPEED,
          zoom,
        });
      const { left, top } = element.getBoundingClientRect();
      const pointer = { x: event.clientX - left, y: event.clientY - top };
      camera.look(zoomedAt({ x, y, zoom }, pointer, Math.exp(-event.deltaY * ZOOM_SPEED)));
    };
    element.addEventListener('wheel', move, { passive: false });
    return () => element.removeEventListener('wheel', move);
  }, [camera]);

  useEffect(() => followPlayhead(board, canvas.current as HTMLDivElement), [board]);

  return (
    <div ref={canvas} className="vel-canvas">
      <div className="vel-plane">
        {clusters.map((placed) => (
          <SectionCluster key={placed.cluster.id} {...placed} />
        ))}
      </div>
    </div>
  );
};
