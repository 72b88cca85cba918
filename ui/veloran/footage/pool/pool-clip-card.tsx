/*
 * Wires one clip's card to the pool, turning presses, hovering and removal into calls with the
 * clip's id or the clip itself. The handlers are made inside the memo, so they do not count as
 * changed props.
 */
import { memo } from 'react';
import { ClipCard } from '../../../media/tiles/clip-card.tsx';
import type { PoolClip } from './clips.ts';
import { isLongClip } from './grid-layout.ts';
import type { Pool } from './pool.ts';

interface Props {
  clip: PoolClip;
  index: number;
  offline: boolean;
  tagColor?: string;
  selected: boolean;
  /**
   * Reaches the card only for a long clip that is not taken whole; otherwise the card gets
   * undefined, not false.
   */
  open: boolean;
  takesWhole: boolean;
  pool: Pool;
}

/** Drawn anew only for a clip that changed: nothing else about a card does. */
export const PoolClipCard = memo(({ open, takesWhole, pool, ...shown }: Props) => {
  const { clip } = shown;
  return (
    <ClipCard
      {...shown}
      open={isLongClip(clip) && !takesWhole ? open : undefined}
      onMouseEnter={() => pool.host().onClipPointed?.(clip)}
      onClick={(event) => pool.pressCard(clip.id, event)}
      onToggleMoments={() => pool.onToggleMomentsOpen(clip.id)}
      onRemove={() => pool.onRemoveClip(clip.id)}
    />
  );
});
