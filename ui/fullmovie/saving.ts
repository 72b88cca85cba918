import type { StoreApi } from 'zustand/vanilla';
import type { SourceFile } from '../../common/media/source.ts';
import type { FullMovieProject, FullMovieState } from '../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { type StoredMovie, writeMovie } from '../../common/projects/stored-movie.ts';
import { savedAfter } from '../../common/projects/times.ts';
import { desktopBridge } from '../bridge.ts';
import type { Account } from '../film/place.ts';
import { findReplaced } from '../media/offline-files.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { datedProjectName, guessWeddingDate } from '../projects/library/wedding-date.ts';
import { inTime } from '../shared/in-time.ts';
import { createRuns, type StillCurrent } from '../shared/latest-run.ts';
import { memoLast } from '../shared/memo-last.ts';
import { isBegun } from './model/begun.ts';
import { areChanged } from './model/chapter-cut.ts';
import { type Ceremony, type MovieRecord, storeMovie } from './model/movie-record.ts';
import { createMovieCopy } from './movie-copy.ts';
import { sourcesIn } from './sources.ts';

/** The project is written whole: what a movie's chapters tell while they open is one change. */
const LOOK_MS = 500;
/** Without them the project is saved all the same. */
const TIMES_LIMIT_MS = 60_000;

/** What a save adds to the project, over what the movie itself tells. */
export type SaveExtra = Partial<Omit<FullMovieProject, 'zaze'>> &
  Pick<FullMovieState, 'result' | 'runState'>;

export interface SavingParts extends Account {
  projectId: string;
  /** Its project is on the disk. */
  isStored: boolean;
  onSaved?: (project: LegacyProject) => void;
  record: StoreApi<MovieRecord>;
  /** Has the chapters' last changes in the record when it returns. */
  tellLast: () => void;
}

export interface MovieSaving {
  /** False when the project could not be saved, or something newer is being saved. */
  save(extra?: SaveExtra): Promise<boolean>;
  /** For a page or an account that is left. */
  keepCopy(): void;
  /** For a project that was removed: nothing writes it any more. */
  giveUp(): void;
  /** From now on what changes is saved by itself, also once the movie was left. */
  begin(): void;
  /** What changed last is saved at once. */
  flush(): void;
}

export const listed = (projectId: string): LegacyProject | undefined =>
  useProjectsAndJobs.getState().projects.find(({ id }) => id === projectId);

/** The name that the user gave the project in the list; null while it has the movie's own. */
export const givenName = (projectId: string): string | null => {
  const { name } = listed(projectId) ?? {};
  return name && !/^([\d.]+ — )?Full movie$/.test(name) ? name : null;
};

/** Those of another wedding's files, which lie in the places of the movie's own, tell nothing of its day. */
const captureTimes = async (files: SourceFile[]): Promise<Record<string, number | null>> => {
  const paths = files.map(({ path }) => path);
  const look = desktopBridge()?.getCaptureTimes(paths, { fallbackToModified: false });
  const [times, others] = await Promise.all([
    inTime(Promise.resolve(look), TIMES_LIMIT_MS).catch(() => null),
    findReplaced(files, TIMES_LIMIT_MS),
  ]);
  return Object.fromEntries(Object.entries(times ?? {}).filter(([path]) => !others.has(path)));
};

/** What its user put together is lost otherwise until the ceremony is cut. */
const isSetUpAnew = (now: Ceremony, before: Ceremony): boolean => {
  const hasFiles = ({ cameras, recorderFiles }: Ceremony) =>
    recorderFiles.length > 0 || cameras.some(({ files }) => files.length > 0);
  const hasChanged =
    now.cameras !== before.cameras ||
    now.recorderFiles !== before.recorderFiles ||
    now.cameraAudioCamId !== before.cameraAudioCamId ||
    now.ambienceCam !== before.ambienceCam;
  return hasChanged && (hasFiles(now) || hasFiles(before));
};

