/*
 * Puts one section of the film into its frame on the board and chooses what is shown inside: first
 * pictures in the overview, the grid when the shape has one, and the reserves when the cluster
 * stands alone. These three conditions are independent of each other.
 */
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import type { SectionCluster as Cluster } from '../model/section-clusters.ts';
import { ClusterFrame, gridCentre, type PlacedCluster } from './cluster-frame.tsx';
import { FilmGrid } from './film-grid.tsx';
import { FirstCuts } from './first-posters.tsx';
import { Reserves } from './reserves.tsx';

interface Props extends PlacedCluster {
  cluster: Cluster;
  shots: FilmEntry[];
  /** How many shots its music has room for. */
  places: number;
}

export const SectionCluster = ({ cluster, shots, places, ...place }: Props) => {
  const { shape, isAlone, isOverview } = place;
  const { id, color } = cluster;
  // Excluded shots still get tiles but do not count: 5 shots with 1 excluded in 6 places give 4 of
  // 6.
  const included = shots.filter(({ excluded }) => !excluded).length;
  return (
    <ClusterFrame
      {...{ id, color, ...place }}
      label={sectionDisplayLabel(cluster)}
      count={{ shots: included, places }}
    >
      {isOverview && <FirstCuts shots={shots} />}
      {shape.grid && <FilmGrid sectionId={id} shots={shots} place={shape.grid} />}
      {isAlone && <Reserves sectionId={id} x={gridCentre(shape)} y={shape.height} />}
    </ClusterFrame>
  );
};
