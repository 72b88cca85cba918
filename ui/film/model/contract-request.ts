import type { BeatMap } from '../../../common/films/songs.ts';

/** What the service is told of the music when it is asked for a cut map. */

/** The turns of the music: a section may begin there although a bar is under way. */
export const transitionAnchors = ({ segments }: BeatMap, duration: number): number[] =>
  segments.map(({ start }) => start).filter((start) => start > 1 && start < duration - 0.5);

export const contractRequestOf = (map: BeatMap, duration: number) => ({
  duration,
  bpm: map.bpm,
  beats: map.beats,
  downbeats: map.downbeats,
  musicRegions: map.music_regions,
});
