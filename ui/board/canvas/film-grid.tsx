import { useStore } from 'zustand';
import type { Place } from '../model/cluster-layout.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { cutPicture } from '../model/shot-picture.ts';
import { useBoard, useShownFilm } from '../use-board.ts';
import { ShotTile } from './shot-tile.tsx';

export const FilmGrid = ({ shots, place }: { shots: FilmEntry[]; place: Place }) => {
  const film = useShownFilm((shown) => shown);
  const away = useStore(useBoard().offline);
  return (
    <div className="vel-clustergrid" style={{ left: place.x, top: place.y }}>
      {shots.map((shot) => {
        const picture = cutPicture(film, shot);
        return (
          <ShotTile
            key={shot.name}
            {...picture}
            offline={!picture.path || away.has(picture.path)}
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
