import type { Place } from '../../shared/place.ts';
import type { BoardView } from '../changes.ts';
import {
  allOpenLayout,
  type ClusterSize,
  layoutBoardClusters,
  overviewLayout,
} from '../model/cluster-layout.ts';
import { DOCUMENTARY } from '../model/shown-documentary.ts';

/** How the sections are laid out by hand, called as `board.arrange(toggleSection(id, ids))`. */

type Arrange = (view: BoardView) => BoardView;

export const showOverview =
  (ids: string[]): Arrange =>
  (view) => ({ ...view, reservesOpen: null, collapsed: ids, positions: overviewLayout(ids) });

export const openAll =
  (clusters: ClusterSize[]): Arrange =>
  (view) => ({ ...view, collapsed: [], positions: allOpenLayout(clusters) });

/** One that came after the board was arranged is closed until it is opened. */
export const isSectionOpen = (
  { collapsed, positions }: Pick<BoardView, 'collapsed' | 'positions'>,
  id: string,
): boolean => !collapsed.includes(id) && (id !== DOCUMENTARY || id in positions);

/** Opens one section and closes the others, or closes it again. */
export const toggleSection =
  (id: string, ids: string[]): Arrange =>
  (view) => ({
    ...view,
    collapsed: isSectionOpen(view, id) ? ids : ids.filter((other) => other !== id),
    positions: overviewLayout(ids),
  });

/** Opens a section alone, with what it has beside its film. */
export const focusReserves =
  (id: string, ids: string[]): Arrange =>
  (view) => {
    const collapsed = ids.filter((other) => other !== id);
    const isAlone = ids.every((other) => view.collapsed.includes(other) === (other !== id));
    if (isAlone && view.reservesOpen === id) return view;
    const positions = isAlone ? view.positions : overviewLayout(ids);
    return { ...view, collapsed, positions, reservesOpen: id };
  };

export const placeSection =
  (id: string, place: Place, ids: string[]): Arrange =>
  (view) => ({
    ...view,
    positions: { ...layoutBoardClusters(view.positions, ids), [id]: place },
  });
