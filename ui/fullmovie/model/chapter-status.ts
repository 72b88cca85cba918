import type { FullMovieChapter, LivePart } from '../../../common/projects/full-movie-project.ts';
import { counted } from '../../shared/format.ts';
import { filmIdOf } from './chapter-films.ts';
import { chapterHasInputs, chapterMode } from './chapters.ts';
import type {
  ChapterApi,
  ChapterMonitorEntry,
  ChapterProgress,
  MontageTimeline,
} from './hand-over.ts';
import type { Ceremony } from './movie-record.ts';
import { chapterStatusTexts } from './status-texts.ts';

/** What a chapter's panel has told last. */
export interface ChapterReport {
  isRunning?: boolean;
  progress?: ChapterProgress | null;
  api?: ChapterApi | null;
  monitor?: ChapterMonitorEntry | null;
  /** Of a montage that is finished. */
  timeline?: MontageTimeline | null;
  /** Its last run ended without a film, and its panel says why. */
  hasFailed?: boolean;
  /** Where its setup is shown although it has a film: the way there. */
  backToFilm?: (() => void) | null;
}

const NOTHING: ChapterReport = {};

type Reports = Record<string, ChapterReport | undefined>;

export const reportOf = (reports: Reports, { id }: FullMovieChapter): ChapterReport =>
  reports[id] ?? NOTHING;

const countFiles = (lists: { files?: string[] }[] = []): number =>
  lists.reduce((total, { files }) => total + (files?.length ?? 0), 0);

/** Recordings that were left out stay with the chapter, and have no part in its film. */
const filmedFiles = (live: LivePart | null | undefined): string[] => {
  const excluded = new Set(live?.excludedFiles);
  return (live?.files ?? []).filter((path) => !excluded.has(path));
};

export const chapterMetaText = (chapter: FullMovieChapter, ceremony: Ceremony): string => {
  const { multicam, live, flow, engine, modePending } = chapter;
  const mode = chapterMode(chapter);
  if (modePending) return 'No files yet';
  if (mode === 'multicam') {
    const count = countFiles(multicam?.cameras);
    return count > 0 || multicam?.audioFile
      ? counted(count, chapterStatusTexts(chapter).unit ?? 'file')
      : 'No files yet';
  }
  if (engine === 'zaze') {
    const count = countFiles(ceremony.cameras);
    return count > 0 || ceremony.recorderFiles.length > 0 ? counted(count, 'file') : 'No files yet';
  }
  const { length } = (mode === 'live' ? live?.files : flow?.files) ?? [];
  if (length === 0) return 'No files yet';
  const filmed = mode === 'live' ? filmedFiles(live).length : length;
  return `${filmed < length ? `${filmed} of ` : ''}${counted(length, 'file')}`;
};

export const isChapterDone = (
  chapter: FullMovieChapter,
  report: ChapterReport,
  ceremony: Ceremony,
): boolean => !report.api?.isOutdated && filmIdOf(chapter, report, ceremony) !== null;

export interface StatusPill {
  text: 'Processing' | 'Failed' | 'Done' | 'Ready' | 'Setup';
  tone: 'busy' | 'fail' | 'done' | 'ready' | 'idle';
}

/**
 * Another film of the chapter was tried in vain: the movie has the one of before, unless the new one has
 * its cuts already and only could not be rendered.
 */
export const keepsLastFilm = (
  chapter: FullMovieChapter,
  report: ChapterReport,
  ceremony: Ceremony,
): boolean =>
  chapterStatusPill(chapter, report, ceremony).tone === 'fail' &&
  isChapterDone(chapter, report, ceremony) &&
  report.timeline?.moviePath !== null;

const runOf = (chapter: FullMovieChapter, ceremony: Ceremony): string | undefined => {
  if (chapter.engine === 'zaze') return ceremony.phase;
  return chapterMode(chapter) === 'multicam' ? chapter.multicam?.runState?.status : undefined;
};

export const chapterStatusPill = (
  chapter: FullMovieChapter,
  report: ChapterReport,
  ceremony: Ceremony,
): StatusPill => {
  const run = runOf(chapter, ceremony);
  if (report.isRunning || run === 'running' || run === 'processing')
    return { text: 'Processing', tone: 'busy' };
  if (run === 'error') return { text: 'Failed', tone: 'fail' };
  if (report.hasFailed) return { text: 'Failed', tone: 'fail' };
  if (isChapterDone(chapter, report, ceremony)) return { text: 'Done', tone: 'done' };
  return report.api?.ready ? { text: 'Ready', tone: 'ready' } : { text: 'Setup', tone: 'idle' };
};

/** Chapters open one after the other; what they know of themselves comes with them. */
export const areOpen = (
  { chapters }: { chapters: FullMovieChapter[] },
  reports: Reports,
): boolean =>
  chapters.every(({ id, modePending }) => modePending || reports[id]?.api !== undefined);

/** The chapter has a place in the film: it has been given something to work on. */
export const isInFilm = (
  chapter: FullMovieChapter,
  { cameras }: Pick<Ceremony, 'cameras'>,
): boolean => (chapter.engine === 'zaze' ? countFiles(cameras) > 0 : chapterHasInputs(chapter));

/** Every file without which the chapter cannot be made. */
export const sourceFilesOf = (chapter: FullMovieChapter, ceremony: Ceremony): string[] => {
  const { engine, live, multicam, flow } = chapter;
  const mode = chapterMode(chapter);
  const ofCameras = (cameras: { files?: string[] }[] = []) =>
    cameras.flatMap(({ files = [] }) => files);
  if (engine === 'zaze') return [...ofCameras(ceremony.cameras), ...ceremony.recorderFiles];
  if (mode === 'live') return [...filmedFiles(live), ...(live?.recorders ?? [])];
  if (mode === 'multicam') {
    const sound = multicam?.recorderFiles ?? (multicam?.audioFile ? [multicam.audioFile] : []);
    return [...ofCameras(multicam?.cameras), ...sound];
  }
  return [...(flow?.files ?? []), ...(flow?.songs ?? [])].flatMap(({ path }) => path ?? []);
};
