import type { VideoSlice } from '../../../common/films/timeline-slices.ts';
import { tag } from './parts.ts';

/** A moment to look at, in seconds of the timeline. */
export interface TimelineMarker {
  start: number;
  end: number;
  name: string;
}

const COLOUR = tag('alpha', 255) + tag('red', 14) + tag('green', 165) + tag('blue', 233);

const isOn = ({ start, end }: TimelineMarker, { tlStart, tlEnd }: VideoSlice): boolean =>
  start < tlEnd && end > tlStart;

export const createMarkers = (markers: TimelineMarker[], fps: number) => {
  const markerXml = ({ start, end, name }: TimelineMarker): string => {
    const [from, to] = [start, end].map((time) => Math.round(time * fps)) as [number, number];
    return tag('marker', tag('name', name), tag('in', from), tag('out', to), tag('color', COLOUR));
  };
  return {
    /** On a clip, where a marker moves with it and counts in its source's frames. */
    onClip: (slice: VideoSlice, input: number): string =>
      markers
        .filter((marker) => isOn(marker, slice))
        .map((marker) => {
          const shift = input / fps - slice.tlStart;
          const start = Math.max(marker.start, slice.tlStart) + shift;
          return markerXml({ ...marker, start, end: Math.min(marker.end, slice.tlEnd) + shift });
        })
        .join(''),
    /** Where no clip lies. */
    onSequence: (slices: VideoSlice[]): string =>
      markers
        .filter((marker) => !slices.some((slice) => isOn(marker, slice)))
        .map(markerXml)
        .join(''),
  };
};
