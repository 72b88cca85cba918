import type { VideoSlice } from '../../../common/films/timeline-slices.ts';
import { isOnClip, markersBetweenClips, type TimelineMarker } from '../slices/timeline-markers.ts';
import { tag } from './parts.ts';

const COLOUR = tag('alpha', 255) + tag('red', 14) + tag('green', 165) + tag('blue', 233);

export const createMarkers = (markers: TimelineMarker[], fps: number) => {
  const markerXml = ({ start, end, name }: TimelineMarker): string => {
    const [from, to] = [start, end].map((time) => Math.round(time * fps)) as [number, number];
    return tag('marker', tag('name', name), tag('in', from), tag('out', to), tag('color', COLOUR));
  };
  return {
    /** On a clip, where a marker moves with it and counts in its source's frames. */
    onClip: (slice: VideoSlice, input: number): string =>
      markers
        .filter((marker) => isOnClip(marker, slice))
        .map((marker) => {
          const shift = input / fps - slice.tlStart;
          const start = Math.max(marker.start, slice.tlStart) + shift;
          return markerXml({ ...marker, start, end: Math.min(marker.end, slice.tlEnd) + shift });
        })
        .join(''),
    onSequence: (slices: VideoSlice[]): string =>
      markersBetweenClips(markers, slices).map(markerXml).join(''),
  };
};
