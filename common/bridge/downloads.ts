/*
 * Types the calls that fetch a cloud video, restore a cloud job as a project, save a URL to a
 * file, open a URL and fetch JSON. The watch and restore calls send only their options; the page's
 * callback stays behind and is fed from a progress event, which is matched to the call by `jobId`.
 * Failures come back as values with `ok: false`, so a caller tests `ok` before it reads anything
 * else.
 */
import { progress, request } from './define.ts';
import type { Failure } from './failure.ts';

export interface CloudVideo {
  jobId: string;
  url: string;
  filename?: string;
}

export interface CloudFile {
  /** The name that the file has in its job. */
  filename: string;
  url: string;
  /** 0 or absent: unknown. */
  size?: number;
}

/** What a project restored from a media-pool job takes over from the job's settings. */
export interface RestoredSettings {
  songTrimStart?: number;
  songTrimEnd?: number | null;
  song2TrimStart?: number;
  song2TrimEnd?: number | null;
  song1StartTime?: number;
  song2StartTime?: number;
  crossfadeDuration?: number;
  song1FadeIn?: number;
  song1FadeOut?: number;
  song2FadeIn?: number;
  song2FadeOut?: number;
  sectionOrder?: string[];
  sectionMeta?: Record<string, unknown>;
}

export interface CloudRestore {
  jobId: string;
  name?: string;
  downloadUrls: CloudFile[];
  settings?: RestoredSettings & {
    songFilename?: string | null;
    song2Filename?: string | null;
    song1Enabled?: boolean;
    song2Enabled?: boolean;
    songsPlaced?: boolean;
    /** Names of the job's files by section. */
    sectionClips?: Record<string, string[]>;
  };
}

/**
 * `Required` takes away the `?` but not the `null`: a restored project must fill in each setting,
 * yet both trim ends may still be null.
 */
export interface RestoredProject extends Required<RestoredSettings> {
  /** Absent when the project could not be saved. */
  id?: string;
  ownerId: string;
  name: string;
  savedAt: number;
  outputPath: null;
  cloudJobId: string;
  mpClips: { name: string; path: string; size: number }[];
  mpSections: Record<string, string[]>;
  songPath: string | null;
  song1Enabled: boolean;
  song1Duration: null;
  song2Path: string | null;
  song2Enabled: boolean;
  song2Duration: null;
  /**
   * Stays optional, since `RestoredSettings` does not hold it and `Required` therefore does not
   * reach it.
   */
  songsPlaced?: boolean;
}

export interface RestoreProgressEvent {
  jobId: string;
  fileIndex: number;
  filesTotal: number;
  pct: number;
  name: string;
}

export const downloadChannels = {
  'cloud-watch-video': request<
    (opts: CloudVideo, onProgress?: (pct: number) => void) => { ok: true; path: string } | Failure
  >({ isUncalled: true }).reporting('cloud-watch-progress', (_newId, opts, onProgress) => ({
    send: opts,
    hear: (event: { jobId: string; pct: number }) => {
      // An event of another job is dropped: a call for job "a" ignores { jobId: "b", pct: 40 }.
      // The type of `pct` is not enforced at run time, so the test keeps a missing one from the
      // callback.
      if (event.jobId === opts?.jobId && typeof event.pct === 'number') onProgress?.(event.pct);
    },
  })),
  'cloud-restore-project': request<
    (
      opts: CloudRestore,
      onProgress?: (progress: RestoreProgressEvent) => void,
    ) => { ok: true; project: RestoredProject } | Failure
  >({ isUncalled: true, rule: 'main', guardsItself: true }).reporting(
    'cloud-restore-progress',
    (_newId, opts, onProgress) => ({
      send: opts,
      hear: (event: RestoreProgressEvent) => {
        // Hands on the whole event, not just `pct`, so the callback can also tell which file of
        // how many is meant.
        if (event.jobId === opts?.jobId) onProgress?.(event);
      },
    }),
  ),
  'download-url-to-file':
    request<
      (opts: {
        url: string;
        suggestedName?: string;
        /** The files on this computer that the film is made of. */
        sources: string[];
      }) => { ok: true; path: string } | { ok: false; cancelled: true } | Failure
    >(),
  'open-external': request<(url: string) => { ok: true } | Failure>(),
  'fetch-json': request<(url: string) => { ok: true; data: unknown } | Failure>(),
};

/**
 * Made with `progress`, so pages cannot subscribe to these. The two cloud names must stay equal to
 * those given to `reporting` above, or the callbacks would hear nothing.
 */
export const downloadEvents = {
  'cloud-watch-progress': progress<{ jobId: string; pct: number }>(),
  'cloud-restore-progress': progress<RestoreProgressEvent>(),
  'download-progress': progress<{ pct: number }>(),
};
