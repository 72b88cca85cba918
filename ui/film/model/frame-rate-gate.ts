/*
 * Decides whether a film can go on with the frame rates of its footage, or must wait, ask again or
 * stop. Rates come in by path; frameRateSummary counts the low and unknown ones, and
 * evaluateFpsGate weighs these against the opening shot and the song. Separately,
 * tolerableUnknownRateFiles picks the unreadable files that may be left out, so that they need not
 * hold the gate at a retry.
 */
import type { AnalysisState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import type { Song, SongAnalysis } from '../../../common/films/songs.ts';
import { isSlowSong, SLOW_SONG_BAR_SECONDS } from './slow-song.ts';

/** Slow songs and long opening shots need footage that can be slowed down. */

export const MIN_SLOW_MOTION_FPS = 50;
/** The film's first shot plays in slow motion when it is longer. */
const LONG_OPENING_SECONDS = 2.001;
/**
 * Both limits count the files skipped in earlier goes too, so repeated calls cannot add up to
 * more.
 */
const MOST_SKIPPED = 3;
const MOST_SKIPPED_SHARE = 0.05;

export const PROBE_VIDEO_PATTERN = /\.(mp4|mov|m4v|mts|m2ts|mxf|avi|mkv|webm|3gp|mpg|mpeg|wmv)$/i;

export type FpsGateOutcome = 'wait' | 'retry' | 'wait-song' | 'retry-song' | 'blocked' | 'allowed';

export interface KnownRates {
  /** Frames a second by path, 0 where they could not be read. */
  fpsByPath: Record<string, number>;
  /** Slow motion that the camera itself recorded. */
  inCameraSlowByPath: Record<string, boolean>;
}

export const videoFiles = (files: FootageFile[]): FootageFile[] =>
  files.filter(({ path, name }) => PROBE_VIDEO_PATTERN.test(path || name));

const isKnown = (fpsByPath: Record<string, number>, path: string): boolean =>
  Number(fpsByPath[path]) > 0;

/**
 * An unknown rate is not low: it counts as unknown instead, and no video is in both counts.
 */
const isLow = ({ fpsByPath, inCameraSlowByPath }: KnownRates, path: string): boolean => {
  const fps = fpsByPath[path] ?? 0;
  return fps > 0 && fps < MIN_SLOW_MOTION_FPS && !inCameraSlowByPath[path];
};

/**
 * A video read as 0 is both checked and unknown; one that was not asked yet is unknown only.
 */
export const frameRateSummary = (files: FootageFile[], rates: KnownRates) => {
  const videos = videoFiles(files);
  return {
    videoCount: videos.length,
    checkedCount: videos.filter(({ path }) => path in rates.fpsByPath).length,
    lowCount: videos.filter(({ path }) => isLow(rates, path)).length,
    unknownCount: videos.filter(({ path }) => !isKnown(rates.fpsByPath, path)).length,
  };
};

/** Videos that were asked for their rate and did not tell it. */
export const unreadableFiles = (
  files: FootageFile[],
  fpsByPath: Record<string, number>,
): FootageFile[] =>
  videoFiles(files).filter(({ path }) => path in fpsByPath && !isKnown(fpsByPath, path));

/** A few damaged files do not hold up a film, unless a section lives on them alone. */
export const tolerableUnknownRateFiles = (
  files: FootageFile[],
  fpsByPath: Record<string, number>,
  alreadySkipped = 0,
): FootageFile[] => {
  const videos = videoFiles(files);
  const unknown = unreadableFiles(files, fpsByPath);
  // Expects that files no longer holds those skipped before: the share adds them back to the
  // whole. With 30 videos, one unreadable and one skipped earlier, it is 2 / 31, about 0.065, and
  // nothing is left out.
  const skipped = unknown.length + alreadySkipped;
  if (unknown.length === 0 || skipped > MOST_SKIPPED) return [];
  if (skipped / (videos.length + alreadySkipped) > MOST_SKIPPED_SHARE) return [];
  const sectionOf = ({ tag }: FootageFile) => normalizeSectionId(tag);
  const served = new Set(videos.filter(({ path }) => isKnown(fpsByPath, path)).map(sectionOf));
  // Untagged files are never needed. One needed file keeps all the unknown ones: the answer is the
  // whole list or nothing.
  const isNeeded = unknown.some((file) => file.tag && !served.has(sectionOf(file)));
  return isNeeded ? [] : unknown;
};

export interface FpsGateInput extends KnownRates {
  files: FootageFile[];
  probeState: 'idle' | 'probing' | 'ready' | 'error';
  analysisState: AnalysisState;
  songs: Song[];
  analyses: Record<string, SongAnalysis>;
  contract?: SongContract | null;
  slowThresholdSeconds?: number;
}

/**
 * The order matters: rates come before the song, so past the second check every video has a known
 * rate. Without videos there is nothing to block.
 */
export const evaluateFpsGate = (input: FpsGateInput): FpsGateOutcome => {
  const { files, analysisState, fpsByPath, inCameraSlowByPath } = input;
  const { unknownCount, lowCount } = frameRateSummary(files, input);
  if (input.probeState === 'probing') return 'wait';
  if (unknownCount > 0) return 'retry';
  if (analysisState === 'running' || analysisState === 'idle') return 'wait-song';
  if (analysisState === 'error') return 'retry-song';
  const hasLongOpening = (input.contract?.slots ?? []).some(
    ({ opening_slot, start, end }) => opening_slot && end - start > LONG_OPENING_SECONDS,
  );
  if (hasLongOpening) {
    // Stricter than isLow: footage the camera slowed is refused here, while for a slow song it is
    // welcome. This verdict is final, and the tempo is not asked.
    const cannotSlow = ({ path }: FootageFile) =>
      (fpsByPath[path] ?? 0) < MIN_SLOW_MOTION_FPS || inCameraSlowByPath[path] === true;
    return videoFiles(files).some(cannotSlow) ? 'blocked' : 'allowed';
  }
  const { songs, analyses, slowThresholdSeconds = SLOW_SONG_BAR_SECONDS } = input;
  return isSlowSong(songs, analyses, slowThresholdSeconds) && lowCount > 0 ? 'blocked' : 'allowed';
};
