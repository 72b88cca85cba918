import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FullMovieChapter, FullMovieState } from '../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import type { Account } from '../film/place.ts';
import { withChanges } from '../shared/keep-identity.ts';
import { createGenerate } from './generate.ts';
import { keepMovie, keptMovie } from './kept-movies.ts';
import { changeChapter } from './model/chapter-list.ts';
import type { ChapterReport } from './model/chapter-status.ts';
import { type ChapterReports, isSameProgress } from './model/hand-over.ts';
import type { Ceremony, MovieRecord } from './model/movie-record.ts';
import { createUploadTotal } from './model/run-report.ts';
import { followMovedFiles } from './moved-files.ts';
import type { SaveExtra } from './saving.ts';
import { createSharing, type Sharing } from './sharing.ts';
import { followSources } from './sources.ts';

/** What the screen shows beside the movie itself. */
export interface MovieScreen {
  /** What its user has to know, or to do. */
  message: string;
  /** What a chapter does at the moment. */
  notice: string;
  /** The chapter whose drive a message asks for: the message goes when its files are there. */
  awaited: { message: string; chapterId: string } | null;
  /** Generate is starting the chapters: nothing else can be done meanwhile. */
  isStarting: boolean;
  /** The chapter whose name is open for editing. */
  namingId: string | null;
}

/** A full movie under way: its record, what its chapters tell, and what changes them. */
export interface Movie {
  projectId: string;
  account: Account;
  /** Its films were looked after when it was opened. */
  isReopened: boolean;
  /** Saves this movie and opens another project in its place. */
  openProject?(id: string): Promise<void>;
  record: StoreApi<MovieRecord>;
  /** By chapter id. */
  reports: StoreApi<Record<string, ChapterReport | undefined>>;
  screen: StoreApi<MovieScreen>;
  /** Percent of all footage that goes up, by what the chapters tell; null: none does. */
  uploadTotal: ReturnType<typeof createUploadTotal>;
  changeChapters(change: (chapters: FullMovieChapter[]) => FullMovieChapter[]): void;
  changeCeremony(changes: Partial<Ceremony>): void;
  /** Takes what a chapter's panel tells; the same functions for as long as the movie is open. */
  reportsOf(chapterId: string): ChapterReports & {
    onReport(report: ChapterReport): void;
    /** Before the movie is copied for the last time: what the chapter has not told yet. */
    onLastCopy(tell: () => void): () => void;
  };
  /** False when the project could not be saved, or something newer is being saved. */
  save(extra?: SaveExtra): Promise<boolean>;
  /** "Generate full movie": starts every chapter that is not made yet. */
  generate(): Promise<void>;
  /** Takes over the footage of the highlights film that is open beside it. */
  adopt: Sharing['adopt'];
  /** For a sign-out: afterwards nothing of the movie reaches its owner any more. */
  leave(): void;
  /** Calls back when the movie is left, until the returned function is called. */
  onLeave(save: () => void): () => void;
  /** Shares its footage and saves by itself until the returned function is called. */
  open(): () => void;
  /** Its chapters are closed, or close: what they tell is no change of theirs. */
  isLeft(): boolean;
}

export interface MovieParts extends Account {
  /** Null for a movie that begins anew. */
  projectId: string | null;
  initial: (FullMovieState & { openChapterId?: string | null }) | null;
  onSaved?: (project: LegacyProject) => void;
  onOpenProject?: (id: string) => void;
}

export const createMovie = (parts: MovieParts): Movie => {
  const projectId = parts.projectId ?? `zaze_${crypto.randomUUID()}`;
  const isReopened = parts.initial !== null || keptMovie(parts, projectId) !== null;
  const { record, saving, untold } = keepMovie({
    ...parts,
    projectId,
    isStored: parts.projectId !== null,
  });
  const reports = createStore<Record<string, ChapterReport | undefined>>(() => ({}));
  const screen = createStore<MovieScreen>(() => ({
    message: '',
    notice: '',
    awaited: null,
    isStarting: false,
    namingId: null,
  }));

  const leaving = new Set<() => void>();
  const sharing = createSharing(record, isReopened);

  const changeChapters: Movie['changeChapters'] = (change) => {
    const { chapters } = record.getState();
    const next = change(chapters);
    if (next !== chapters) record.setState({ chapters: next });
  };

  const report = (id: string, news: ChapterReport): void => {
    const known = reports.getState()[id];
    const isNew = Object.entries(news).some(
      ([name, value]) => known?.[name as keyof ChapterReport] !== value,
    );
    if (isNew) reports.setState({ [id]: { ...known, ...news } });
  };
  const told = new Map<string, ReturnType<Movie['reportsOf']>>();
  const reportsOf: Movie['reportsOf'] = (id) => {
    const known = told.get(id);
    if (known) return known;
    const own: ReturnType<Movie['reportsOf']> = {
      onReport: (news) => report(id, news),
      onLastCopy: (tell) => {
        untold.add(tell);
        return () => untold.delete(tell);
      },
      onApi: (api) => report(id, { api }),
      onRunning: (isRunning) => report(id, { isRunning }),
      onMonitor: (monitor) => report(id, { monitor }),
      onProgress: (progress) => {
        if (!isSameProgress(reports.getState()[id]?.progress, progress)) report(id, { progress });
      },
      onChange: (part) =>
        changeChapters((chapters) =>
          changeChapter(chapters, id, (chapter) => withChanges<FullMovieChapter>(chapter, part)),
        ),
    };
    told.set(id, own);
    return own;
  };

  let isLeft = false;
  const { onOpenProject } = parts;
  const movie: Movie = {
    projectId,
    account: parts,
    isReopened,
    ...(onOpenProject && {
      openProject: async (id) => {
        await saving.save();
        onOpenProject(id);
      },
    }),
    record,
    reports,
    screen,
    uploadTotal: createUploadTotal(),
    changeChapters,
    changeCeremony: (changes) =>
      record.setState(({ ceremony }) => ({ ceremony: { ...ceremony, ...changes } })),
    reportsOf,
    save: saving.save,
    generate: createGenerate({ record, reports, screen, save: saving.save }),
    adopt: sharing.adopt,
    leave: () => {
      for (const leave of leaving) leave();
      saving.keepCopy();
    },
    onLeave: (leave) => {
      leaving.add(leave);
      return () => leaving.delete(leave);
    },
    isLeft: () => isLeft,
    open: () => {
      isLeft = false;
      saving.begin();
      const stops = [sharing.follow(), followMovedFiles(record), followSources(record)];
      return () => {
        isLeft = true;
        for (const stop of stops) stop();
        // Chapters that close with the movie tell their last changes.
        queueMicrotask(saving.flush);
      };
    },
  };
  return movie;
};
