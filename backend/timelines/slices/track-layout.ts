/*
 * Turns slices and lanes that are timed in seconds into numbered clips on picture and sound
 * tracks. Pictures have their seams closed first, then every piece is put on a frame, held against
 * its source and dropped if no frame remains. One counter numbers pictures before sounds, so the
 * order of these steps decides the numbers. The finished layout can then be searched for pictures
 * and camera sound that belong together.
 */
import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { withinSource } from '../sources/within-source.ts';
import { framesAt } from '../timeline-frames.ts';
import { packAudioTracks } from './audio-tracks.ts';
import { beginOnFrame, closeSeams } from './seams.ts';

/** A film's pieces as an editor has them: clips on tracks, in frames of the timeline. */

interface Clip {
  /** Counted from 1 over the whole timeline, in the order in which clips are written. */
  number: number;
  start: number;
  end: number;
  /** Both counted from 1. */
  trackIndex: number;
  clipIndex: number;
}

export interface PictureClip extends Clip {
  kind: 'video';
  piece: VideoSlice;
}

export interface SoundClip extends Clip {
  kind: 'audio';
  piece: AudioLane;
  /** Of its source, counted from 1. */
  channel: number;
  /** One half of a stereo pair. */
  isStereo: boolean;
}

export interface SoundTrack {
  clips: SoundClip[];
  isMuted: boolean;
  name?: string;
  /** Which of how many tracks that carry the same lanes. */
  channel: number;
  channels: number;
}

export interface TrackLayout {
  pictureTracks: PictureClip[][];
  soundTracks: SoundTrack[];
}

export interface Pieces {
  videoSlices: VideoSlice[];
  audioLanes: AudioLane[];
}

export const layOutTracks = (
  { videoSlices, audioLanes }: Pieces,
  media: ReadonlyMap<string, ExportMedia>,
  fps: number,
): TrackLayout => {
  const frames = framesAt(fps);
  let number = 0;
  const place = <Piece extends VideoSlice | AudioLane>(wanted: Piece) => {
    // The start must be on its frame before the piece is held against its source, and the frames
    // are counted from the piece that comes back, not from the wanted one.
    const piece = withinSource(beginOnFrame(wanted, fps), media.get(wanted.file), fps);
    return { piece, start: frames(piece.tlStart), end: frames(piece.tlEnd) };
  };
  // Runs before clips are numbered, so a piece without a frame leaves no hole in the numbers.
  const isShown = ({ start, end }: { start: number; end: number }) => end > start;

  const trackOf = ({ videoTrack = 0 }: VideoSlice) => videoTrack;
  const usedTracks = [...new Set(videoSlices.map(trackOf))];
  // Tracks between used ones stay as empty arrays, so that an index is still the slice's own track
  // number. Without slices there is one empty track.
  const pictureTracks: PictureClip[][] = Array.from(
    { length: Math.max(0, ...usedTracks) + 1 },
    () => [],
  );
  const places = videoSlices.map((piece) => ({
    piece,
    track: trackOf(piece),
    at: frames(piece.tlStart),
    end: frames(piece.tlEnd),
  }));
  // Needs all pictures at once, since a piece's end can depend on its neighbour's start.
  const joined = closeSeams(places);
  for (const track of usedTracks) {
    pictureTracks[track] = joined
      .filter((each) => each.track === track)
      .sort((a, b) => a.at - b.at)
      .map(({ piece, end }) => place({ ...piece, tlEnd: end / fps }))
      .filter(isShown)
      .map((clip, index) => ({
        ...clip,
        kind: 'video',
        number: ++number,
        trackIndex: track + 1,
        clipIndex: index + 1,
      }));
  }

  const channelsOf = ({ file }: AudioLane) => media.get(file)?.channels ?? 1;
  // Goes on across groups of lanes: a stereo group takes tracks 1 and 2, and the next group begins
  // at 3.
  let trackIndex = 0;
  const soundTracks = packAudioTracks(audioLanes, frames).flatMap((lanes) => {
    const channels = Math.max(1, ...lanes.map(channelsOf));
    return Array.from({ length: channels }, (_, channel): SoundTrack => {
      trackIndex++;
      // A lane is left out of tracks beyond its own channels: mono beside stereo lies in the first
      // track only.
      const heard = lanes.filter((lane) => channelsOf(lane) > channel);
      return {
        clips: heard
          .map(place)
          .filter(isShown)
          .map((clip, index) => ({
            ...{ ...clip, kind: 'audio', number: ++number, trackIndex, clipIndex: index + 1 },
            ...{ channel: channel + 1, isStereo: channels === 2 },
          })),
        isMuted: lanes.every(({ muted }) => muted),
        name: lanes[0]?.trackRole,
        channel,
        channels,
      };
    });
  });
  return { pictureTracks, soundTracks };
};

export type AnyClip = PictureClip | SoundClip;

/** The clips that an editor moves together: a picture with the camera's own sound. */
export const linkedClips = ({
  pictureTracks,
  soundTracks,
}: TrackLayout): Map<AnyClip, AnyClip[]> => {
  // A muted lane counts here as the camera's own sound; songs that are heard are never linked.
  const sounds = soundTracks.flatMap(({ clips }) => clips).filter(({ piece }) => piece.muted);
  const groups = new Map<string, AnyClip[]>();
  for (const clip of [...pictureTracks.flat(), ...sounds]) {
    const { piece, start, end } = clip;
    // Compared after placing, so both must agree in file, frames and source start to the last
    // digit.
    const key = JSON.stringify([piece.file, start, end, piece.srcIn]);
    groups.set(key, [...(groups.get(key) ?? []), clip]);
  }
  const linked = new Map<AnyClip, AnyClip[]>();
  for (const clips of groups.values()) {
    // Two sound channels without a picture are no group. A picture with stereo sound gives three
    // clips, each of which maps to the same array.
    if (new Set(clips.map(({ kind }) => kind)).size < 2) continue;
    for (const clip of clips) linked.set(clip, clips);
  }
  return linked;
};
