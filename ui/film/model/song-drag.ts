import type { Song } from '../../../common/films/songs.ts';
import {
  MUSIC_TIMELINE_MAX_SECONDS,
  songFilmEnd,
  songTrimEnd,
  songUsedLength,
} from '../../media/playing/model/song-lengths.ts';
import { clamp } from '../../shared/clamp.ts';
import { nearestTime } from './cut-joins.ts';

/** What dragging a part of a song on the timeline makes of the songs; all times in seconds. */

export type SongPart = 'body' | 'start' | 'end' | 'fade-in' | 'fade-out' | 'volume';

export interface SongDrag {
  part: SongPart;
  /** The song's place in the list. */
  index: number;
  /** The songs that move with it, itself among them. */
  moved: number[];
  /** How far to the right; for the volume, how much of it upwards. */
  by: number;
}

/** What edges catch on, besides both ends of the timeline and the other songs. */
export interface Snapping {
  playhead: number;
  /** How near an edge must come. */
  reach: number;
}

export interface DraggedSongs {
  songs: Song[];
  /** Where an edge caught. */
  guide: number | null;
}

/** So much of a song stays at least. */
const SHORTEST_USE = 0.5;

const latestStart = (song: Song): number =>
  Math.max(0, MUSIC_TIMELINE_MAX_SECONDS - songUsedLength(song));

/** An edge of a song that a drag moves: its value in the song, and its time in the film. */
interface Edge {
  least: number;
  most: number;
  /** The value where the pointer is. */
  wanted: number;
  change: (value: number) => Song;
  timeOf: (song: Song) => number;
  /** The fade-out grows towards the start of the film. */
  backwards?: true;
}

const edgeOf = (song: Song, part: 'start' | 'end' | 'fade-in' | 'fade-out', by: number): Edge => {
  const { trimStart, startTime, fadeIn, fadeOut } = song;
  const trimEnd = songTrimEnd(song);
  const length = songUsedLength(song);
  switch (part) {
    case 'start':
      return {
        least: Math.max(0, trimEnd - MUSIC_TIMELINE_MAX_SECONDS),
        most: trimEnd - SHORTEST_USE,
        wanted: trimStart + by,
        change: (value) => ({
          ...song,
          trimStart: value,
          startTime: Math.max(0, startTime + value - trimStart),
        }),
        timeOf: (changed) => changed.startTime,
      };
    case 'end':
      return {
        least: trimStart + SHORTEST_USE,
        most: Math.min(song.duration, trimStart + MUSIC_TIMELINE_MAX_SECONDS),
        wanted: trimEnd + by,
        change: (value) => ({ ...song, trimEnd: value }),
        timeOf: songFilmEnd,
      };
    case 'fade-in':
      return {
        least: 0,
        most: length,
        wanted: fadeIn + by,
        change: (value) => ({ ...song, fadeIn: value }),
        timeOf: (changed) => startTime + changed.fadeIn,
      };
    case 'fade-out':
      return {
        least: 0,
        most: length,
        wanted: fadeOut - by,
        change: (value) => ({ ...song, fadeOut: value }),
        timeOf: (changed) => startTime + length - changed.fadeOut,
        backwards: true,
      };
  }
};

/** The fades fit into what is left of the song, and the song into the film. */
const settle = (song: Song): Song => {
  const length = songUsedLength(song);
  return {
    ...song,
    fadeIn: Math.min(song.fadeIn, length),
    fadeOut: Math.min(song.fadeOut, length),
    startTime: Math.min(song.startTime, latestStart(song)),
  };
};

type Snap = (time: number) => number | null;

const snapsTo = (songs: Song[], index: number, { playhead, reach }: Snapping): Snap => {
  const others = songs.filter((_, at) => at !== index);
  const edges = others.flatMap((song) => [song.startTime, songFilmEnd(song)]);
  const targets = [0, MUSIC_TIMELINE_MAX_SECONDS, playhead, ...edges];
  return (time) => {
    const nearest = nearestTime(targets, time);
    return nearest !== null && Math.abs(nearest - time) <= reach ? nearest : null;
  };
};

const dragEdge = (edge: Edge, snap: Snap): { song: Song; guide: number | null } => {
  const value = clamp(edge.wanted, edge.least, edge.most);
  const song = edge.change(value);
  const time = edge.timeOf(song);
  const target = snap(time);
  if (target === null) return { song, guide: null };
  const caught = value + (edge.backwards ? time - target : target - time);
  // What lies beyond the song's limits catches nothing.
  if (caught < edge.least || caught > edge.most) return { song, guide: null };
  return { song: edge.change(caught), guide: target };
};

const moveOne = (song: Song, by: number, snap: Snap): { song: Song; guide: number | null } => {
  const latest = latestStart(song);
  const start = clamp(song.startTime + by, 0, latest);
  const caught = [start, start + songUsedLength(song)].flatMap((edge) => {
    const target = snap(edge);
    return target === null ? [] : { target, shift: target - edge };
  });
  const [nearest] = caught.sort((a, b) => Math.abs(a.shift) - Math.abs(b.shift));
  const startTime = clamp(start + (nearest?.shift ?? 0), 0, latest);
  return { song: { ...song, startTime }, guide: nearest?.target ?? null };
};

const moveTogether = (songs: Song[], { moved, by }: SongDrag, reach: number): DraggedSongs => {
  const group = songs.filter((_, index) => moved.includes(index));
  const start = Math.min(...group.map(({ startTime }) => startTime));
  const room = MUSIC_TIMELINE_MAX_SECONDS - Math.max(...group.map(songFilmEnd));
  const wanted = clamp(by, -start, Math.max(0, room));
  const isCaught = start + wanted <= reach;
  const shift = isCaught ? -start : wanted;
  return {
    songs: songs.map((song, index) =>
      moved.includes(index) ? { ...song, startTime: song.startTime + shift } : song,
    ),
    guide: isCaught ? 0 : null,
  };
};

/** The songs as the drag leaves them, always from how they were when it began. */
export const dragSongs = (songs: Song[], drag: SongDrag, snapping: Snapping): DraggedSongs => {
  const { part, index, moved, by } = drag;
  const song = songs[index];
  // A press that never moved must not make an edge catch.
  if (!song || by === 0) return { songs, guide: null };
  if (part === 'volume') {
    const volume = clamp((song.volume ?? 1) + by, 0, 1);
    return { songs: songs.with(index, { ...song, volume }), guide: null };
  }
  if (part === 'body' && moved.length > 1) return moveTogether(songs, drag, snapping.reach);
  const snap = snapsTo(songs, index, snapping);
  const dragged =
    part === 'body' ? moveOne(song, by, snap) : dragEdge(edgeOf(song, part, by), snap);
  return { songs: songs.with(index, settle(dragged.song)), guide: dragged.guide };
};
