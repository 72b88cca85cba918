import type { Review } from '../../../common/films/review.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { BeatMap, Song, SongAnalysis } from '../../../common/films/songs.ts';
import { readTimes } from '../../film/model/beat-map.ts';
import { audibleSongLength } from '../../film/model/sections.ts';

/**
 * The board's one clock: seconds of the film, counted from where its first song begins to play.
 */

export const filmLength = (review: Review | null, sections: Section[], songs: Song[]): number => {
  const ending = review?.song_contract?.song_ending;
  if (ending) return ending.video_end;
  const planned = Math.max(0, ...sections.map(({ end }) => end ?? 0));
  const music = songs.reduce((total, song) => total + audibleSongLength(song), 0);
  return planned > 0 && music > 0 ? Math.min(planned, music) : planned || music;
};

const TOLERANCE = 0.02;
/** Bars this far outside the film still tell its beats. */
const BAR_MARGIN = 8;
/** A first beat this close to the film's start is the start. */
const AT_START = 0.08;

const rounded = (time: number): number => Number(time.toFixed(4));

const within = (times: number[], length: number, margin: number): number[] =>
  times.filter((time) => time >= -margin && time <= length + margin);

/** Four beats to a bar, and on to both ends of the film. */
const beatsOfBars = (bars: number[], length: number): number[] => {
  const first = bars[0] as number;
  const last = bars.at(-1) as number;
  const step = (last - first) / Math.max(1, (bars.length - 1) * 4);
  const beats = bars.flatMap((bar, index) => {
    const next = bars[index + 1];
    return next === undefined ? [bar] : [0, 1, 2, 3].map((beat) => bar + ((next - bar) * beat) / 4);
  });
  for (let time = first - step; step > 0 && time >= -TOLERANCE; time -= step) beats.push(time);
  for (let time = last + step; step > 0 && time <= length + TOLERANCE; time += step)
    beats.push(time);
  const grid = [...new Set(within(beats, length, TOLERANCE).map(rounded))].sort((a, b) => a - b);
  const [opening] = grid;
  return opening && opening > 0 && opening < AT_START ? grid.with(0, 0) : grid;
};

type Analysis = Pick<SongAnalysis, 'beats' | 'downbeats' | 'bpm'>;

/** The beats to which the film's cuts are laid; empty when the music tells none. */
export const boardBeatGrid = (
  { beats, downbeats, bpm = 0 }: Analysis,
  length: number,
  trimStart: number,
): number[] => {
  const onClock = (times: Analysis['beats']) => readTimes(times).map((time) => time - trimStart);
  const heard = within(onClock(beats), length, TOLERANCE);
  if (heard.length >= 2) return heard;
  const bars = within(onClock(downbeats), length, BAR_MARGIN);
  if (bars.length >= 2) return beatsOfBars(bars, length);
  if (!(bpm > 0)) return [];
  const step = 60 / bpm;
  return Array.from({ length: Math.ceil(length / step) + 1 }, (_, index) => rounded(index * step));
};

/** What the review heard in the film's music, else what the songs themselves tell. */
export const boardAnalysis = (review: Review | null, songAnalysis: BeatMap | null): Analysis => {
  const contract = review?.song_contract;
  const heard = contract?.music_analysis ?? contract?.allin1;
  return heard ? { ...heard, bpm: contract?.bpm || heard.bpm } : (songAnalysis ?? {});
};
