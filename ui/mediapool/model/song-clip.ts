import { clamp } from '../../shared/clamp.ts';

/** A song as it lies on the timeline of a media-pool film; all times in seconds. */
export interface SongTimelineClip {
  path: string;
  /** Of the whole file. */
  duration: number;
  startTime: number;
  trimStart: number;
  trimEnd: number;
  fadeIn: number;
  fadeOut: number;
}

/** As the project tells it; what it does not know yet is null. */
type ToldSong = { [Member in keyof SongTimelineClip]?: SongTimelineClip[Member] | null };

export const MIN_SONG_CLIP_SECONDS = 0.5;
/** Of the clip that it belongs to. */
export const MAX_FADE_SHARE = 0.5;
export const MIN_TIMELINE_SECONDS = 900;
/** Room behind the last song. */
export const TIMELINE_TAIL_SECONDS = 60;

const UNKNOWN_SECONDS = 60;
const UNKNOWN_END_SECONDS = 999;

export const normalizeTimelineClip = (song: ToldSong | null): SongTimelineClip | null => {
  if (!song?.path) return null;
  const duration = song.duration ?? song.trimEnd ?? UNKNOWN_SECONDS;
  const trimStart = song.trimStart ?? 0;
  const end = song.trimEnd || duration;
  return {
    path: song.path,
    duration,
    startTime: song.startTime ?? 0,
    trimStart,
    trimEnd: Math.max(trimStart + MIN_SONG_CLIP_SECONDS, end),
    fadeIn: song.fadeIn ?? 0,
    fadeOut: song.fadeOut ?? 0,
  };
};

export const timelineClipLength = (clip: SongTimelineClip | null): number =>
  clip ? Math.max(0, clip.trimEnd - clip.trimStart) : 0;

export const timelineClipEnd = (clip: SongTimelineClip | null): number =>
  clip ? clip.startTime + timelineClipLength(clip) : 0;

export type SongClips = (SongTimelineClip | null)[];

export const musicEnd = (clips: SongClips): number => Math.max(0, ...clips.map(timelineClipEnd));

/** What the timeline shows: never less than a quarter of an hour. */
export const timelineSpan = (clips: SongClips): number =>
  Math.max(MIN_TIMELINE_SECONDS, musicEnd(clips) + TIMELINE_TAIL_SECONDS);

/** Beyond the music, so that its end can be seen and taken. */
const ROOM_BEHIND = 1.1;

/** What is seen of the timeline at first: the music, not the room that it could have. */
export const musicInSight = (clips: SongClips): number =>
  Math.min(timelineSpan(clips), musicEnd(clips) * ROOM_BEHIND || timelineSpan(clips));

/** Where playing stops. */
export const playbackEnd = (clips: SongClips): number => musicEnd(clips) || timelineSpan(clips);

export type ClipPart = 'body' | 'trim-start' | 'trim-end' | 'fade-in' | 'fade-out';

/** How far a drag went, on a timeline of this span. */
interface Shift {
  by: number;
  span: number;
}

const trimmedStart = (clip: SongTimelineClip, { by, span }: Shift): SongTimelineClip => {
  const latest = clip.trimEnd - MIN_SONG_CLIP_SECONDS;
  const trimStart = clamp(clip.trimStart + by, 0, Math.max(0, latest));
  const trimmed = { ...clip, trimStart };
  // What is heard stays where it was, as far as the timeline's beginning lets it.
  const startTime = clip.startTime + trimStart - clip.trimStart;
  return { ...trimmed, startTime: clamp(startTime, 0, span - timelineClipLength(trimmed)) };
};

/** The clip after a drag of one of its parts, from how it was when the drag began. */
export const dragClip = (
  clip: SongTimelineClip,
  part: ClipPart,
  { by, span }: Shift,
): SongTimelineClip => {
  const length = timelineClipLength(clip);
  const longestFade = length * MAX_FADE_SHARE;
  switch (part) {
    case 'body':
      return { ...clip, startTime: clamp(clip.startTime + by, 0, span - length) };
    case 'trim-start':
      return trimmedStart(clip, { by, span });
    case 'trim-end': {
      const latest = clip.duration || UNKNOWN_END_SECONDS;
      const least = clip.trimStart + MIN_SONG_CLIP_SECONDS;
      return { ...clip, trimEnd: clamp(clip.trimEnd + by, least, latest) };
    }
    case 'fade-in':
      return { ...clip, fadeIn: clamp(clip.fadeIn + by, 0, longestFade) };
    case 'fade-out':
      return { ...clip, fadeOut: clamp(clip.fadeOut - by, 0, longestFade) };
  }
};

/** Moves clips together: where one has no more room, all stop. */
export const moveTogether = (
  clips: SongTimelineClip[],
  { by, span }: Shift,
): SongTimelineClip[] => {
  const back = Math.max(...clips.map(({ startTime }) => -startTime));
  const on = Math.min(...clips.map((clip) => span - timelineClipEnd(clip)));
  const shift = clamp(by, back, on);
  return clips.map((clip) => ({ ...clip, startTime: clip.startTime + shift }));
};
