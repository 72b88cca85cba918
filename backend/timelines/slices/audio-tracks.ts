import { type AudioLane, ROLES } from '../../../common/films/timeline-slices.ts';
import { framesAt, type ToFrames } from '../timeline-frames.ts';

/** Each lane goes on the first track that is free by then; one shorter than a frame on none. */
const pack = (lanes: AudioLane[], frames: ToFrames): AudioLane[][] => {
  const tracks: AudioLane[][] = [];
  for (const lane of lanes.toSorted((a, b) => a.tlStart - b.tlStart)) {
    const start = frames(lane.tlStart);
    if (frames(lane.tlEnd) <= start) continue;
    const free = tracks.find((track) => frames(track.at(-1)?.tlEnd ?? 0) <= start);
    if (free) free.push(lane);
    else tracks.push([lane]);
  }
  return tracks;
};

/** Each role on tracks of its own. */
export const editorialAudioTracks = (lanes: AudioLane[], fps = 25): AudioLane[][] =>
  ROLES.flatMap((role) =>
    pack(
      lanes.filter(({ trackRole }) => trackRole === role),
      framesAt(fps),
    ),
  );

/** Beds, which are quieter, lie below what is heard over them. */
const packByLevel = (lanes: AudioLane[], frames: ToFrames): AudioLane[][] => {
  const isBed = ({ gainDb = 0 }: AudioLane) => gainDb < 0;
  return [
    ...pack(
      lanes.filter((lane) => !isBed(lane)),
      frames,
    ),
    ...pack(lanes.filter(isBed), frames),
  ];
};

export const packAudioTracks = (lanes: AudioLane[], frames: ToFrames): AudioLane[][] => {
  if (lanes.some(({ trackRole }) => trackRole)) return editorialAudioTracks(lanes);
  if (lanes.every(({ audioGroup }) => audioGroup === undefined)) return packByLevel(lanes, frames);
  return [0, 1].flatMap((group) =>
    packByLevel(
      lanes.filter(({ audioGroup }) => audioGroup === group),
      frames,
    ),
  );
};
