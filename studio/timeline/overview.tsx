/*
 * Shows the film shrunk to one strip, with a frame over the part in view. Frame reads the sight's
 * `seen` store by itself, so that scrolling does not render the strip and its paths again. A press
 * goes the other way: its share of the strip's width becomes a time, `sight.look` scrolls the
 * timeline there, and the frame follows once `seen` changes.
 */
import type { PointerEvent as Press } from 'react';
import { useStore } from 'zustand';
import { followPointer } from '../../ui/kit/follow-pointer.ts';
import { clamp } from '../../ui/shared/clamp.ts';
import { useStudioState } from '../context.ts';
import { clipSpans, type StudioEdit } from '../model/edit.ts';
import { LABEL_WIDTH } from '../model/timeline.ts';
import { laidLength } from './sight.ts';
import type { Timeline } from './timeline.ts';

interface Props {
  timeline: Timeline;
  edit: StudioEdit;
}

/**
 * Clamped, since the timeline also scrolls over the empty tail behind the film.
 */
const percent = (share: number): string => `${clamp(share, 0, 1) * 100}%`;

const Frame = ({ timeline, edit }: Props) => {
  const zoom = useStudioState((state) => state.zoom);
  const { scrollLeft, width } = useStore(timeline.sight.seen);
  const pixels = laidLength(edit) * zoom;
  const from = scrollLeft / pixels;
  // The labels take LABEL_WIDTH of what is seen. On 600 pixels of film, a view from 150 to 450
  // gives 25% at both sides.
  const to = (scrollLeft + width - LABEL_WIDTH) / pixels;
  return <b style={{ left: percent(from), right: percent(1 - to) }} />;
};

/** The whole film in little: a frame marks what the timeline shows, and is dragged over it. */
export const Overview = ({ timeline, edit }: Props) => {
  const selectedId = useStudioState((state) => state.selectedId);
  const length = laidLength(edit);
  const spans = clipSpans(edit);
  const selected = spans.find(({ clip }) => clip.id === selectedId);

  const drag = (press: Press<HTMLElement>) => {
    const { left, width } = press.currentTarget.getBoundingClientRect();
    // Moves only note the place; `look` reads the latest one when it is drawn or dropped.
    let { clientX } = press;
    const look = () => timeline.sight.look(clamp((clientX - left) / width, 0, 1) * length);
    look();
    const move = (event: PointerEvent) => {
      clientX = event.clientX;
    };
    followPointer(press, { move, draw: look, drop: look });
  };

  return (
    <div className="studio-overview" aria-hidden="true">
      <div onPointerDown={drag}>
        <svg viewBox={`0 0 ${length} 1`} preserveAspectRatio="none" aria-hidden="true">
          <path className="studio-overview-film" d={`M0 .5H${spans.at(-1)?.end ?? 0}`} />
          {selected && (
            <path
              className="studio-overview-selected"
              d={`M${selected.start} .5H${selected.end}`}
            />
          )}
          <path
            className="studio-overview-cuts"
            d={spans.map(({ end }) => `M${end.toFixed(3)} 0V1`).join('')}
          />
        </svg>
        <Frame timeline={timeline} edit={edit} />
      </div>
    </div>
  );
};
