/*
 * Draws the plane with the film's sections and joins the pointer, the wheel and the camera to it.
 * useClusters turns the shown film and the board's view into a place and a shape for each section,
 * and these also tell the camera what to fit. Wheel and drag only write to the camera's store; a
 * subscription puts its state into the styles of the ground and the plane, so moving about does
 * not render the sections again.
 */
import './board-canvas.css';
import {
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { useBoard, useBoardView } from '../context.ts';
import { followDrags } from '../drag/shot-drag.ts';
import { type Camera, type FitTask, zoomedAt } from '../model/camera.ts';
import { clusterShape, layoutBoardClusters } from '../model/cluster-layout.ts';
import { slotsBySection } from '../model/film-entries.ts';
import { clusterIds, shotsIn } from '../shown-film.ts';
import { isSectionOpen } from './arrange.ts';
import { DocumentarySection, EditedItem } from './documentary-section.tsx';
import { followPlayhead } from './film-playhead.ts';
import { SectionCluster } from './section-cluster.tsx';
import { type ChosenShot, pressedAt, ShotMenu } from './shot-menu.tsx';
import { useTileChanges } from './use-tile-changes.ts';

/** Where each cluster lies, and how large it is. */
const useClusters = () => {
  const film = useStore(useBoard().shown);
  const positions = useBoardView((view) => view.positions);
  const collapsed = useBoardView((view) => view.collapsed);
  const { clusters, slots } = film;
  const ids = clusterIds(film);
  const positionOf = layoutBoardClusters(positions, ids);
  const slotsOf = slotsBySection(slots);
  // Worked out for all sections before any is shaped, because whether one is open alone depends on
  // the others.
  const open = ids.filter((id) => isSectionOpen({ positions, collapsed }, id));
  return ids.map((id, index) => {
    const cluster = clusters.find((section) => section.id === id);
    const shots = film.entries.filter(({ sectionId }) => sectionId === id);
    const isOpen = open.includes(id);
    const isAlone = isOpen && open.length === 1;
    // A section of a film with slots has as many places as slots, possibly none. The documentary,
    // and a film without slots, have as many places as shots.
    const places = cluster && slots.length > 0 ? (slotsOf.get(id)?.length ?? 0) : shots.length;
    // The larger number decides the size: with 5 shots in 7 slots the shape is made for at least
    // 7, so the free places are drawn too.
    const count = Math.max(shotsIn(film, id), places);
    return {
      ...{ id, cluster, shots, places, isAlone },
      isOverview: open.length === 0,
      position: positionOf[id] ?? { x: 0, y: 0 },
      shape: clusterShape({ count, isOpen, isAlone, index, among: ids.length }),
    };
  });
};

type Placed = ReturnType<typeof useClusters>[number];

/**
 * Null while the canvas is hidden or there is nothing to fit. The camera then keeps a wish to fit
 * for a later call.
 */
const fitTask = (canvas: HTMLElement | null, clusters: Placed[]): FitTask | null => {
  const { clientWidth: width = 0, clientHeight: height = 0 } = canvas ?? {};
  if (width === 0 || height === 0 || clusters.length === 0) return null;
  // The smallest box around all clusters, in the plane's own pixels. Two that are 400 wide at x 0
  // and 420 reach from 0 to 820.
  return {
    width,
    height,
    isAllOpen: clusters.every(({ shape }) => shape.grid),
    bounds: {
      left: Math.min(...clusters.map(({ position }) => position.x)),
      top: Math.min(...clusters.map(({ position }) => position.y)),
      right: Math.max(...clusters.map(({ position, shape }) => position.x + shape.width)),
      bottom: Math.max(...clusters.map(({ position, shape }) => position.y + shape.height)),
    },
  };
};

/** Shows the whole board when it comes back, when that was asked for and in a window of another size. */
const useFitting = (canvas: RefObject<HTMLElement | null>, clusters: Placed[]) => {
  const { camera } = useBoard();
  const measure = useRef(() => fitTask(canvas.current, clusters));
  // Renewed at each render, so the observer below, which is made only once, measures the clusters
  // of the latest one.
  measure.current = () => fitTask(canvas.current, clusters);
  const wasShown = useRef(false);
  useLayoutEffect(() => {
    // Refs outlive the cleanup of an effect, so a second run means that the board was here before
    // and came back. The first run asks for nothing and leaves the view the camera already has.
    if (wasShown.current) camera.fit();
    wasShown.current = true;
    const observer = new ResizeObserver(() => camera.settle(measure.current, { resized: true }));
    observer.observe(canvas.current as HTMLElement);
    return () => observer.disconnect();
  }, [camera, canvas]);
  const { length: count } = clusters;
  // biome-ignore lint/correctness/useExhaustiveDependencies: with another cluster it has another size
  useLayoutEffect(() => camera.settle(measure.current, { resized: true }), [camera, count]);
  // Without a dependency list it runs after each render: fit() only notes a wish, and this grants
  // it once the new layout can be measured. With no wish open, settle returns at once.
  useLayoutEffect(() => camera.settle(measure.current));
};

const ZOOM_SPEED = 0.012;
const PAN_SPEED = 1.25;

/** The wheel moves the board, or zooms it about the pointer. */
const useWheel = (canvas: RefObject<HTMLElement | null>) => {
  const { camera } = useBoard();
  useEffect(() => {
    const element = canvas.current as HTMLElement;
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      const now = camera.state.getState();
      // A pinch on a trackpad also arrives as a wheel event with ctrlKey set, so it zooms as the
      // keys do.
      if (!event.metaKey && !event.ctrlKey)
        return camera.look({
          ...now,
          x: now.x - event.deltaX * PAN_SPEED,
          y: now.y - event.deltaY * PAN_SPEED,
        });
      // The pointer is counted from the corner of the canvas, not of the window.
      const { left, top } = element.getBoundingClientRect();
      const pointer = { x: event.clientX - left, y: event.clientY - top };
      // The exponential makes equal turns cancel each other: a delta of -10 gives about 1.13 and
      // one of 10 about 0.89, whose product is 1.
      camera.look(zoomedAt(now, pointer, Math.exp(-event.deltaY * ZOOM_SPEED)));
    };
    // Has to be added by hand: React listens to the wheel passively, and there preventDefault
    // would do nothing, so the page would scroll or zoom as well.
    element.addEventListener('wheel', turn, { passive: false });
    return () => element.removeEventListener('wheel', turn);
  }, [camera, canvas]);
};

