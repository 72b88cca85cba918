/*
 * Turns a film into a job of the service: it checks song, sections and story map, passes the
 * footage scan through a gate, names the sources, writes the maps, stores the preferences and at
 * last creates the job. `createHighlightsJob` runs these steps in an order in which each finds
 * what it needs: the settings need the cloud names and the preferences' id, the file list needs
 * the sizes of the written maps. Uploads are matched to files by position, so maps, footage and
 * song have to keep that order throughout. The footage itself is not sent here.
 */
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type {
  DupScanSession,
  FirstScanAudit,
  FootageCheckRecord,
  RoundEvidence,
} from '../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import type { SongAnalysis } from '../../../common/films/songs.ts';
import type { SoundMap } from '../../../common/films/sound-map.ts';
import type { Cancellation } from '../../../common/single-flight.ts';
import { firstScanGate } from '../../film/model/first-scan-gate.ts';
import { momentStepSeconds } from '../../film/model/moment-policy.ts';
import { qualityReviewEnabled } from '../../film/model/quality-review.ts';
import { normalizeSongContract } from '../../film/model/song-contract.ts';
import type { JobSettings } from '../../service/job-settings.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { assignCloudNames, songCloudName } from './cloud-names.ts';
import {
  type MapFile,
  type NamedSource,
  writeDuplicateMap,
  writeSoundMap,
} from './highlights-maps.ts';
import { createJob, type JobFile, sendParts } from './job-files.ts';
import { normalizeSongAnalysis } from './song-analysis-record.ts';
import { recontractVeloran } from './song-contracts.ts';

/** Everything that is settled about a highlights film before its first byte is uploaded. */

export interface FilmSong {
  path: string;
  name?: string;
  /** Seconds, as is everything below; a trim end of 0 lets it play to its end. */
  duration?: number;
  trimStart?: number;
  trimEnd?: number;
}

export interface SourceMedia {
  /** 0 while unknown. */
  source_fps: number;
  /** The camera itself recorded slow motion. */
  in_camera_slow: boolean;
}

export interface HighlightsFilm {
  name: string;
  clips: FootageFile[];
  song: FilmSong | null | undefined;
  songAnalysis?: SongAnalysis | null;
  approvedSongContract?: SongContract | null;
  sections: Section[];
  preferences?: { text?: string; images?: { data: string }[] } | null;
  documentary?: boolean;
  weddingDate?: string | null;
  fullMovieChapter?: JobSettings['fullMovieChapter'] | null;
  audioMap?: SoundMap | null;
  initialScan?: DupScanSession | null;
  completedEvidence?: RoundEvidence[] | null;
  capacityAllowance?: FootageCheckRecord | null;
  /**
   * Keyed by the source's path; a clip without an entry goes into the settings with a rate of 0
   * and no slow motion.
   */
  sourceMediaByPath?: Record<string, SourceMedia>;
  clientProjectId?: string | null;
  /** Gets the sources as soon as they have their names in the job. */
  onSourcesResolved?: (sources: NamedSource[]) => void;
}

/** A file of the job that goes up as it is, and the place of its name among the job's uploads. */
export interface PlainUpload {
  id: 'dupmap' | 'audiomap' | 'song';
  path: string;
  size: number;
  type: string;
  filename: string;
}

export interface HighlightsJob {
  jobId: string;
  sources: NamedSource[];
  /** The names under which the service stores the sources, in their order. */
  sourceNames: string[];
  /** How large they were when the job was made. */
  sourceSizes: number[];
  /** The maps and then the song. */
  plain: PlainUpload[];
}

const MOST_SOURCES = 500;
const MOST_SHORT_CHAPTER_SECTIONS = 3;
const SHORT_CHAPTERS: ReadonlySet<string | undefined> = new Set([
  'opening',
  'intro',
  'closing',
  'outro',
]);

/**
 * A missing beat count and 0 both fail. An empty list passes, which is why the callers check the
 * length of `slots` as well.
 */
const hasAllBeats = ({ slots }: SongContract): boolean => slots.every(({ beats }) => Number(beats));

const refreshContract = async (
  contract: SongContract,
  sections: Section[],
): Promise<SongContract> => {
  const refreshed = await recontractVeloran({
    contract,
    sections: sections.map(({ id, label, start, end }) => ({
      id: normalizeSectionId(id),
      label: String(label ?? ''),
      start: Number(start),
      end: Number(end),
    })),
  }).catch(() => null);
  // A refresh that failed, came back empty or still lacks beats ends in the same message: the
  // catch above turns a failed call into null.
  if (refreshed?.slots?.length && hasAllBeats(refreshed)) return refreshed;
  throw new Error('The story map needs a refresh. Return to Sections and continue once more.');
};

