import { posterCache, posterCacheKey } from '../../media/posters/poster-cache.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { useShownFilm } from '../context.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { cutPicture, middleOf } from '../model/shot-picture.ts';

const MOST = 3;

/** How a closed section begins. It decorates: the section opens by its bar. */
export const FirstPosters = ({ shots }: { shots: FilmEntry[] }) => {
  const film = useShownFilm((shown) => shown);
  const { shotColors } = film.source.edits;
  return (
    <div className="vel-firstposters" aria-hidden="true">
      {shots.slice(0, MOST).map((shot) => {
        const picture = cutPicture(film, shot);
        const { path, rotation, settingsKey } = picture;
        const at = middleOf(picture);
        return (
          <PosterTile
            key={shot.name}
            {...{ path, at, rotation }}
            grade={settingsKey ? shotColors?.[settingsKey] : null}
            clipId={`${path}@${at}`}
            fallback={posterCache.get(posterCacheKey(path, 0, rotation))}
            lazy
          />
        );
      })}
    </div>
  );
};
