/*
 * Draws the first few pictures of a cluster as plain posters that screen readers skip. FirstCuts
 * works out picture and grade for shots of the film and hands them to FirstPosters, which can also
 * be given ready pictures. An empty list leaves an empty box.
 */
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { posterCache, posterCacheKey } from '../../media/posters/poster-cache.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { useShownFilm } from '../context.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { cutPicture, middleOf, type ShotPicture } from '../model/shot-picture.ts';

const MOST = 3;

interface Picture extends ShotPicture {
  id: string;
  grade?: ColorGrade | null;
}

/** How a closed cluster begins. It decorates: the cluster opens by its bar. */
export const FirstPosters = ({ pictures }: { pictures: Picture[] }) => (
  <div className="vel-firstposters" aria-hidden="true">
    {pictures.slice(0, MOST).map(({ id, grade, ...picture }) => {
      const { path, rotation } = picture;
      const at = middleOf(picture);
      return (
        <PosterTile
          key={id}
          {...{ path, at, rotation, grade }}
          clipId={`${path}@${at}`}
          fallback={posterCache.get(posterCacheKey(path, 0, rotation))}
          lazy
        />
      );
    })}
  </div>
);

export const FirstCuts = ({ shots }: { shots: FilmEntry[] }) => {
  const film = useShownFilm((shown) => shown);
  const { shotColors } = film.source.edits;
  // Cut here as well as in FirstPosters, so that no picture is worked out for a shot that would be
  // dropped: of 20 shots only 3 are looked up.
  const pictures = shots.slice(0, MOST).map((shot) => {
    const picture = cutPicture(film, shot);
    const grade = picture.settingsKey ? shotColors?.[picture.settingsKey] : null;
    return { ...picture, id: shot.name, grade };
  });
  return <FirstPosters pictures={pictures} />;
};
