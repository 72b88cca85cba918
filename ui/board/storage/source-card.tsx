import { memo, type PointerEvent, useLayoutEffect, useRef } from 'react';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { shareOf } from '../canvas/shot-tile.tsx';
import { useBoard } from '../context.ts';
import { middleOf, type ShotPicture } from '../model/shot-picture.ts';
import type { StorageItem } from '../model/storage/items.ts';

interface Props extends ShotPicture {
  item: StorageItem;
  selected: boolean;
  offline: boolean;
  /** Of the section that uses it. */
  color?: string;
}

const noteOf = ({ usedIn }: StorageItem, offline: boolean): string => {
  if (offline) return ' · Original file is offline — connect the drive';
  return usedIn ? ' · Already included' : '';
};

/** A card has a canvas as long as its clip plays on it. */
const isPlaying = (card: HTMLElement): boolean => card.querySelector('canvas') !== null;

/** Of a clip, which stands for it. */
const MIDDLE = 0.5;

/** One clip in Storage, or a whole file; under the pointer it plays like any shot. */
export const StorageSourceCard = memo((props: Props) => {
  const { item, selected, offline, color, path, name, start, span, rotation } = props;
  const { preview } = useBoard();
  const { id, file, clip, usedIn, isFree } = item;
  const at = middleOf(props);
  const card = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    const tile = card.current as HTMLButtonElement;
    return () => {
      // No pointer leaves what is taken from under it, and no key is heard there any more.
      if (isPlaying(tile)) preview.leave();
      if (tile.matches(':focus'))
        tile.closest<HTMLElement>('[role="dialog"]')?.focus({ preventScroll: true });
    };
  }, [preview]);
  const follow = (event: PointerEvent<HTMLElement>, isEntered: boolean) => {
    if (event.buttons > 0) return;
    const share = shareOf(event);
    event.currentTarget.style.setProperty('--scrub', `${share * 100}%`);
    if (!isEntered) preview.move(share);
    else if (path && !offline)
      preview.enter({ path, name, start, span, rotation }, event.currentTarget, share);
  };
  const show = (tile: HTMLElement) => {
    // The pointer shows what it is over by itself.
    if (path && !offline && tile.matches(':focus-visible'))
      preview.enter({ path, name, start, span, rotation }, tile, MIDDLE);
  };
  const marks = [selected && 'is-selected', usedIn && 'is-used', offline && 'is-offline'];
  return (
    <button
      ref={card}
      type="button"
      className={['vel-broll-source', ...marks].filter(Boolean).join(' ')}
      data-storage-selection-id={id}
      data-storage-clip-id={clip && isFree ? id : undefined}
      data-storage-draggable={Boolean(clip && isFree)}
      data-broll-path={file.path}
      aria-pressed={selected}
      aria-disabled={!isFree}
      title={file.name + noteOf(item, offline)}
      style={color ? ({ '--section-color': color } as object) : undefined}
      onPointerEnter={(event) => follow(event, true)}
      onPointerMove={(event) => follow(event, false)}
      onPointerLeave={preview.leave}
      onFocus={({ currentTarget }) => show(currentTarget)}
      onBlur={({ currentTarget }) => isPlaying(currentTarget) && preview.leave()}
    >
      <PosterTile
        key={`${offline}`}
        {...{ path, at, rotation }}
        clipId={`broll:${file.path}@${at}`}
        lazy
      />
      <span className="vel-broll-name">{file.name}</span>
      {!clip && file.duration ? <time>{formatMinutesSeconds(file.duration)}</time> : null}
      {offline && <span className="vel-offlinebadge">Offline</span>}
    </button>
  );
});
