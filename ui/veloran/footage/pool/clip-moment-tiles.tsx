import './clip-moment-tiles.css';
import { ChevronDown } from 'lucide-react';
import { memo, useState } from 'react';
import type { QualityReview } from '../../../../common/films/footage-scan.ts';
import { momentStepSeconds } from '../../../film/model/moment-policy.ts';
import { qualityUnitsOfFile, recommendedUnitAt } from '../../../film/model/quality-review.ts';
import { PosterTile } from '../../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import type { PoolClip } from './clips.ts';
import { momentStarts } from './grid-layout.ts';
import type { Pool } from './pool.ts';
import { ScrubPreview, usePointer } from './scrub-preview.tsx';

interface TileProps {
  clip: PoolClip;
  second: number;
  /** Among the clip's tiles. */
  place: number;
  qualityReview?: QualityReview | null;
  pool: Pool;
}

const MomentTile = ({ clip, second, place, qualityReview, pool }: TileProps) => {
  const { pointerX, isOver, onPointerMove, onPointerLeave } = usePointer();
  const [animationDelay] = useState(() => pool.tileDelay(clip.id, place));
  const { id, path, name, duration, moments } = clip;
  const marked = moments?.includes(second) ?? false;
  const unit = recommendedUnitAt(qualityUnitsOfFile(qualityReview?.units ?? [], clip), second);
  const range = unit && [unit.start, unit.end].map(formatMinutesSeconds).join('–');
  return (
    <button
      type="button"
      className={`mp-moment ${marked ? 'is-marked' : ''}`}
      data-new={animationDelay !== undefined}
      style={animationDelay === undefined ? undefined : { animationDelay: `${animationDelay}ms` }}
      data-quality-recommended={unit ? 'true' : undefined}
      title={marked ? 'Unmark this moment' : 'Mark this moment'}
      aria-label={`${name} ${formatMinutesSeconds(second)}${range ? ` · Recommended range ${range}` : ''}`}
      aria-pressed={marked}
      onClick={() => pool.handleToggleMoment(id, second)}
      onPointerEnter={() => pool.onTileHover(path)}
      onPointerMove={onPointerMove}
      onPointerLeave={() => {
        onPointerLeave();
        pool.onTileHover(null);
      }}
    >
      <PosterTile path={path} clipId={`${id}@${second}`} at={second + 1} lazy />
      {isOver && (
        <ScrubPreview
          path={path}
          duration={duration}
          pointerX={pointerX}
          start={second}
          length={Math.min(momentStepSeconds(duration), duration - second)}
        />
      )}
      <span>{formatMinutesSeconds(second)}</span>
      {marked && <i>★</i>}
    </button>
  );
};

interface Props {
  clip: PoolClip;
  /** The places that are near: 0 is the tile that closes the others. */
  from: number;
  to: number;
  qualityReview?: QualityReview | null;
  pool: Pool;
}

/** The moments of a long clip, each to be marked by itself. */
export const ClipMomentTiles = memo(({ clip, from, to, qualityReview, pool }: Props) => (
  <>
    {from === 0 && to > 0 && (
      <button
        type="button"
        className="mp-moment-close"
        onClick={() => pool.onToggleMomentsOpen(clip.id)}
      >
        <span>
          <ChevronDown aria-hidden="true" /> close
        </span>
        <small>{clip.name}</small>
      </button>
    )}
    {momentStarts(clip)
      .slice(Math.max(0, from - 1), Math.max(0, to - 1))
      .map((second, index) => (
        <MomentTile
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
