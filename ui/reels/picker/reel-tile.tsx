/*
 * Draws one tile of the picker's grid as a button, in one of three roles taken from the tile
 * itself. A tile that closes a clip folds it up, one with a key picks or unpicks its shot, and one
 * without a key opens its clip. The picture shows a poster, with a scrub preview added only while
 * the pointer is over it.
 */
import './reel-tile.css';
import { memo } from 'react';
import { ScrubPreview, usePointer } from '../../media/tiles/scrub-preview.tsx';
import { countParts, formatReelTime, type ReelTile as Tile } from '../model/picks.ts';
import { ReelPoster } from '../reel-poster.tsx';
import type { Picker } from './picker.ts';

interface Props {
  tile: Tile;
  /** Its number among the picks, from 1; 0: it is not picked. */
  place: number;
  /**
   * Just the two actions a tile calls. The object stays the same for one picker, so with memo a
   * new pick renders only the tiles whose place changed.
   */
  picker: Pick<Picker, 'toggle' | 'expand'>;
}

/** Of a long clip that is closed. */
const openingOf = ({ clip }: Tile): string =>
  `▸ ${formatReelTime(clip.duration ?? 0)} — open ${countParts(clip)} tiles`;

const Picture = ({ tile, place }: Pick<Props, 'tile' | 'place'>) => {
  const { clip, posterAt, start, seconds, toggles } = tile;
  const { path, duration } = clip;
  // The handlers left in pointing go onto the picture's frame, so the preview follows the pointer
  // there and not over the label.
  const { pointerX, isOver, ...pointing } = usePointer();
  return (
    <span className="reel-picture" {...pointing}>
      <ReelPoster path={path} clipId={`${clip.id}@${posterAt}`} at={posterAt} lazy isWhole />
      {isOver && (
        <ScrubPreview
          {...{ path, pointerX, start }}
          duration={duration ?? 0}
          length={seconds ?? undefined}
        />
      )}
      {place > 0 && <b>{place}</b>}
      {toggles && <em>{openingOf(tile)}</em>}
    </span>
  );
};

/** A shot to be picked, or the way into a long clip and out of it. */
export const ReelTile = memo(({ tile, place, picker }: Props) => {
  const { clip, key, toggles, label } = tile;
  if (toggles === 'close')
    return (
      <button type="button" className="reel-tile" onClick={() => picker.expand(clip.id, false)}>
        <span className="reel-picture reel-close">
          ▾ close
          <br />
          <small>{clip.name}</small>
        </span>
        <span>{label}</span>
      </button>
    );
  // Only a tile with a key is a toggle, so others leave out aria-pressed. An opening tile says
  // aria-expanded false; for a plain shot the expression is undefined and the attribute is absent.
  return (
    <button
      type="button"
      className="reel-tile"
      title={clip.name}
      aria-pressed={key ? place > 0 : undefined}
      aria-expanded={toggles && false}
      onClick={() => (key ? picker.toggle(key) : picker.expand(clip.id, true))}
    >
      <Picture tile={tile} place={place} />
      <span>{label}</span>
    </button>
  );
});
