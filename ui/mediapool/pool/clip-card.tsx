/*
 * Wraps the shared clip card for the media pool and adds dragging to reorder. A drag lives in the
 * pool's view as the card that is dragged, the card below the pointer and the side of it; the
 * cards update it as the pointer passes, and the drop lets the pool act on it. Clicks, removal and
 * moments go straight to the pool by the clip's id.
 */
import { type DragEvent, memo } from 'react';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { ClipCard } from '../../media/tiles/clip-card.tsx';
import { hasMoments } from '../model/moments.ts';
import { setDragStack } from './drag-stack.ts';
import type { CardDrag, Pool } from './pool.ts';

interface Props {
  clip: MediaPoolClip;
  index: number;
  offline: boolean;
  tagColor?: string;
  selected: boolean;
  open: boolean;
  dragged: boolean;
  /** The half that a drop would take, while another card is above this one. */
  dropSide?: CardDrag['side'];
  pool: Pool;
}

/**
 * A card from 100 to 300 px gives left at 199 and right from 200 on.
 */
const sideOf = ({ clientX, currentTarget }: DragEvent<HTMLElement>): CardDrag['side'] => {
  const { left, width } = currentTarget.getBoundingClientRect();
  return clientX < left + width / 2 ? 'left' : 'right';
};

/** Drawn anew only when something about its own clip changes. */
export const MediaPoolClipCard = memo((props: Props) => {
  // These are held back from the spread, because the card below gets them under other names or
  // only on a condition.
  const { open, dragged, dropSide, pool, ...shown } = props;
  const { clip } = shown;
  const { view } = pool;

  // Also called by the first pointer move after a drag, as browsers send none while one lasts.
  // Running twice does no harm.
  const end = () => view.setState({ drag: null });
  const begin = (event: DragEvent<HTMLElement>) => {
    const { selected } = view.getState();
    event.dataTransfer.effectAllowed = 'move';
    event.dataTransfer.setData('text/plain', clip.name);
    // The count is shown only if the dragged card is itself part of a selection of several.
    if (selected.size > 1 && selected.has(clip.id)) setDragStack(event, selected.size);
    view.setState({ drag: { id: clip.id, over: null, side: 'left' } });
    // The end of its drag does not reach a card that was scrolled out of sight meanwhile.
    window.addEventListener('pointermove', end, { once: true });
  };
  const enter = (event: DragEvent<HTMLElement>) => {
    const { drag } = view.getState();
    // Without a drag begun on one of these cards, the event is left alone and the card accepts no
    // drop.
    if (!drag) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    const side = sideOf(event);
    // The event repeats even while the pointer rests, so the view changes only with a new card or
    // side.
    if (drag.over !== clip.id || drag.side !== side)
      view.setState({ drag: { ...drag, over: clip.id, side } });
  };

  return (
    <ClipCard
      {...shown}
      open={hasMoments(clip) ? open : undefined}
      draggable
      data-dragged={dragged}
      data-drop={dropSide}
      onClick={(event) => pool.press(clip.id, event)}
      onToggleMoments={() => pool.toggleMoments(clip.id)}
      onRemove={() => pool.removeClip(clip.id)}
      onDragStart={begin}
      onDragOver={enter}
      onDrop={(event) => {
        event.preventDefault();
        pool.dropCard();
      }}
      onDragEnd={end}
    />
  );
});
