import { memo } from 'react';
import { PosterTile } from '../../media/posters/poster-tile.tsx';

interface Props {
  path: string;
  name: string;
  /** Seconds of the source. */
  start: number;
  span: number;
  rotation: number | null;
  /** It waits for its replacement. */
  excluded?: boolean;
  /** Of a shot in the film, by which the monitor finds it. */
  filmKey?: string;
}

export const ShotTile = memo(
  ({ path, name, start, span, rotation, excluded = false, filmKey }: Props) => {
    const at = Math.round((start + span / 2) * 1000) / 1000;
    return (
      <button
        type="button"
        className={`vel-boardtile ${excluded ? 'is-dimmed' : 'is-instory'}`}
        data-film-key={filmKey}
        title={name}
      >
        <PosterTile path={path} clipId={`${path}@${at}`} at={at} rotation={rotation} lazy />
        <span className="vel-boardtileborder" />
        {filmKey && <span className="vel-film-playhead" hidden />}
      </button>
    );
  },
);
