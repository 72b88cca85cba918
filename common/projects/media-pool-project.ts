import type { MadeFilm } from '../films/made-film.ts';
import type { ProjectFile } from './project-file.ts';

/** One video of the pool. */
export interface MediaPoolClip {
  /** From 1, unique within the pool. */
  id: number;
  name: string;
  path: string;
  /** 0 while unknown. */
  duration: number;
  /** Its size when it came into the project: by that and its length the file is known. */
  bytes?: number;
  /** The section it belongs to. */
  tag: string | null;
  /** The section that it was moved out of. */
  sourceTag?: string | null;
  /** Where its marked moments start, ascending. */
  moments?: number[];
  /** How many shots the film may take of it; one, if it does not tell. */
  shotCount?: number;
  size?: number;
  /** In its cloud job, where no two clips share one. */
  cloudName?: string;
}

export interface PoolSection {
  id: string;
  name: string;
  color: string;
  /** Its part of the film, to be read beside those of the other sections. */
  pct: number;
  /** The user chose the colour. */
  colorCustomized?: boolean;
}

/** What a media-pool film is made of; times in seconds. */
export interface MediaPoolFilm {
  mpClips: MediaPoolClip[];
  mpSections: PoolSection[];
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
  /** The user has laid the songs; else the second follows the first. */
  songsPlaced: boolean;
  /** By their jobs. */
  madeFilms: Record<string, MadeFilm>;
}

type StoredClip = Pick<MediaPoolClip, 'name' | 'path'> & Partial<MediaPoolClip>;

/** As it is stored. One that was restored from a cloud job tells its clips' sections by their paths. */
export interface MediaPoolProject
  extends ProjectFile,
    Partial<Omit<MediaPoolFilm, 'mpClips' | 'mpSections'>> {
  type?: undefined;
  mpClips?: StoredClip[];
  mpSections?: PoolSection[] | Record<string, string[]> | null;
  /** Of a highlights film, whose flow need not be loaded for the list. */
  filesCount?: number;
  /** Its film is on its way from this job, also when Tovix was closed meanwhile. */
  awaitedJobId?: string | null;
  /** Why no film comes of it, until its user goes on. */
  failure?: string | null;
}