/** The empty board can be taken hold of. */
const usePanning = () => {
  const { camera } = useBoard();
  // A ref and not state, since nothing drawn depends on it.
  const drag = useRef<{ x: number; y: number; from: Camera } | null>(null);
  const end = () => {
    drag.current = null;
  };
  return {
    onPointerDown: ({ button, target, currentTarget, ...event }: PointerEvent<HTMLElement>) => {
      // A press inside a cluster is left to the cluster, whose bar has a drag of its own.
      if (button !== 0 || (target as Element).closest('.vel-cluster')) return;
      // With the pointer captured, moves and the release still arrive when it leaves the canvas.
      currentTarget.setPointerCapture(event.pointerId);
      drag.current = { x: event.clientX, y: event.clientY, from: camera.state.getState() };
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      if (!drag.current) return;
      const { x, y, from } = drag.current;
      // Counted from the press, not from the last move, so no error adds up. A board at x 200,
      // pressed at 500 and now at 530, lies at 230. The camera is in screen pixels, so nothing is
      // divided by the zoom.
      camera.look({ ...from, x: from.x + clientX - x, y: from.y + clientY - y });
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
};

/** Between the dots of the ground, in the plane's own pixels. */
const GROUND_STEP = 24;

/** The plane that holds the film's sections; the camera moves it as a whole. */
export const BoardCanvas = () => {
  const board = useBoard();
  const { camera, shown, canvas } = board;
  const [chosen, setChosen] = useState<ChosenShot | null>(null);
  const closeMenu = useCallback(() => setChosen(null), []);
  const [edited, setEdited] = useState<string | null>(null);
  const clusters = useClusters();
  useFitting(canvas, clusters);
  useWheel(canvas);
  useTileChanges(canvas);

  // A layout effect, so the first picture already has the right place.
  useLayoutEffect(() => {
    const show = () => {
      const { x, y, zoom } = camera.state.getState();
      const ground = canvas.current as HTMLElement;
      ground.style.backgroundPosition = `${x}px ${y}px`;
      // The dots grow with the plane: at a zoom of 0.5 they are 12 pixels apart.
      ground.style.backgroundSize = `${GROUND_STEP * zoom}px ${GROUND_STEP * zoom}px`;
      // The plane has to remain the first child of the canvas, because it is found by that alone.
      const plane = ground.firstElementChild as HTMLElement;
      plane.style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
    };
    show();
    return camera.state.subscribe(show);
  }, [camera, canvas]);

  // Both follow functions return their own cleanup, which React calls before the element goes or
  // another board comes.
  useEffect(() => followDrags(board, canvas.current as HTMLElement), [board, canvas]);
  useEffect(() => followPlayhead(board, canvas.current as HTMLElement), [board, canvas]);

  const openMenu = (event: MouseEvent) => {
    const tile = (event.target as Element).closest<HTMLElement>('[data-film-key]');
    const shot = shown.getState().entries.find(({ name }) => name === tile?.dataset.filmKey);
    // Off a tile, or on one that is no shot of the film, the browser's own menu is left to open.
    if (!tile || !shot) return;
    event.preventDefault();
    setChosen({
      row: shot.rawRow,
      duration: shot.duration,
      entry: shot,
      ...pressedAt(tile, event),
    });
  };

  // An id without a cluster in the film is drawn as the documentary. The menu and the dialog stand
  // beside the canvas and not in it, so a press in them starts no panning and the camera does not
  // scale them.
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the tools above do the same */}
      <div ref={canvas} className="vel-canvas" onContextMenu={openMenu} {...usePanning()}>
        <div className="vel-plane">
          {clusters.map(({ id, cluster, shots, places, ...place }) =>
            cluster ? (
              <SectionCluster key={id} {...{ cluster, shots, places, ...place }} />
            ) : (
              <DocumentarySection key={id} onEdit={setEdited} {...place} />
            ),
          )}
        </div>
      </div>
      {chosen && <ShotMenu shot={chosen} onClose={closeMenu} />}
      {edited && <EditedItem id={edited} onClose={() => setEdited(null)} />}
    </>
  );
};
