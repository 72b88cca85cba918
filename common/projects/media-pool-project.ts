import type { ProjectFile } from './project-file.ts';

/** What a media-pool film is made of; times in seconds. */
export interface MediaPoolFilm {
  mpClips: {
    name: string;
    path: string;
    size?: number;
    /** In its cloud job, where no two clips share one. */
    cloudName?: string;
  }[];
  mpSections: Record<string, string[]>;
  /** Paths by section, in the order of the film. */
  sections: Record<string, string[]>;
  sectionOrder: string[];
  sectionMeta: Record<string, unknown>;
  songPath: string | null;
  song1Enabled: boolean;
  songTrimStart: number;
  /** Null: to the song's end. */
  songTrimEnd: number | null;
  song1Duration: number | null;
  song1StartTime: number;
  song1FadeIn: number;
  song1FadeOut: number;
  song2Path: string | null;
  song2Enabled: boolean;
  song2TrimStart: number;
  song2TrimEnd: number | null;
  song2Duration: number | null;
  song2StartTime: number;
  song2FadeIn: number;
  song2FadeOut: number;
  crossfadeDuration: number;
}

export interface MediaPoolProject extends ProjectFile, Partial<MediaPoolFilm> {
  type?: undefined;
  /** Of a highlights film, whose flow need not be loaded for the list. */
  filesCount?: number;
  /** Its film is on its way from this job, also when Tovix was closed meanwhile. */
  awaitedJobId?: string | null;
}
