/*
 * Draws the tiles that follow an opened clip's card: one that closes them, then those moment
 * starts that fall within the near range. Clicks and hovering go back to the pool.
 */
import { memo, useState } from 'react';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { CloseMomentsTile, MomentTile } from '../../media/tiles/moment-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { momentStarts, POOL_MOMENT_SECONDS } from '../model/moments.ts';
import type { Pool } from './pool.ts';

interface TileProps {
  clip: MediaPoolClip;
  start: number;
  /** Among the clip's tiles. */
  place: number;
  pool: Pool;
}

const PoolMomentTile = ({ clip, start, place, pool }: TileProps) => {
  // Asked once, as the tile mounts, so that a later render does not change the delay of an
  // appearance under way.
  const [delay] = useState(() => pool.tileDelay(clip.id, place));
  const { id, name, duration, moments = [] } = clip;
  return (
    <MomentTile
      clip={clip}
      second={start}
      length={Math.min(POOL_MOMENT_SECONDS, duration - start)}
      marked={moments.includes(start)}
      delay={delay}
      aria-label={`${name} ${formatMinutesSeconds(start)}`}
      onClick={() => pool.toggleMoment(id, start)}
      onHover={pool.hoverTile}
    />
  );
};

interface Props {
  clip: MediaPoolClip;
  /** The places that are near: 0 is the tile that closes the others. */
  from: number;
  to: number;
  pool: Pool;
}

/** The moments of a long clip, each to be marked by itself. */
export const MediaPoolMomentTiles = memo(({ clip, from, to, pool }: Props) => (
  <>
    {from === 0 && to > 0 && (
      <CloseMomentsTile name={clip.name} onClose={() => pool.toggleMoments(clip.id)} />
    )}
    {momentStarts(clip).map((start, index) => {
      // Place 0 belongs to the closing tile. With from 0 and to 3, that tile and the moments at
      // places 1 and 2 are drawn.
      const place = index + 1;
      const isNear = place >= from && place < to;
      return isNear && <PoolMomentTile key={start} {...{ clip, start, place, pool }} />;
    })}
  </>
));
