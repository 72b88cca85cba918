/*
 * Moves the beats, bars and segments heard in each playing song from song time to film time and
 * joins them in one map. The map is built in order: songs that play are picked, the handover
 * between the first two is found, each song gets a region of the film, and its times are shifted
 * and cut to that region. Beats come from the analysis itself or, when too few were heard, are
 * filled in between its bars. Thinning comes last, so that beats of two songs that meet at the
 * handover become one.
 */
import type {
  BeatMap,
  BeatTime,
  MusicRegion,
  Song,
  SongAnalysis,
  SongSegment,
} from '../../../common/films/songs.ts';
import {
  finite,
  musicLength,
  songFilmEnd,
  songTrimEnd,
  songUsedLength,
} from '../../media/playing/model/song-lengths.ts';

/** The beats of all songs in one map, in the time of the film. */

const MOST_BEATS = 8000;
const MOST_DOWNBEATS = 2000;
const MOST_SEGMENTS = 400;
/**
 * The limit for three things: trusting a song's own beats, returning a map, and calling an
 * analysis usable without a tempo.
 */
export const FEWEST_BEATS = 8;
/** Beats closer than this are one. */
const SAME_BEAT = 0.035;
/**
 * Seconds that a time may lie outside its bounds. Gaps and steps no longer than this are not used
 * to lay beats.
 */
const TOLERANCE = 0.04;

const rounded = (time: number, digits: number): number => Number(time.toFixed(digits));

/**
 * An object with none of the three times gives NaN, which readTimes drops.
 */
const timeOf = (entry: BeatTime): number =>
  Number(
    typeof entry === 'object' && entry !== null
      ? (entry.time ?? entry.start ?? entry.timestamp)
      : entry,
  );

export const readTimes = (entries: BeatTime[] | undefined): number[] =>
  (entries ?? [])
    .map(timeOf)
    .filter(Number.isFinite)
    .sort((a, b) => a - b);

/**
 * The distance is taken from the last time that was kept, not from the last one seen: of 1, 1.03
 * and 1.06 the first and third stay. Past the limit the latest times are lost, as the list is
 * sorted first.
 */
const thinned = (times: number[], most: number): number[] => {
  const kept: number[] = [];
  let last = Number.NEGATIVE_INFINITY;
  for (const time of times.toSorted((a, b) => a - b)) {
    if (kept.length === most) break;
    if (time - last <= SAME_BEAT) continue;
    last = time;
    kept.push(rounded(time, 6));
  }
  return kept;
};

/** Beats between the bars, and on to both ends of the song at the pace that is usual in it. */
const beatsFromBars = (downbeats: number[], bpm: number, songDuration: number): number[] => {
  const period = bpm > 0 ? 60 / bpm : 0;
  const beats: number[] = [];
  const steps: number[] = [];
  downbeats.forEach((downbeat, index) => {
    // The last bar has no next one, so its gap is 0 and it is skipped here; it is added after the
    // loop.
    const gap = (downbeats[index + 1] ?? downbeat) - downbeat;
    if (gap <= TOLERANCE) return;
    // Two seconds between bars at 120 bpm make 2 / 0.5 = 4 beats. Without a tempo a bar counts as
    // four, and a long gap is never cut into more than eight.
    const count = Math.min(8, Math.max(1, period > 0 ? Math.round(gap / period) : 4));
    // The gap is divided evenly, so the beats meet the next bar exactly even when the tempo is
    // slightly off.
    const step = gap / count;
    for (let beat = 0; beat < count; beat++) beats.push(downbeat + beat * step);
    steps.push(step);
  });
  const first = downbeats[0] ?? 0;
  const last = downbeats.at(-1) ?? 0;
  beats.push(last);
  // The middle step is taken, so that one odd bar does not set the pace. With a single bar there
  // are no steps, and the period of the tempo is used.
  const usable = steps.filter((step) => step > TOLERANCE).sort((a, b) => a - b);
  const usual = usable[Math.floor(usable.length / 2)] ?? period;
  // A step of 0 would keep the loops below from ending.
  if (usual > TOLERANCE) {
    for (let time = first - usual; time >= 0; time -= usual) beats.push(time);
    if (songDuration > 0)
      for (let time = last + usual; time <= songDuration + TOLERANCE; time += usual)
        beats.push(time);
  }
  return beats;
};

/** The beats of one song, in its own time. */
export const songBeatGrid = (analysis: SongAnalysis, songDuration: number): number[] => {
  const beats = readTimes(analysis.beats);
  if (beats.length >= FEWEST_BEATS) return thinned(beats, MOST_BEATS);
  const downbeats = readTimes(analysis.downbeats);
  // With no bars to fill in from, the few beats go back as they are; buildBeatMap then decides
  // whether the whole map has enough.
  if (downbeats.length === 0) return beats;
  return thinned(beatsFromBars(downbeats, finite(analysis.bpm), songDuration), MOST_BEATS);
};

