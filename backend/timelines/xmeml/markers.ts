import type { VideoSlice } from '../../../common/films/timeline-slices.ts';
import { markersBetweenClips, type TimelineMarker } from '../slices/timeline-markers.ts';
import { framesAt } from '../timeline-frames.ts';
import { tag } from './parts.ts';

const COLOUR = tag('alpha', 255) + tag('red', 14) + tag('green', 165) + tag('blue', 233);

const markerXml = (name: string, from: number, to: number): string =>
  tag('marker', tag('name', name), tag('in', from), tag('out', to), tag('color', COLOUR));

export const createMarkers = (markers: TimelineMarker[], fps: number) => {
  const frames = framesAt(fps);
  return {
    /** On a clip, where a marker moves with it and counts in its source's frames. */
    onClip: ({ tlStart, tlEnd }: VideoSlice, input: number): string => {
      const start = frames(tlStart);
      return markers
        .map((marker) => {
          const from = Math.max(frames(marker.start), start);
          const to = Math.min(frames(marker.end), frames(tlEnd));
          // A moment that begins between two frames would leave an empty marker on the clip before it.
          return to > from ? markerXml(marker.name, from - start + input, to - start + input) : '';
        })
        .join('');
    },
    onSequence: (slices: VideoSlice[]): string =>
      markersBetweenClips(markers, slices)
        .map(({ name, start, end }) => markerXml(name, frames(start), frames(end)))
        .join(''),
  };
};
