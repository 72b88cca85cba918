/*
 * Mixes up to two songs into one file with a single FFmpeg filter graph, but only when a fade or a
 * later start calls for it. The film's fields become uniform records, each record becomes a chain
 * of filters, and the chains end in one mix. A false answer means that no mixed file was made,
 * whether none was needed, no song had content or FFmpeg failed; a cancelled run rejects instead.
 */
import type { PipelineRunRequest } from '../../common/bridge/pipeline.ts';
import { publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';

/** Seconds; less is not heard. */
const NOTHING = 0.01;
/** Of a song that plays to its end. */
const TO_THE_END = 9999;

interface PlacedSong {
  file: string;
  from: number;
  to: number;
  fadeIn: number;
  fadeOut: number;
  startTime: number;
}

/**
 * Number.isFinite is false for undefined, NaN and strings alike, so a numeric string also becomes
 * 0.
 */
const seconds = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

const placedSongs = (film: PipelineRunRequest): PlacedSong[] => [
  {
    file: film.songPath ?? '',
    from: seconds(film.songTrimStart),
    to: seconds(film.songTrimEnd),
    fadeIn: seconds(film.song1FadeIn),
    fadeOut: seconds(film.song1FadeOut),
    startTime: seconds(film.song1StartTime),
  },
  {
    file: film.song2Path ?? '',
    from: seconds(film.song2TrimStart),
    to: seconds(film.song2TrimEnd),
    fadeIn: seconds(film.song2FadeIn),
    fadeOut: seconds(film.song2FadeOut),
    startTime: seconds(film.song2StartTime),
  },
];

/**
 * The index is both FFmpeg's input number and the label, so it must be the song's place in the
 * inputs. asetpts restarts the clock at the cut, hence the fade-out is counted from there: from 10
 * to 70 with a fade of 5 starts it at 55. The delay comes last so that it does not shift the
 * fades; a start of 2.5 becomes 2500 milliseconds.
 */
const chainOf = ({ from, to, fadeIn, fadeOut, startTime }: PlacedSong, index: number): string => {
  // An end of 0.1 or less counts as not set.
  const end = to > 0.1 ? to : TO_THE_END;
  const fadeAt = Math.max(0, end - from - fadeOut);
  const filters = [
    `[${index}:a:0]atrim=${from.toFixed(3)}:${end.toFixed(3)}`,
    'asetpts=PTS-STARTPTS',
    fadeIn >= NOTHING && `afade=t=in:st=0:d=${fadeIn.toFixed(3)}`,
    fadeOut >= NOTHING && `afade=t=out:st=${fadeAt.toFixed(3)}:d=${fadeOut.toFixed(3)}`,
    startTime >= NOTHING && `adelay=${Math.round(startTime * 1000)}:all=1`,
  ];
  return `${filters.filter(Boolean).join(',')}[song${index}]`;
};

/** Mixes songs that fade or begin later into one file; false when they need no mixing. */
export const mergeSongs = async (
  film: PipelineRunRequest,
  target: string,
  { log, signal }: { log: (line: string) => void; signal: AbortSignal },
): Promise<boolean> => {
  const wanted = placedSongs(film);
  const isPlaced = ({ fadeIn, fadeOut, startTime }: PlacedSong) =>
    Math.max(fadeIn, fadeOut, startTime) > NOTHING;
  if (!wanted.some(isPlaced)) return false;
  const sizes = await Promise.all(wanted.map(({ file }) => sizeOf(file)));
  // Sizes are matched by the original positions; the songs that stay are numbered anew from 0.
  const songs = wanted.filter((_song, index) => sizes[index]);
  if (songs.length === 0) return false;

  log(`[merge] Merging ${songs.length} song(s) → ${target}`);
  const labels = songs.map((_song, index) => `[song${index}]`).join('');
  // normalize=0 keeps each song at its own level, where amix would otherwise scale its inputs
  // down.
  const mix = `${labels}amix=inputs=${songs.length}:duration=longest:normalize=0[songs]`;
  const graph = [...songs.map(chainOf), mix].join(';');
  const sound = ['-map', '[songs]', '-ac', '2', '-ar', '44100'];
  try {
    await publishFile(target, (work) =>
      runFFmpeg({
        inputs: songs.map(({ file }) => ({ file })),
        output: ['-filter_complex', graph, ...sound, work],
        signal,
      }),
    );
  } catch (error) {
    // A cancelled run must not pass for a failed mix, which would let the caller go on with the
    // separate songs.
    signal.throwIfAborted();
    log(`[merge] Failed: ${(error as Error).message} — using original paths`);
    return false;
  }
  log('[merge] Done.');
  return true;
};