interface Region {
  start: number;
  end: number;
}

const projected = (
  entries: BeatTime[] | undefined,
  song: Song,
  { start, end }: Region,
): number[] => {
  const from = Math.max(0, finite(song.trimStart));
  const to = songTrimEnd(song);
  // A song trimmed by 10 that starts at 5 has a shift of -5: its beat at 12 is heard at 7. The
  // trim is checked before the shift and the region after it, as each is in its own time.
  const shift = Math.max(0, finite(song.startTime)) - from;
  return readTimes(entries)
    .filter((time) => time >= from - TOLERANCE && time <= to + TOLERANCE)
    .map((time) => time + shift)
    .filter((time) => time >= start - TOLERANCE && time <= end + TOLERANCE);
};

/** The song's segments in film time, as far as they are heard in the region. */
export const projectSongSegments = (
  segments: SongAnalysis['segments'],
  song: Song,
  region: Region,
): SongSegment[] => {
  const from = Math.max(0, finite(song.trimStart));
  const to = songTrimEnd(song);
  const shift = Math.max(0, finite(song.startTime)) - from;
  return (segments ?? []).flatMap(({ start, end, label }) => {
    if (!Number.isFinite(start) || !Number.isFinite(end) || end <= from || start >= to) return [];
    // A segment that is partly heard is shortened, not dropped: 0 to 20 in a song trimmed by 10
    // and started at 5 becomes 5 to 15.
    const placed = {
      start: Math.max(region.start, Math.max(from, start) + shift),
      end: Math.min(region.end, Math.min(to, end) + shift),
      label: String(label ?? '').slice(0, 80),
    };
    return placed.end > placed.start ? [placed] : [];
  });
};

/** Where two songs hand over: in the middle of their overlap, or where the first one ends. */
const crossover = ([first, second]: Song[], length: number): number => {
  // Looks at the first two songs in the order given. A single song has no handover, so the border
  // is the length of the music.
  if (!first || !second) return length;
  const end = songFilmEnd(first);
  const start = Math.max(0, finite(second.startTime));
  return start < end ? start + (end - start) / 2 : end;
};

/** Null while a song is not analysed, or too little was heard to cut by. */
export const buildBeatMap = (
  songs: Song[],
  analyses: Record<string, SongAnalysis>,
): BeatMap | null => {
  const playing = songs.filter((song) => song.path && songUsedLength(song) > 0);
  if (playing.length === 0) return null;
  const heard = playing.map(({ path }) => analyses[path]);
  if (heard.some((analysis) => !analysis || analysis.placeholder)) return null;
  const duration = musicLength(playing);
  const border = crossover(playing, duration);

  const beats: number[] = [];
  const downbeats: number[] = [];
  const segments: SongSegment[] = [];
  const music_regions: MusicRegion[] = [];
  playing.forEach((song, index) => {
    const analysis = heard[index] as SongAnalysis;
    const begin = Math.max(0, finite(song.startTime));
    const finish = songFilmEnd(song);
    // The first song keeps its own start and the last its own end; the border applies between
    // them. With songs at 0 to 60 and 58 to 118, the regions are 0 to 59 and 59 to 118.
    const start = rounded(index === 0 ? begin : Math.max(begin, border), 6);
    const isLast = index === playing.length - 1;
    const end = rounded(isLast ? finish : Math.min(finish, border), 6);
    if (end - start <= 0.05) return;
    const region = { start, end };
    // The index is that in the full list of songs, not among those playing, so it still fits when
    // a song was left out.
    music_regions.push({ source: songs.indexOf(song), start, end, bpm: finite(analysis.bpm) });
    beats.push(...projected(songBeatGrid(analysis, finite(song.duration)), song, region));
    downbeats.push(...projected(analysis.downbeats, song, region));
    segments.push(...projectSongSegments(analysis.segments, song, region));
  });

  const map = thinned(beats, MOST_BEATS);
  if (map.length < FEWEST_BEATS) return null;
  return {
    bpm: finite(heard[0]?.bpm),
    beats: map,
    downbeats: thinned(downbeats, MOST_DOWNBEATS),
    segments: segments.slice(0, MOST_SEGMENTS).map(({ start, end, label }) => ({
      start: rounded(start, 3),
      end: rounded(end, 3),
      label,
    })),
    multi_song: playing.length > 1,
    music_regions,
    duration,
  };
};

/** Enough was heard of a song to go on with it. */
export const isUsableAnalysis = (analysis: SongAnalysis | null | undefined): boolean =>
  Boolean(analysis) &&
  !analysis?.placeholder &&
  ((analysis?.beats?.length ?? 0) >= FEWEST_BEATS || finite(analysis?.bpm) > 0);