const usableContract = async ({
  approvedSongContract: contract,
  sections,
}: HighlightsFilm): Promise<SongContract> => {
  if (!contract?.slots?.length || !Array.isArray(contract.content_sections))
    throw new Error('The exact story map is not ready. Return to Sections and continue once more.');
  // Only a contract that carries a music analysis is held to its beats; one without passes as it
  // is, even if beats are missing.
  const isAnalysed = contract.music_analysis ?? contract.allin1;
  return isAnalysed && !hasAllBeats(contract) ? refreshContract(contract, sections) : contract;
};

/**
 * Joins clips by path and drops those without one. A repeated path keeps the place of its first
 * clip but the data of its last, so a repetition does not shift the numbers in the cloud names.
 */
const uniqueSources = (clips: FootageFile[]): FootageFile[] => [
  ...new Map(clips.filter(({ path }) => path).map((clip) => [clip.path, clip])).values(),
];

const storePreferences = async (
  { preferences }: HighlightsFilm,
  signal?: Cancellation | null,
): Promise<{ preferencesId?: string }> => {
  // Blank text without images stores nothing, and the empty result keeps `preferencesId` out of
  // the settings.
  if (!preferences?.text?.trim() && !preferences?.images?.length) return {};
  const stored = await sendParts<{ id: string }>('/documentary/preferences', preferences, signal);
  return { preferencesId: stored.id };
};

const songType = ({ name, path }: FilmSong): string =>
  /\.wav$/i.test(name || path) ? 'audio/wav' : 'audio/mpeg';

/**
 * An end within a quarter second of the song's length counts as no trim: of 60 seconds, 59.8 gives
 * 0 and 59 stays 59. With an unknown length the result is 0 too.
 */
const trimEndOf = ({ trimEnd = 0, duration = 0 }: FilmSong): number =>
  trimEnd > 0 && trimEnd < duration - 0.25 ? trimEnd : 0;

const settingsOf = (
  film: HighlightsFilm,
  song: FilmSong,
  made: {
    preferencesId?: string;
    sources: NamedSource[];
    contract: SongContract;
    audit: FirstScanAudit;
    songFilename: string;
  },
): JobSettings => {
  const { documentary, weddingDate, fullMovieChapter, sourceMediaByPath = {} } = film;
  const songAnalysis = normalizeSongAnalysis(film.songAnalysis, song.duration ?? 0);
  // Moments count only on clips with a tag, as `marked` is drawn from `tagged`. Each pick is the
  // middle of its step: with steps of 10 seconds, moments at 0 and 10 become 5 and 15.
  const tagged = made.sources.filter(({ tag }) => tag);
  const marked = tagged.filter(({ moments }) => moments?.length);
  // Optional settings are spread in only when they hold something, so their keys are absent rather
  // than empty.
  return {
    mode: 'veloran',
    editorialPlanVersion: 1,
    supportsExtendedHolds: true,
    ...(made.preferencesId && { preferencesId: made.preferencesId }),
    ...(documentary && { documentary }),
    sourceMedia: Object.fromEntries(
      made.sources.map(({ path, cloudName }) => {
        // Looked up by path but stored under the cloud name, which is what the clip is called in
        // the job's file list.
        const media = sourceMediaByPath[path];
        const facts: SourceMedia = {
          source_fps: media?.source_fps || 0,
          in_camera_slow: media?.in_camera_slow === true,
        };
        return [cloudName, facts];
      }),
    ),
    ...(weddingDate && { weddingDate }),
    ...(fullMovieChapter && { fullMovieChapter }),
    firstScan: made.audit,
    clientProjectId: String(film.clientProjectId ?? ''),
    songFilename: made.songFilename,
    songTrimStart: song.trimStart || 0,
    songTrimEnd: trimEndOf(song),
    ...(songAnalysis && { songAnalysis }),
    approvedSongContract: made.contract,
    veloranSections: film.sections.map(({ id, label, start, end }) => ({
      id: normalizeSectionId(id),
      label,
      start,
      end,
    })),
    ...(tagged.length > 0 && {
      sourceTags: Object.fromEntries(
        tagged.map(({ cloudName, tag }) => [cloudName, normalizeSectionId(tag)]),
      ),
    }),
    ...(marked.length > 0 && {
      momentPicks: Object.fromEntries(
        marked.map(({ cloudName, moments = [], duration = 0 }) => [
          cloudName,
          moments.map((start) => start + momentStepSeconds(duration) / 2),
        ]),
      ),
    }),
  };
};

