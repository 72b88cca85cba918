/*
 * Draws songs, playhead and the part in sight as percentages of the whole, so that the strip needs
 * no scale of its own. A press on it seeks to the same share of the span.
 */
import { type PointerEvent, useLayoutEffect, useRef } from 'react';
import { clamp } from '../../shared/clamp.ts';
import { timelineClipLength } from '../model/song-clip.ts';
import { useDesk, useScale, useSongClips, useView } from './desk.ts';

const percent = (share: number): string => `${share * 100}%`;

/** The whole timeline in a strip, with what is seen of it. */
export const SongTimelineMinimap = () => {
  const { player } = useDesk();
  const { span, width } = useScale();
  const clips = useSongClips();
  const seen = useView((view) => view.width);
  const scrollLeft = useView((view) => view.scrollLeft);
  const head = useRef<HTMLElement>(null);

  // The playhead is moved by its style, without rendering the strip for each movement. At 30 of
  // 120 seconds it stands at 25%. A changed span needs a new follower, since the old one divides
  // by the former span.
  useLayoutEffect(
    () =>
      player.follow((time) => {
        if (head.current) head.current.style.left = percent(time / span);
      }),
    [player, span],
  );

  const seek = ({ clientX, currentTarget }: PointerEvent) => {
    const { left, width: strip } = currentTarget.getBoundingClientRect();
    // A press 75 px into a strip of 300 seeks to a quarter of the span.
    player.seek(clamp((clientX - left) / strip, 0, 1) * span);
  };
  return (
    <div className="song-minimap" title="Click to jump to position" onPointerDown={seek}>
      {seen < width - 1 && (
        <b style={{ left: percent(scrollLeft / width), width: percent(seen / width) }} />
      )}
      {clips.map(
        (clip, index) =>
          clip && (
            <span
              key={index === 0 ? 'first' : 'second'}
              data-track={index + 1}
              style={{
                left: percent(clip.startTime / span),
                width: percent(timelineClipLength(clip) / span),
              }}
            />
          ),
      )}
      <i ref={head} />
    </div>
  );
};
