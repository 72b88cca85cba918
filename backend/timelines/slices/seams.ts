import type { AudioLane } from '../../../common/films/timeline-slices.ts';
import { framesAt } from '../timeline-frames.ts';

/**
 * Lets a piece begin with the timeline's nearest frame, where its source has come that much further:
 * cut between two frames, it would else be seen and heard half a frame off.
 */
export const beginOnFrame = <Piece extends Pick<AudioLane, 'tlStart' | 'srcIn' | 'speed'>>(
  piece: Piece,
  fps: number,
): Piece => {
  const { tlStart, srcIn, speed = 1 } = piece;
  const start = framesAt(fps)(tlStart) / fps;
  return { ...piece, tlStart: start, srcIn: Math.max(0, srcIn + (start - tlStart) * speed) };
};

/** Where a piece lies on its track, in frames of the timeline. */
export interface TrackPlace {
  track: number;
  at: number;
  end: number;
}

/**
 * Chapters are cut on their sources' clocks, such as 50 frames a second. Where two pieces of a track
 * meet off the timeline's frames, the first ends where the second begins: no frame stays black, and
 * none is taken twice.
 */
export const closeSeams = <Place extends TrackPlace>(places: Place[]): Place[] => {
  const ordered = places.toSorted((a, b) => a.track - b.track || a.at - b.at);
  const next = new Map(ordered.map((place, index) => [place, ordered[index + 1]]));
  return places.map((place) => {
    const following = next.get(place);
    const isSeam = following?.track === place.track && Math.abs(following.at - place.end) === 1;
    return isSeam ? { ...place, end: following.at } : place;
  });
};