const nameSources = (film: HighlightsFilm, clips: FootageFile[]): NamedSource[] => {
  const sources = assignCloudNames(clips);
  // The caller hears the names before the count is checked, so also those of a film that is then
  // refused.
  film.onSourcesResolved?.(sources);
  if (sources.length === 0) throw new Error('No footage selected');
  if (sources.length > MOST_SOURCES)
    throw new Error(`Source cap exceeded: ${sources.length} files > ${MOST_SOURCES}`);
  return sources;
};

/**
 * The song comes last, after at most two maps; the slices in `createHighlightsJob` rest on that.
 */
const describePlain = (maps: MapFile[], song: FilmSong, songName: string, songSize: number) => [
  ...maps.map(({ id, name, path, size }) => ({ id, name, path, size, type: 'application/json' })),
  { id: 'song' as const, name: songName, path: song.path, size: songSize, type: songType(song) },
];

/** Checks the film, names its files and creates its job; nothing exists when any of it fails. */
export const createHighlightsJob = async (
  film: HighlightsFilm,
  bridge: DesktopBridge | undefined,
  signal?: Cancellation | null,
): Promise<HighlightsJob> => {
  const { song, sections, fullMovieChapter } = film;
  if (!song?.path) throw new Error('Song is missing');
  if (SHORT_CHAPTERS.has(fullMovieChapter?.id) && sections.length > MOST_SHORT_CHAPTER_SECTIONS)
    throw new Error('Choose up to 3 sections for this chapter.');
  const approved = await usableContract(film);
  const clips = uniqueSources(film.clips);
  const { map, audit } = firstScanGate(
    film.initialScan,
    clips,
    sections,
    approved,
    qualityReviewEnabled(),
    film.completedEvidence ?? [],
    film.capacityAllowance,
  );
  // The gate above has seen the contract as approved or refreshed; this form goes into the
  // settings.
  const contract = normalizeSongContract(approved);
  const sources = nameSources(film, clips);
  if (!bridge) throw new Error('Upload proxy engine is unavailable');

  // A file whose stats fail counts as 0 bytes. For the song that ends the attempt; a clip is still
  // listed, with size 0.
  const sizeOf = async (path: string) =>
    (await bridge.getFileStats(path).catch(() => null))?.size ?? 0;
  const songSize = await sizeOf(song.path);
  if (!songSize) throw new Error('Song file is unavailable');
  const sizes = await Promise.all(sources.map(({ path }) => sizeOf(path)));
  const duplicates = await writeDuplicateMap(bridge, map, sources);
  const sound = await writeSoundMap(bridge, film.audioMap, sources, film.clientProjectId ?? '');
  // Either map may be absent, so the later slices count with `maps.length` and not with a fixed
  // number.
  const maps = [duplicates, sound].filter((file) => file !== null);
  const preferences = await storePreferences(film, signal);
  // Chosen once the sources have their names, because a song that is called like a clip, in
  // whatever case, gets a prefix.
  const songFilename = songCloudName(song, sources);
  const plain = describePlain(maps, song, songFilename, songSize);

  const jobFile = ({ name, size, type }: (typeof plain)[number]): JobFile => ({
    name,
    size,
    contentType: type,
  });
  // These are the sizes of the clips as chosen, not of their prepared copies.
  const footage = sources.map(({ cloudName }, index) => ({
    name: cloudName,
    size: sizes[index] ?? 0,
  }));
  const newJob = {
    name: film.name,
    files: [...plain.slice(0, -1).map(jobFile), ...footage, ...plain.slice(-1).map(jobFile)],
    settings: settingsOf(film, song, { ...preferences, sources, contract, audit, songFilename }),
  };
  const job: CloudJob = await createJob(newJob, signal);
  // The names under which the files are stored are read back by position. With two maps and three
  // clips, entries 0 and 1 are the maps, 2 to 4 the clips and 5 the song.
  const names = job.uploads.map(({ filename }) => filename);
  const plainNames = [...names.slice(0, maps.length), ...names.slice(-1)];
  return {
    jobId: job.jobId,
    sources,
    sourceNames: names.slice(maps.length, -1),
    sourceSizes: sizes,
    plain: plain.map((file, index) => ({ ...file, filename: plainNames[index] ?? file.name })),
  };
};
