import type { StoreApi } from 'zustand/vanilla';
import type { FullMovieChapter } from '../../common/projects/full-movie-project.ts';
import { desktopBridge } from '../bridge.ts';
import { allFilesOnline } from '../media/files-online.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { cutOfChapter } from './model/chapter-cut.ts';
import {
  type ChapterReport,
  chapterStatusPill,
  isChapterDone,
  reportOf,
  sourceFilesOf,
} from './model/chapter-status.ts';
import type { MovieRecord } from './model/movie-record.ts';
import type { MovieScreen } from './movie.ts';
import { sourcesIn } from './sources.ts';

type Reports = Record<string, ChapterReport | undefined>;

interface Parts {
  record: StoreApi<MovieRecord>;
  reports: StoreApi<Reports>;
  screen: StoreApi<MovieScreen>;
  save: () => Promise<boolean>;
}

const NOT_READY = 'Chapters need to be ready or removed.';

/** Some chapter, or the ceremony, is being made. */
export const isMaking = ({ chapters, ceremony }: MovieRecord, reports: Reports): boolean =>
  chapters.some(
    (chapter) => chapterStatusPill(chapter, reportOf(reports, chapter), ceremony).tone === 'busy',
  );

/** Chapters without a film, and whether the movie lacks something that they cannot be made without. */
const openChapters = ({ chapters, ceremony }: MovieRecord, reports: Reports) => {
  const open = chapters.filter(
    (chapter) => !isChapterDone(chapter, reportOf(reports, chapter), ceremony),
  );
  const areReady = open.every((chapter) => reportOf(reports, chapter).api?.ready);
  return { open, isIncomplete: chapters.length === 0 || !areReady };
};

/** Why a chapter has no film: its own card, which says so too, may be closed. */
const failureNow = ({ chapters, ceremony }: MovieRecord, reports: Reports): string => {
  const failed = chapters.find((chapter) => {
    const report = reportOf(reports, chapter);
    const { tone } = chapterStatusPill(chapter, report, ceremony);
    return tone === 'fail' && !isChapterDone(chapter, report, ceremony);
  });
  if (!failed) return '';
  const cut = failed.engine === 'zaze' ? ceremony : cutOfChapter(failed);
  const reason = sanitizeErrorMessage(failed.flow?.runError || cut.error);
  return reason && `${failed.name}: ${reason}`;
};

/** What stands beside Generate; that chapters are missing holds for as long as they are. */
export const messageNow = (message: string, record: MovieRecord, reports: Reports): string => {
  if (!message) return failureNow(record, reports);
  if (message !== NOT_READY) return message;
  const { open, isIncomplete } = openChapters(record, reports);
  if (!isIncomplete) return '';
  const lacking = open.find((chapter) => reportOf(reports, chapter).api?.missing);
  return lacking ? `${lacking.name} needs ${reportOf(reports, lacking).api?.missing}.` : message;
};

const textOf = (error: unknown): string =>
  sanitizeErrorMessage(error instanceof Error ? error.message : '') || 'The film could not start.';

export const createGenerate = ({ record, reports, screen, save }: Parts) => {
  /** Asks for the drive of the first chapter that lacks files; empty when none does. */
  const askForDrive = async (chapters: FullMovieChapter[]): Promise<string> => {
    const { ceremony } = record.getState();
    const check = desktopBridge()?.checkFilesExist;
    for (const chapter of chapters) {
      const files = sourcesIn(record.getState(), sourceFilesOf(chapter, ceremony));
      if (files.length === 0 || (await allFilesOnline(files, check))) continue;
      const message = `${chapter.name}: connect the drive with the original files.`;
      screen.setState({ awaited: { message, chapterId: chapter.id } });
      return message;
    }
    return '';
  };

  /** What keeps the chapters from being made; empty when nothing does. */
  const prepare = async (chapters: FullMovieChapter[]): Promise<string> => {
    // A chapter whose drive is away is not ready for that reason alone.
    const away = await askForDrive(chapters);
    if (away) return away;
    if (openChapters(record.getState(), reports.getState()).isIncomplete) return NOT_READY;
    for (const chapter of chapters) {
      const { api } = reportOf(reports.getState(), chapter);
      if ((await api?.preflight?.()) !== false) continue;
      // By now the chapter may say itself what it lacks.
      const { missing } = reportOf(reports.getState(), chapter).api ?? {};
      return missing ? NOT_READY : `${chapter.name}: finish the chapter setup first.`;
    }
    return (await save()) ? '' : 'Could not save the project. Please try again.';
  };

  const start = async (chapter: FullMovieChapter): Promise<void> => {
    try {
      await reportOf(reports.getState(), chapter).api?.run();
    } catch (error) {
      screen.setState({ message: `${chapter.name}: ${textOf(error)}` });
    }
  };

  return async (): Promise<void> => {
    const told = reports.getState();
    if (screen.getState().isStarting || isMaking(record.getState(), told)) return;
    const { open } = openChapters(record.getState(), told);
    if (open.length === 0) {
      screen.setState({ message: NOT_READY });
      return;
    }
    screen.setState({ isStarting: true, message: '', awaited: null });
    try {
      const message = await prepare(open);
      if (message) screen.setState({ message });
      else for (const chapter of open) void start(chapter);
    } catch (error) {
      screen.setState({ message: textOf(error) });
    } finally {
      screen.setState({ isStarting: false });
    }
  };
};
