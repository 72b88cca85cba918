import { useStore } from 'zustand';
import type { BoardRow } from '../../../common/films/review.ts';
import { fileOfRow } from '../model/board-source.ts';
import type { Place } from '../model/cluster-layout.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { shotRotation } from '../model/rotation.ts';
import { shotTiming } from '../model/shot-timing.ts';
import { useBoard, useShownFilm } from '../use-board.ts';
import { ShotTile } from './shot-tile.tsx';

/** What each tile is told of its source. */
export const useTileSource = () => {
  const { offline } = useBoard();
  const { source, rotations } = useShownFilm((film) => film);
  const away = useStore(offline);
  return (row: BoardRow) => {
    const file = fileOfRow(source.files, row);
    const name = row.file ?? '';
    const known = file ?? { path: '', name, cloudName: name };
    return {
      path: known.path,
      name: known.name,
      rotation: shotRotation(source.edits, rotations, known, row),
      offline: !file?.path || file.sourceUnavailable === true || away.has(file.path),
    };
  };
};

export const FilmGrid = ({ shots, place }: { shots: FilmEntry[]; place: Place }) => {
  const source = useShownFilm((film) => film.source);
  const sourceOf = useTileSource();
  return (
    <div className="vel-clustergrid" style={{ left: place.x, top: place.y }}>
      {shots.map((shot) => {
        const { start, speed } = shotTiming(source, shot, { lenient: true });
        return (
          <ShotTile
            key={shot.name}
            {...sourceOf(shot.rawRow)}
            start={start}
            span={shot.duration * speed}
            excluded={shot.excluded}
            filmKey={shot.name}
            filmSlot={`${shot.sectionId}:${shot.slotIndex}`}
            dragName={shot.name}
          />
        );
      })}
    </div>
  );
};
