/*
 * Turns the loose answer of the service into a beat map with sorted, finite and limited lists.
 * Beats come from the answer itself or, when too few were heard, are counted out from the
 * downbeats. Fewer than eight beats either way give null.
 */
import type { BeatMap, SongAnalysis } from '../../../common/films/songs.ts';

/** What the service hears in a song, and the form in which a job carries it. */

const FEWEST_BEATS = 8;
const MOST_BEATS = 8000;
const MOST_DOWNBEATS = 2000;
const MOST_SEGMENTS = 400;
const MOST_REGIONS = 4;

/**
 * Takes numbers, numeric text and objects with `time` or `start`; the rest becomes NaN and is
 * dropped. Sorting comes before the cut, so the earliest times are kept.
 */
const readTimes = (times: unknown, most: number): number[] =>
  (Array.isArray(times) ? times : [])
    .map((entry) => Number.parseFloat(String(entry?.time ?? entry?.start ?? entry)))
    .filter(Number.isFinite)
    .sort((a, b) => a - b)
    .slice(0, most);

/** Four beats to a bar, over the whole song. */
const beatsFromDownbeats = (downbeats: number[], songDuration: number): number[] => {
  const [first = 0, last = 0] = [downbeats[0], downbeats.at(-1)];
  // Downbeats at 1, 3 and 5 span two bars, or eight beats: 4 / 8 gives 0.5 seconds a beat.
  const period = (last - first) / Math.max(1, (downbeats.length - 1) * 4);
  // Downbeats that all share one time give 0, by which the next step would divide.
  if (!(period > 0)) return [];
  const beats = new Set<number>();
  // With a first downbeat at 1 and a period of 0.5 this is -2, which puts the first beat at 0.
  const earliest = Math.ceil((-0.02 - first) / period);
  for (let step = earliest; step < earliest + MOST_BEATS; step++) {
    const time = first + step * period;
    if (time > songDuration + 0.05) break;
    // Rounded to a millionth of a second; adding 0 turns -0 into 0.
    beats.add(Math.round(time * 1e6) / 1e6 + 0);
  }
  return [...beats];
};

const spansOf = <Span extends { start: number; end: number }>(spans: Span[] | undefined): Span[] =>
  (Array.isArray(spans) ? spans : []).filter(
    (span) => Number.isFinite(span?.start) && Number.isFinite(span.end),
  );

/** Null when too little was heard to cut by. */
export const normalizeSongAnalysis = (
  analysis: SongAnalysis | null | undefined,
  songDuration: number,
): BeatMap | null => {
  const downbeats = readTimes(analysis?.downbeats, MOST_DOWNBEATS);
  const heard = readTimes(analysis?.beats, MOST_BEATS);
  const beats =
    heard.length < FEWEST_BEATS && downbeats.length > 1
      ? beatsFromDownbeats(downbeats, songDuration)
      : heard;
  if (!analysis || beats.length < FEWEST_BEATS) return null;
  const music_regions = spansOf(analysis.music_regions)
    .filter(({ start, end }) => start < end)
    .slice(0, MOST_REGIONS)
    .map(({ source, start, end, bpm }) => ({
      source: Number(source) || 0,
      start,
      end,
      bpm: Number(bpm) || 0,
    }));
  return {
    bpm: Number(analysis.bpm) || 0,
    beats,
    downbeats,
    segments: spansOf(analysis.segments)
      .slice(0, MOST_SEGMENTS)
      .map(({ start, end, label }) => ({ start, end, label: String(label ?? '').slice(0, 80) })),
    multi_song: analysis.multi_song === true && music_regions.length > 1,
    music_regions,
  };
};
