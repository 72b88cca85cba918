import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { PipelineRunRequest } from '../../common/bridge/pipeline.ts';
import type { PipelineSection } from './section-footage.ts';

type Variables = Record<string, string>;

/** The programs and models that ship with the pipeline come before those of the system. */
export const shippedTools = (pipeline: string): Variables => {
  const [ffmpeg, models] = [join(pipeline, 'ffmpeg'), join(pipeline, 'clip_cache')];
  return {
    ...(existsSync(ffmpeg) && { PATH: `${ffmpeg}${delimiter}${process.env.PATH ?? ''}` }),
    ...(existsSync(models) && { HF_HOME: models }),
  };
};

const above0 = (name: string, value: number | undefined): Variables =>
  Number(value) > 0 ? { [name]: String(value) } : {};

/** What the pipeline learns of the music; of mixed songs only the one file that they became. */
export const songVariables = (film: PipelineRunRequest, merged: string | null): Variables => {
  if (merged) return { SONG_PATH: merged };
  return {
    ...(film.songPath && { SONG_PATH: film.songPath }),
    ...above0('SONG_TRIM_START', film.songTrimStart),
    ...above0('SONG_TRIM_END', film.songTrimEnd),
    ...(film.song2Path && {
      SONG2_PATH: film.song2Path,
      SONG2_TRIM_START: String(film.song2TrimStart ?? 0),
      SONG2_TRIM_END: String(film.song2TrimEnd ?? ''),
      CROSSFADE_DURATION: Number(film.crossfadeDuration) > 0 ? `${film.crossfadeDuration}` : '0',
    }),
  };
};

const ofClips = (name: string, values: Record<string, unknown> | undefined): Variables =>
  Object.keys(values ?? {}).length > 0 ? { [name]: JSON.stringify(values) } : {};

/** What it learns of the footage; null: it lies in no sections. */
export const footageVariables = (
  film: PipelineRunRequest,
  sorted: { folder: string; sections: PipelineSection[] } | null,
): Variables => {
  if (!sorted) return film.videosPath ? { RAW_CLIPS_PATH: film.videosPath } : {};
  return {
    RAW_CLIPS_PATH: sorted.folder,
    SECTIONS_JSON: JSON.stringify(sorted.sections),
    ...ofClips('SHOT_COUNTS_JSON', film.shotCounts),
    ...ofClips('USER_MOMENTS_JSON', film.momentPicks),
  };
};
