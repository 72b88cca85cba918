import { ChevronDown, ChevronRight } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useStore } from 'zustand';
import { sectionDisplayLabel } from '../../veloran/model/sections.ts';
import { fileOfRow } from '../model/board-source.ts';
import type { ClusterShape, Place } from '../model/cluster-layout.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { shotRotation } from '../model/rotation.ts';
import type { SectionCluster as Cluster } from '../model/section-clusters.ts';
import { useBoard } from '../use-board.ts';
import { toggleSection } from './arrange.ts';
import { ShotTile } from './shot-tile.tsx';

const FilmGrid = ({ shots, place }: { shots: FilmEntry[]; place: Place }) => {
  const { source, rotations } = useStore(useBoard().shown);
  return (
    <div className="vel-clustergrid" style={{ left: place.x, top: place.y }}>
      {shots.map(({ name, rawRow, renderStart, duration, excluded }) => {
        const file = fileOfRow(source.files, rawRow) ?? {
          path: '',
          name: rawRow.file ?? '',
          cloudName: rawRow.file ?? '',
        };
        return (
          <ShotTile
            key={name}
            path={file.path}
            name={file.name}
            start={renderStart}
            span={duration}
            rotation={shotRotation(source.edits, rotations, file, rawRow)}
            excluded={excluded}
            filmKey={name}
          />
        );
      })}
    </div>
  );
};

interface Props {
  cluster: Cluster;
  shots: FilmEntry[];
  /** How many shots its music has room for. */
  places: number;
  position: Place;
  shape: ClusterShape;
}

const countState = (shots: number, places: number): string => {
  if (shots === places) return 'is-ready';
  return shots < places ? 'is-short' : 'is-over';
};

export const SectionCluster = ({ cluster, shots, places, position, shape }: Props) => {
  const { arrange, shown } = useBoard();
  const label = sectionDisplayLabel(cluster);
  const isOpen = shape.grid !== null;
  const Caret = isOpen ? ChevronDown : ChevronRight;
  const included = shots.filter(({ excluded }) => !excluded).length;
  const toggle = () =>
    arrange(
      toggleSection(
        cluster.id,
        shown.getState().clusters.map(({ id }) => id),
      ),
    );
  return (
    <section
      className={`vel-cluster ${isOpen ? '' : 'is-collapsed'}`}
      data-section-id={cluster.id}
      style={
        {
          '--section-color': cluster.color,
          translate: `${position.x}px ${position.y}px`,
          width: shape.width,
        } as CSSProperties
      }
    >
      <button
        type="button"
        className="vel-clusterbar"
        aria-expanded={isOpen}
        aria-label={`${isOpen ? 'Close' : 'Open'} ${label}`}
        onClick={toggle}
      >
        <Caret aria-hidden="true" />
        <i />
        <b>{label}</b>
        <small className={countState(included, places)}>
          {included} / {places} cuts
        </small>
      </button>
      {shape.grid && <FilmGrid shots={shots} place={shape.grid} />}
    </section>
  );
};
