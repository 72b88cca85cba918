import { memo, type PointerEvent as Press, useRef } from 'react';
import { usePoster } from '../../ui/media/posters/use-poster.ts';
import type { StudioClip } from '../model/edit.ts';
import { formatSpeed } from '../model/labels.ts';
import type { Timeline } from './timeline.ts';

interface Props {
  timeline: Timeline;
  clip: StudioClip;
  left: number;
  width: number;
  selected: boolean;
  offline: boolean;
  /** Pixels that a drag has carried it; null while none does. */
  carried: number | null;
}

const TELLS_SPEED = 0.001;

export const ClipBlock = memo(
  ({ timeline, clip, left, width, selected, offline, carried }: Props) => {
    const { id, file, name, speed } = clip;
    const { element, url } = usePoster({ path: file, clipId: file, at: Math.round(clip.in) });
    const last = useRef(url);
    // While its beginning is trimmed, the last picture stands until the next one is there.
    if (url) last.current = url;
    const poster = url ?? last.current;
    return (
      <div
        ref={element}
        className="studio-clip"
        data-clip={id}
        data-selected={selected}
        data-offline={offline}
        data-carried={carried !== null}
        style={{
          left,
          width,
          backgroundImage: poster ? `url(${JSON.stringify(poster)})` : undefined,
          transform: carried === null ? undefined : `translateX(${carried}px)`,
        }}
        title={name}
        onPointerDown={(press: Press) => timeline.pressClip(press, id)}
      >
        <span>{name}</span>
        {Math.abs(speed - 1) > TELLS_SPEED && <em>{formatSpeed(speed)}×</em>}
        <i onPointerDown={(press: Press) => timeline.pressEdge(press, id, 'start')} />
        <i onPointerDown={(press: Press) => timeline.pressEdge(press, id, 'end')} />
      </div>
    );
  },
);
