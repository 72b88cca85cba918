import type { BoardView } from '../changes.ts';
import { allOpenLayout, overviewLayout, type Place } from '../model/cluster-layout.ts';

/** How the sections are laid out by hand, called as `board.arrange(toggleSection(id, ids))`. */

type Arrange = (view: BoardView) => BoardView;

export const showOverview =
  (ids: string[]): Arrange =>
  (view) => ({ ...view, reservesOpen: null, collapsed: ids, positions: overviewLayout(ids) });

export const openAll =
  (clusters: { id: string; count: number }[]): Arrange =>
  (view) => ({ ...view, collapsed: [], positions: allOpenLayout(clusters) });

/** Opens one section and closes the others, or closes it again. */
export const toggleSection =
  (id: string, ids: string[]): Arrange =>
  (view) => ({
    ...view,
    collapsed: view.collapsed.includes(id) ? ids.filter((other) => other !== id) : ids,
    positions: overviewLayout(ids),
  });

export const placeSection =
  (id: string, place: Place): Arrange =>
  (view) => ({ ...view, positions: { ...view.positions, [id]: place } });
