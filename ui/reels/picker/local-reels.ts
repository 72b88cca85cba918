import { createStore } from 'zustand';
import type { ResolvedPath } from '../../../common/bridge/media.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import { mapTexts } from '../../../common/map-texts.ts';
import { withNotes } from '../../../common/media/source.ts';
import type { ReelProject, ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { savedAfter, timeOf } from '../../../common/projects/times.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { missingFiles } from '../../media/missing-files.ts';
import { withSizes } from '../../media/offline-files.ts';
import { tellOffline } from '../../media/relink.ts';
import {
  listProject,
  revertProjects,
  useProjectsAndJobs,
} from '../../projects/jobs/projects-and-jobs.ts';
import type { RunStatus } from '../../projects/runs/run-status.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { createSaveTimer } from '../../shared/save-timer.ts';
import { filesOf, withKnownSizes } from '../model/picks.ts';
import { type ReelOrder, reelName, runRequest } from './run-request.ts';

/** The reel that is open, and the one that is being cut on this computer. */

export interface ReelFilm {
  path: string;
  /** Seconds of each of its shots. */
  cuts: number[];
}

export interface ReelRun {
  projectId: string;
  status: Exclude<RunStatus, 'idle'>;
  /** 0 to 100. */
  progress: number;
  error: string | null;
  /** What was made last of the project: an earlier run's until this one is done. */
  film: ReelFilm | null;
  /** What it brought was on screen. */
  isSeen: boolean;
  /** Its user went back from that to the picks. */
  isLeft: boolean;
}

interface OpenReel {
  /** Another one for each reel that is opened: its picker begins anew. */
  key: number;
  projectId: string | null;
  /** What the picker told last. */
  snapshot: ReelSnapshot | null;
  run: ReelRun | null;
}

const NO_REEL: OpenReel = { key: 0, projectId: null, snapshot: null, run: null };

const FAILED = 'Reel failed — check the log';

const storedReel = (id: string): ReelProject | undefined =>
  useProjectsAndJobs
    .getState()
    .projects.find(
      (project): project is ReelProject => project.type === 'reel' && project.id === id,
    );

const recordOf = (id: string, reel: ReelSnapshot, outputPath?: string): ReelProject => {
  const { id: _, ...stored }: Partial<ReelProject> = storedReel(id) ?? {};
  const savedAt = new Date(savedAfter(stored.savedAt)).toISOString();
  return {
    createdAt: savedAt,
    ...stored,
    ...(outputPath && { outputPath }),
    type: 'reel',
    name: reelName(reel, stored),
    reel,
    savedAt,
  };
};

const write = async (id: string, record: ReelProject): Promise<boolean> => {
  // Whoever writes next must know what this one wrote.
  listProject({ ...record, id });
  const isSaved = await desktopBridge()
    ?.saveProject(id, record)
    .catch((error) => console.error('[reel] not saved:', error));
  if (!isSaved) await revertProjects();
  return Boolean(isSaved);
};

/** A reel that cannot be saved is made all the same: false says so. */
const save = (id: string, reel: ReelSnapshot, outputPath?: string): Promise<boolean> =>
  write(id, recordOf(id, reel, outputPath));

/** A reel's name tells the day on which its user last worked on it: that stays. */
const rewrite = async (id: string, change: (reel: ReelSnapshot) => ReelSnapshot): Promise<void> => {
  const { id: _, ...stored }: Partial<ReelProject> = storedReel(id) ?? {};
  if (!stored.reel) return;
  const savedAt = new Date(timeOf(stored.savedAt) + 1).toISOString();
  await write(id, { ...stored, type: 'reel', reel: change(stored.reel), savedAt });
};

const newReelId = (): string => `reel_${Date.now().toString(36)}`;

export const createLocalReels = () => {
  const state = createStore<OpenReel>(() => NO_REEL);
  const runs = createRuns();

  /** The picks are on the disk as they are made: the window may end at any moment. */
  const saveOpen = async (): Promise<void> => {
    timer.noteWrite();
    const { key, projectId, snapshot } = state.getState();
    if (!projectId || !snapshot || (await save(projectId, snapshot))) return;
    window.dispatchEvent(new Event('tovix-project-save-error'));
    if (state.getState().key === key) timer.retry();
  };
  const timer = createSaveTimer(saveOpen);

  const saveWaiting = (): void => {
    if (timer.isWaiting()) void saveOpen();
  };

  /** For a page that is being left: it does not hear an answer any more. */
  const saveLast = (): void => {
    const { projectId, snapshot } = state.getState();
    if (timer.isWaiting() && projectId && snapshot)
      desktopBridge()?.saveProjectSync(projectId, recordOf(projectId, snapshot));
  };

  const changeRun = (change: Partial<ReelRun>): void =>
    state.setState(({ run }) => ({ run: run && { ...run, ...change } }));

  const followProgress = (still: () => boolean): (() => void) | undefined =>
    desktopBridge()?.onPipelineOutput(({ data }) => {
      const told = /PROGRESS_PCT:(\d+)/.exec(data)?.[1];
      if (told && still()) changeRun({ progress: Math.min(100, Number(told)) });
    });

  const runLocalReel = async (order: ReelOrder): Promise<void> => {
    const { clips, songPath } = order;
    if (clips.length === 0 || !songPath || state.getState().run?.status === 'processing') return;
    const still = runs.begin();
    // Another reel may be opened before this one's files are found.
    const { key, snapshot, projectId: open, run: before } = state.getState();
    const paths = clips.map(({ path }) => path);
    const known = withNotes([...new Set(paths)], snapshot ? filesOf(snapshot) : []);
    const missing = await missingFiles([...known, songPath]);
    if (!still()) return;
    if (missing.length > 0) return tellOffline(missing, known);

    const projectId = open ?? newReelId();
    const film = before?.projectId === projectId ? before.film : null;
    const run = { status: 'processing', progress: 0, error: null, film } as const;
    state.setState((now) => ({
      ...(now.key === key && { projectId }),
      run: { ...run, projectId, isSeen: false, isLeft: false },
    }));
    if (snapshot) await save(projectId, snapshot);
    if (!still()) return;

    const stopFollowing = followProgress(still);
    try {
      const name = snapshot ? reelName(snapshot, storedReel(projectId) ?? {}) : undefined;
      const made = await desktopBridge()?.runReel({ ...runRequest(order), name });
      if (!still()) return;
      const path = made?.code === 0 && made.outputPath;
      if (!path) return changeRun({ status: 'error', error: FAILED });
      changeRun({ status: 'done', film: { path, cuts: made.cuts }, progress: 100 });
      if (snapshot) await save(projectId, snapshot, path);
    } catch (error) {
      if (still()) changeRun({ status: 'error', error: errorMessage(error) || 'Reel failed' });
    } finally {
      stopFollowing?.();
    }
  };

  /** What is being cut is given up; the film before it stays. */
  const stop = async (): Promise<void> => {
    runs.drop();
    const { run } = state.getState();
    const isRunning = run?.status === 'processing';
    state.setState({
      run: run?.film ? { ...run, status: 'done', isSeen: true, isLeft: true } : null,
    });
    if (isRunning)
      await desktopBridge()
        ?.cancelPipeline('reels')
        .catch(() => false);
  };

  return {
    state,
    runLocalReel,
    cancel: async () => {
      await stop();
      addToast({ message: 'Cancelled' });
    },
    keep: (snapshot: ReelSnapshot) => {
      state.setState(({ projectId, snapshot: before }) => ({
        // The picker does not hear what its clips are known by.
        snapshot: before ? withKnownSizes(snapshot, filesOf(before)) : snapshot,
        projectId: projectId ?? newReelId(),
      }));
      timer.change();
    },
    saveWaiting,
    /** Files of a reel lie elsewhere now. */
    moveFiles: async (id: string, moved: ReadonlyMap<string, string>): Promise<void> => {
      const follow = (reel: ReelSnapshot) => mapTexts(reel, (text) => moved.get(text) ?? text);
      const { key, projectId, snapshot } = state.getState();
      if (projectId === id && snapshot) {
        state.setState({ key: key + 1, snapshot: follow(snapshot) });
        timer.change();
        return;
      }
      await rewrite(id, follow);
    },
    /** Of the open reel's clips, as they were found. */
    noteSizes: (asked: string[], found: ResolvedPath[]): void => {
      const { projectId, snapshot } = state.getState();
      if (!snapshot) return;
      const files = withSizes(filesOf(snapshot), asked, found);
      const known = withKnownSizes(snapshot, files);
      if (known === snapshot) return;
      state.setState({ snapshot: known });
      // What waits to be written has them.
      if (projectId && !timer.isWaiting())
        void rewrite(projectId, (reel) => withKnownSizes(reel, files));
    },
    follow: () => {
      window.addEventListener('beforeunload', saveLast);
      return () => window.removeEventListener('beforeunload', saveLast);
    },
    /** A saved reel, or a new one. */
    open: ({ id = null, reel = null }: { id?: string | null; reel?: ReelSnapshot | null } = {}) => {
      saveWaiting();
      state.setState(({ key }) => ({ key: key + 1, projectId: id, snapshot: reel }));
    },
    /** For a project that is removed: what is open, or made of it, would bring it back. */
    forget: (id: string): void => {
      const { key, projectId, run } = state.getState();
      if (run?.projectId === id) {
        void stop();
        state.setState({ run: null });
      }
      if (projectId !== id) return;
      timer.drop();
      state.setState({ key: key + 1, projectId: null, snapshot: null });
    },
    see: () => changeRun({ isSeen: true }),
    /** Back from the film, or from what went wrong, to the picks. */
    edit: () => changeRun({ isLeft: true }),
    /** For an account that signs out. */
    leave: () => {
      timer.drop();
      void stop();
      state.setState(({ key }) => ({ ...NO_REEL, key: key + 1 }));
    },
  };
};

export type LocalReels = ReturnType<typeof createLocalReels>;
