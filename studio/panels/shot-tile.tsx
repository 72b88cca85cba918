/*
 * Shows one shot as a tile with its poster, its length, a mark when the film uses it, and buttons
 * to pick and to add it. A poster may hold several pictures in a row: once loaded, its size tells
 * how many, and the pointer's place on the tile chooses the one that is seen. When the pointer
 * leaves, the first returns.
 */
import { Plus } from 'lucide-react';
import { type PointerEvent as Move, memo, useState } from 'react';
import { usePoster } from '../../ui/media/posters/use-poster.ts';
import { clamp } from '../../ui/shared/clamp.ts';
import { usePosterPath } from '../context.ts';
import { formatShotDuration } from '../model/labels.ts';
import { framesInPoster, type StudioShot } from '../model/shots.ts';

interface Props {
  shot: StudioShot;
  inFilm: boolean;
  previewed: boolean;
  /** What a click does. */
  action: string;
  onPick: (shot: StudioShot) => void;
  onAdd: (shot: StudioShot) => void;
}

/** A poster of several pictures side by side shows them as the pointer crosses it. */
const useStrip = () => {
  // Until the image has loaded it counts as one picture, so the pointer moves nothing.
  const [frames, setFrames] = useState(1);
  const [frame, setFrame] = useState(0);
  // The percentage of translate is of the strip's own width. With 4 pictures it is 400% wide, and
  // picture 2 moves it by -50%, which is two tiles.
  return {
    style: { width: `${frames * 100}%`, translate: `${(-100 * frame) / frames}%` },
    measure: ({ naturalWidth, naturalHeight }: HTMLImageElement) =>
      setFrames(framesInPoster(naturalWidth, naturalHeight)),
    follow: ({ clientX, currentTarget }: Move<HTMLElement>) => {
      const { left, width } = currentTarget.getBoundingClientRect();
      // At 130 of 200 pixels with 4 pictures, 2.6 gives picture 2. The right edge itself would
      // give 4 and is held at 3.
      setFrame(clamp(Math.floor(((clientX - left) / width) * frames), 0, frames - 1));
    },
    rest: () => setFrame(0),
  };
};

/**
 * Memo spares a tile while its props stay the same, which needs handlers that are not made anew at
 * each render.
 */
export const ShotTile = memo(({ shot, inFilm, previewed, action, onPick, onAdd }: Props) => {
  const { path, name, duration } = shot;
  const { element, url } = usePoster({ path: usePosterPath(path), clipId: path, lazy: true });
  const strip = useStrip();
  return (
    <div
      ref={element}
      className="studio-shot"
      title={name}
      data-previewed={previewed}
      onPointerMove={strip.follow}
      onPointerLeave={strip.rest}
    >
      {url && (
        <img
          src={url}
          alt=""
          draggable={false}
          style={strip.style}
          onLoad={(event) => strip.measure(event.currentTarget)}
        />
      )}
      {inFilm && <i />}
      {duration > 0 && <span>{formatShotDuration(duration)}</span>}
      <button type="button" aria-label={`${action} ${name}`} onClick={() => onPick(shot)}>
        {action}
      </button>
      <button
        type="button"
        title="Add to the end of the film"
        aria-label={`Add ${name} to the end of the film`}
        onClick={() => onAdd(shot)}
      >
        <Plus aria-hidden="true" />
      </button>
    </div>
  );
});
