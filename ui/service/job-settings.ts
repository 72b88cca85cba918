import type { FirstScanAudit } from '../../common/films/footage-scan.ts';
import type { SectionStyle } from '../../common/films/sections.ts';
import type { SongContract } from '../../common/films/song-contract.ts';
import type { BeatMap } from '../../common/films/songs.ts';

/** A film that is one chapter of a full movie. */
export interface ChapterOfMovie {
  id: string;
  name: string;
  parentProjectId: string;
}

interface FilmSettings {
  /** Absent for a media-pool film. */
  mode?: 'veloran' | 'zaze' | 'reel';
  clientProjectId?: string;
  weddingDate?: string | null;
  fullMovieChapter?: ChapterOfMovie;
  /** Degrees by the files' names in the job. */
  rotTags?: Record<string, number>;
}

interface HighlightsSettings {
  editorialPlanVersion?: number;
  supportsExtendedHolds?: boolean;
  preferencesId?: string;
  documentary?: boolean;
  sourceMedia?: Record<string, { source_fps: number; in_camera_slow: boolean }>;
  firstScan?: FirstScanAudit;
  songAnalysis?: BeatMap;
  approvedSongContract?: SongContract;
  veloranSections?: { id: string; label?: string; start?: number; end?: number }[];
  /** Section ids by the sources' names in the job. */
  sourceTags?: Record<string, string>;
}

interface CeremonySettings {
  zazeKind?: 'ceremony' | 'party';
  /** Names of files in the job, here and below. */
  zazeMain?: string[];
  zazeBackup?: string[];
  zazeCameras?: { id: string; name: string; role: 'primary' | 'angle' | 'wide'; files: string[] }[];
  zazeAudio?: string | null;
  zazeCameraAudio?: string[];
  zazeCameraAudioId?: string | null;
  zazeAmbience?: string[];
}

/** Times in seconds. */
interface MediaPoolSettings {
  songFilename?: string | null;
  song2Filename?: string | null;
  /** False: the film is made without this song. */
  song1Enabled?: boolean;
  song2Enabled?: boolean;
  /** Else the second song follows the first when both begin at 0. */
  songsPlaced?: boolean;
  sectionOrder?: string[];
  sectionMeta?: Record<string, SectionStyle & { type?: string; customName?: string; pct?: number }>;
  songTrimStart?: number;
  songTrimEnd?: number | null;
  song1StartTime?: number;
  song1FadeIn?: number;
  song1FadeOut?: number;
  song2TrimStart?: number;
  song2TrimEnd?: number | null;
  song2StartTime?: number;
  song2FadeIn?: number;
  song2FadeOut?: number;
  crossfadeDuration?: number;
  shotCounts?: Record<string, number>;
  momentPicks?: Record<string, number[]>;
  traditional?: boolean;
  sectionClips?: Record<string, string[]>;
}

/** Sent once, when a job is created, and echoed unchanged; each product has members of its own. */
export interface JobSettings
  extends FilmSettings,
    HighlightsSettings,
    CeremonySettings,
    MediaPoolSettings {
  reelTemplateId?: string;
}
