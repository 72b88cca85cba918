/*
 * Draws the moments of one opened clip as tiles, limited to the range of places that the grid
 * reports as near. Place 0 belongs to the closing tile, so the moment at index 0 has place 1, and
 * all slicing is shifted by one. Clicks go to the pool, which marks or unmarks the second.
 */
import { memo, useState } from 'react';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import { momentStepSeconds } from '../../../film/model/moment-policy.ts';
import { qualityUnitsOfFile, recommendedUnitAt } from '../../../film/model/quality-review.ts';
import { CloseMomentsTile, MomentTile } from '../../../media/tiles/moment-tile.tsx';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import type { PoolClip } from './clips.ts';
import { momentStarts } from './grid-layout.ts';
import type { Pool } from './pool.ts';

interface TileProps {
  clip: PoolClip;
  second: number;
  /** Among the clip's tiles. */
  place: number;
  qualityReview?: QualityReview | null;
  pool: Pool;
}

const PoolMomentTile = ({ clip, second, place, qualityReview, pool }: TileProps) => {
  // Asked for once, when the tile mounts, so later renders keep the same delay.
  const [delay] = useState(() => pool.tileDelay(clip.id, place));
  // `duration` also limits the last tile: with a step of 4 seconds, a clip of 10 seconds has only
  // 2 left at second 8.
  const { id, name, duration, moments } = clip;
  // The recommended unit that covers this second, if there is one; it gives the tile its mark and
  // the range in its label.
  const unit = recommendedUnitAt(qualityUnitsOfFile(qualityReview?.units ?? [], clip), second);
  const range = unit && [unit.start, unit.end].map(formatMinutesSeconds).join('–');
  return (
    <MomentTile
      clip={clip}
      second={second}
      length={Math.min(momentStepSeconds(duration), duration - second)}
      marked={moments?.includes(second) ?? false}
      delay={delay}
      data-quality-recommended={unit ? 'true' : undefined}
      aria-label={`${name} ${formatMinutesSeconds(second)}${range ? ` · Recommended range ${range}` : ''}`}
      onClick={() => pool.handleToggleMoment(id, second)}
      onHover={pool.onTileHover}
    />
  );
};

interface Props {
  clip: PoolClip;
  /** The places that are near: 0 is the tile that closes the others. */
  from: number;
  /**
   * Exclusive. From 0 to 4 gives the closing tile and moments 0 to 2 at places 1 to 3; from 5 to 8
   * gives moments 4 to 6 at places 5 to 7.
   */
  to: number;
  qualityReview?: QualityReview | null;
  pool: Pool;
}

/** The moments of a long clip, each to be marked by itself. */
export const ClipMomentTiles = memo(({ clip, from, to, qualityReview, pool }: Props) => (
  <>
    {from === 0 && to > 0 && (
      <CloseMomentsTile name={clip.name} onClose={() => pool.onToggleMomentsOpen(clip.id)} />
    )}
    {momentStarts(clip)
      .slice(Math.max(0, from - 1), Math.max(0, to - 1))
      .map((second, index) => (
        <PoolMomentTile
          key={second}
          clip={clip}
          second={second}
          place={Math.max(1, from) + index}
          qualityReview={qualityReview}
          pool={pool}
        />
      ))}
  </>
));
