import type { StoreApi } from 'zustand/vanilla';
import type {
  FullMovieChapter,
  FullMovieProject,
  FullMovieState,
} from '../../common/projects/full-movie-project.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { savedAfter } from '../../common/projects/times.ts';
import { desktopBridge } from '../bridge.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { datedProjectName, guessWeddingDate } from '../projects/library/wedding-date.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import { inTime } from '../shared/in-time.ts';
import { withChanges } from '../shared/keep-identity.ts';
import { createRuns, type StillCurrent } from '../shared/latest-run.ts';
import { memoLast } from '../shared/memo-last.ts';
import { chapterHasInputs } from './model/chapters.ts';
import { type Ceremony, type MovieRecord, storeMovie } from './model/movie-record.ts';
import { createMovieCopy } from './movie-copy.ts';

const LOOK_MS = 500;
/** Without them the project is saved all the same. */
const TIMES_LIMIT_MS = 60_000;

/** What a save adds to the project, over what the movie itself tells. */
export type SaveExtra = Partial<Omit<FullMovieProject, 'zaze'>> &
  Pick<FullMovieState, 'result' | 'runState'>;

interface Parts {
  projectId: string;
  record: StoreApi<MovieRecord>;
  storage: ProjectStorage;
  getUserId: () => string | null;
  onSaved?: (project: LegacyProject) => void;
  /** Has the chapters' last changes in the record when it returns. */
  tellLast: () => void;
}

const listed = (projectId: string): LegacyProject | undefined =>
  useProjectsAndJobs.getState().projects.find(({ id }) => id === projectId);

/** The name that the user gave the project in the list; null while it has the movie's own. */
const givenName = (projectId: string): string | null => {
  const { name } = listed(projectId) ?? {};
  return name && !/^([\d.]+ — )?Full movie$/.test(name) ? name : null;
};

const captureTimes = async (paths: string[]): Promise<Record<string, number | null>> => {
  const times = desktopBridge()?.getCaptureTimes(paths, { fallbackToModified: false });
  return (await inTime(Promise.resolve(times), TIMES_LIMIT_MS).catch(() => null)) ?? {};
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

const cutTextOf = ({ live }: FullMovieChapter): string =>
  JSON.stringify({ ...live, runState: live?.runState?.status });

/** A cut moves on every moment: how far it is goes to the disk with whatever changes next. */
const isFurtherOnly = (now: FullMovieChapter, before: FullMovieChapter | undefined): boolean =>
  now === before ||
  (before !== undefined &&
    withChanges(before, { ...now, live: before.live }) === before &&
    cutTextOf(now) === cutTextOf(before));

/** The one place that writes a full movie: into its project, and beside it a copy that is never late. */
export const createMovieSaving = (parts: Parts) => {
  const { projectId, record, storage, getUserId, onSaved, tellLast } = parts;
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
  // One look for each list of cameras' files, however often the movie is saved.
  const timesOf = memoLast((files: string) => captureTimes(JSON.parse(files)));

  const weddingDate = async (): Promise<string | null> => {
    const { ceremony, chapters } = record.getState();
    const files = ceremony.cameras.flatMap((camera) => camera.files);
    const times = await timesOf(JSON.stringify(files));
    const dated = chapters.find(({ flow }) => flow?.weddingDate);
    return guessWeddingDate(files, times) ?? dated?.flow?.weddingDate ?? null;
  };

  const stored = (extra: SaveExtra = {}): FullMovieProject['zaze'] => {
    const movie = storeMovie(record.getState());
    const { cloudJobId = movie.cloudJobId, result, runState = movie.runState } = extra;
    return { ...movie, cloudJobId, result: result ?? movie.result, runState };
  };

  const write = async (extra: SaveExtra, still: StillCurrent): Promise<boolean> => {
    const zaze = stored(extra);
    isCopied = false;
    try {
      if (!(await copy.write(zaze, still))) return false;
      isCopied = true;
      const date = await weddingDate();
      if (!still() || isGivenUp || getUserId() !== owner) return false;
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

  return {
    save,
    keepCopy,
    giveUp: () => {
      isGivenUp = true;
    },

    follow: (): (() => void) => {
      const hasInputs = () => record.getState().chapters.some(chapterHasInputs);
      let isDirty = hasInputs();
      const stop = record.subscribe((now, before) => {
        const { chapters } = before;
        const hasChanged =
          now.chapters.length !== chapters.length ||
          now.chapters.some((chapter, place) => !isFurtherOnly(chapter, chapters[place])) ||
          now.viewedChapterId !== before.viewedChapterId ||
          now.sharedHighlightsId !== before.sharedHighlightsId;
        if ((hasChanged && hasInputs()) || isSetUpAnew(now.ceremony, before.ceremony))
          isDirty = true;
      });
      const look = async (): Promise<void> => {
        if (!isDirty) return;
        isDirty = false;
        if (!(await save())) isDirty = true;
      };
      const timer = setInterval(() => {
        // On a slow disk saves that overtake each other would never end.
        if (underWay === 0) void look();
      }, LOOK_MS);
      const leave = () => {
        tellLast();
        // Nothing else arrives any more; the project is brought up to it when it is opened.
        if (isDirty || !isCopied) keepCopy();
      };
      window.addEventListener('beforeunload', leave);
      return () => {
        clearInterval(timer);
        window.removeEventListener('beforeunload', leave);
        // Chapters that close with the movie tell their last changes.
        queueMicrotask(() => {
          stop();
          void look();
        });
      };
    },
  };
};
