import type { MediaPoolFilm } from '../../common/projects/media-pool-project.ts';

/** The two songs of a media-pool film; older versions named their members differently. */

export type Track = 1 | 2;

export const SONG_MEMBERS = {
  1: {
    path: 'songPath',
    enabled: 'song1Enabled',
    trimStart: 'songTrimStart',
    trimEnd: 'songTrimEnd',
    duration: 'song1Duration',
    startTime: 'song1StartTime',
    fadeIn: 'song1FadeIn',
    fadeOut: 'song1FadeOut',
  },
  2: {
    path: 'song2Path',
    enabled: 'song2Enabled',
    trimStart: 'song2TrimStart',
    trimEnd: 'song2TrimEnd',
    duration: 'song2Duration',
    startTime: 'song2StartTime',
    fadeIn: 'song2FadeIn',
    fadeOut: 'song2FadeOut',
  },
} as const;

export const effectiveSong = (film: MediaPoolFilm, track: Track): string | null => {
  const { path, enabled } = SONG_MEMBERS[track];
  return film[enabled] ? film[path] : null;
};

const usedLength = (film: MediaPoolFilm, track: Track): number => {
  const { trimStart, trimEnd, duration } = SONG_MEMBERS[track];
  return (film[trimEnd] ?? film[duration] ?? 0) - film[trimStart];
};

/** Of the shorter song. */
const MOST_CROSSFADE = 0.9;

/** Cuts a crossfade down to what both songs have room for. */
export const withFittingCrossfade = (film: MediaPoolFilm): MediaPoolFilm => {
  if (!effectiveSong(film, 2)) return film;
  const shorter = Math.min(usedLength(film, 1), usedLength(film, 2));
  const longest = Math.max(0, shorter * MOST_CROSSFADE);
  return film.crossfadeDuration > longest ? { ...film, crossfadeDuration: longest } : film;
};