/** Writes a full movie that is worked on: into its project, and beside it a copy that is never late. */
export const createMovieSaving = (parts: SavingParts): MovieSaving => {
  const { projectId, record, storage, getUserId, onSaved, tellLast } = parts;
  let { isStored } = parts;
  const runs = createRuns();
  const owner = getUserId();
  let lastTime: unknown = listed(projectId)?.savedAt;
  const nextTime = (): number => {
    const time = savedAfter(lastTime);
    lastTime = time;
    return time;
  };
  const copy = createMovieCopy({
    ...{ projectId, nextTime },
    key: `tovix.veloran.fullMovie.${projectId}.${owner}`,
    writes: storage.writesOf(owner),
  });
  let isCopied = true;
  let isGivenUp = false;
  const isOwn = (): boolean => !isGivenUp && getUserId() === owner;
  // One look for each list of cameras' files, however often the movie is saved.
  const timesOf = memoLast((files: string) => captureTimes(JSON.parse(files)));

  const weddingDate = async (): Promise<string | null> => {
    const { ceremony, chapters } = record.getState();
    const files = ceremony.cameras.flatMap((camera) => camera.files);
    const times = await timesOf(JSON.stringify(sourcesIn(record.getState(), files)));
    const dated = chapters.find(({ flow }) => flow?.weddingDate);
    const told = guessWeddingDate(files, times) ?? dated?.flow?.weddingDate;
    // Its drive may be away since.
    return told ?? listed(projectId)?.weddingDate ?? null;
  };

  const stored = (extra: SaveExtra = {}): StoredMovie => {
    const movie = storeMovie(record.getState());
    const { cloudJobId = movie.cloudJobId, result, runState = movie.runState } = extra;
    return writeMovie({ ...movie, cloudJobId, result: result ?? movie.result, runState });
  };

  const write = async (extra: SaveExtra, still: StillCurrent): Promise<boolean> => {
    if (!isOwn()) return false;
    const zaze = stored(extra);
    isCopied = false;
    try {
      if (!(await copy.write(zaze, still))) return false;
      isCopied = true;
      const date = await weddingDate();
      if (!still() || !isOwn()) return false;
      const project: FullMovieProject = {
        type: 'zaze',
        name: givenName(projectId) ?? datedProjectName(date, 'Full movie'),
        weddingDate: date,
        savedAt: nextTime(),
        status: zaze.runState?.status,
        ...extra,
        zaze: {},
      };
      const saved = await desktopBridge()?.saveProject(projectId, project, {
        returnSnapshot: true,
        movieKey: copy.key,
      });
      isStored ||= Boolean(saved);
      if (saved && typeof saved === 'object') onSaved?.({ ...saved, type: 'zaze', zaze });
      return Boolean(saved);
    } catch {
      return false;
    }
  };

  let latest: Promise<boolean>;
  let underWay = 0;
  const save = (extra: SaveExtra = {}): Promise<boolean> => {
    const still = runs.begin();
    underWay += 1;
    latest = write(extra, still)
      .finally(() => {
        underWay -= 1;
      })
      // One that was overtaken has not failed: the later one saves what both were to save.
      .then((isSaved) => isSaved || (!still() && latest));
    return latest;
  };

  const keepCopy = (): void => copy.writeNow(stored());

  let hasBegun = false;
  let isDirty = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const look = async (): Promise<void> => {
    clearTimeout(timer);
    timer = undefined;
    if (!isDirty || !isOwn()) return;
    // On a slow disk saves that overtake each other would never end.
    if (underWay > 0) return lookSoon();
    isDirty = false;
    if (await save()) return;
    isDirty = true;
    lookSoon();
  };
  const lookSoon = (): void => {
    timer ??= setTimeout(look, LOOK_MS);
  };

  const hear = (now: MovieRecord, before: MovieRecord): void => {
    const hasChanged =
      // How far a cut is goes to the disk with whatever changes next.
      areChanged(now.chapters, before.chapters) ||
      now.viewedChapterId !== before.viewedChapterId ||
      now.sources !== before.sources ||
      now.sharedHighlightsId !== before.sharedHighlightsId;
    // Of a movie that is on the disk everything counts, also that its last footage is gone.
    const isWanted = hasChanged && (isStored || isBegun(now));
    if (isWanted || isSetUpAnew(now.ceremony, before.ceremony)) isDirty = true;
    if (isDirty) lookSoon();
  };

  return {
    save,
    keepCopy,
    giveUp: () => {
      isGivenUp = true;
    },

    begin: () => {
      isDirty ||= isBegun(record.getState());
      if (isDirty) lookSoon();
      if (hasBegun) return;
      hasBegun = true;
      record.subscribe(hear);
      window.addEventListener('beforeunload', () => {
        if (!isOwn()) return;
        tellLast();
        // Nothing else arrives any more; the project is brought up to it when it is opened.
        if (isDirty || !isCopied) keepCopy();
      });
    },
    flush: () => void look(),
  };
};
