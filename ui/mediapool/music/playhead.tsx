import { useLayoutEffect, useRef } from 'react';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useDesk, usePlaying, useScale } from './desk.ts';
import { scrub } from './drags.ts';

/** The playhead is brought into sight so far from the edge that it left by. */
const INSIDE_PX = 48;

/** A line through what plays; it moves with each frame, and the timeline follows it out of sight. */
export const SongTimelinePlayhead = () => {
  const desk = useDesk();
  const { player, view } = desk;
  const head = useRef<HTMLDivElement>(null);
  const time = usePlaying((state) => Math.floor(state.time));
  const { span, width } = useScale();

  useLayoutEffect(() => {
    let last = player.now();
    return player.follow((seconds) => {
      const x = (seconds / span) * width;
      if (head.current) head.current.style.transform = `translateX(${x}px)`;
      if (seconds === last) return;
      last = seconds;
      const { scrollLeft, width: seen } = view.getState();
      if (x >= scrollLeft && x <= scrollLeft + seen) return;
      const area = head.current?.closest('.song-scroll');
      if (area) area.scrollLeft = x < scrollLeft ? x - INSIDE_PX : x - seen + INSIDE_PX;
    });
  }, [player, view, span, width]);

  return (
    <div
      ref={head}
      className="playhead song-playhead"
      role="slider"
      tabIndex={-1}
      aria-label="Playhead position"
      aria-valuemin={0}
      aria-valuemax={Math.floor(span)}
      aria-valuenow={time}
      aria-valuetext={formatMinutesSeconds(time)}
      title="Drag to seek"
      onPointerDown={(press) => scrub(desk, press)}
    />
  );
};
