/*
 * Takes videos from a file dialog, a drop or given paths into the pool's clips, and reads how long
 * they are. Each way ends in importFoldersAndFiles, which searches the folders and hands the
 * videos to importPaths; that one drops known paths, lets the host change the rest, measures them
 * and merges them in as one change. Imports can overlap, so each has its own counts, and those
 * that run long enough are added up for the pool's state. The function that measure returns sets
 * isGone, after which work still under way no longer changes the clips.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { isFootageName } from '../../../../common/media/footage-name.ts';
import { desktopBridge } from '../../../bridge.ts';
import { addToast } from '../../../kit/toasts.tsx';
import { droppedFilePath } from '../../../media/dropped-files.ts';
import { hasAudioExtension, isVideoFile } from '../../../media/file-kinds.ts';
import { mergeImportedFiles } from '../../../media/merge-imported-files.ts';
import { baseName } from '../../../shared/base-name.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { readDurations } from '../durations.ts';
import { folderVideos, noVideosIn } from '../folder-videos.ts';
import { clipOf } from './clips.ts';
import type { Editing } from './editing.ts';
import type { PoolState } from './pool.ts';

/** Brings footage into a pool. */
export interface Imports {
  /** Asks for files and folders. */
  browseFootage(): Promise<void>;
  dropFootage(drop: Pick<DataTransfer, 'files'>): Promise<void>;
  importFoldersAndFiles(folders: string[], files: string[]): Promise<void>;
}

/** How many of an import's files are read; none are known while they are looked for. */
export interface ImportProgress {
  total: number;
  loaded: number;
}

type TellProgress = (progress: Partial<ImportProgress>) => void;

/** A shorter import would only flash. */
const PROGRESS_AFTER_MS = 400;

export const createImports = (editing: Editing, state: StoreApi<PoolState>) => {
  const { clips, host, setClips } = editing;
  let isGone = false;

  /** Those that take a while; more may come before the first is through. */
  const shown = new Set<ImportProgress>();

  const draw = () => {
    // Two imports at 3 of 10 and 1 of 5 show as 4 of 15.
    const sum = (name: keyof ImportProgress) =>
      [...shown].reduce((all, progress) => all + progress[name], 0);
    // Must be read before the new state is set: the host hears true when progress appears and
    // false when the last import ends, but nothing for the steps between.
    const isFirst = state.getState().progress === null;
    const isOver = shown.size === 0;
    state.setState({ progress: isOver ? null : { total: sum('total'), loaded: sum('loaded') } });
    if (isFirst || isOver) host().onLoadingChange?.(!isOver);
  };

  const showProgress = () => {
    const own: ImportProgress = { total: 0, loaded: 0 };
    const timer = setTimeout(() => {
      shown.add(own);
      draw();
    }, PROGRESS_AFTER_MS);
    return {
      tell: (progress: Partial<ImportProgress>) => {
        // Counts are kept even before the import is shown, so that the first drawing after the
        // delay has them up to date.
        Object.assign(own, progress);
        if (shown.has(own)) draw();
      },
      end: () => {
        clearTimeout(timer);
        // An import that ended within the delay was never in the set, so nothing is drawn and the
        // host hears nothing.
        if (shown.delete(own)) draw();
      },
    };
  };

  const importPaths = async (paths: string[], onProgress: TellProgress) => {
    const known = new Set(clips.getState().map(({ path }) => path));
    // The same file may come from a folder and by itself; the set leaves one of it. If all are
    // known already, the import ends here, before the host is told.
    const fresh = [...new Set(paths)].filter((path) => !known.has(path));
    if (fresh.length === 0) return;
    host().onFilesImported?.(fresh);
    const files: FootageFile[] = fresh.map((path) => ({ path, name: baseName(path) }));
    // The host may answer with a different number of files, so the total counts its answer.
    const added = host().transformImportedFiles?.(files) ?? files;
    onProgress({ total: added.length });
    const durations = await readDurations(
      added.map(({ path }) => path),
      (loaded) => onProgress({ loaded }),
    );
    if (isGone) return;
    // A file whose length could not be read still comes in, with 0, which measure counts as
    // unknown.
    const measured = added.map((file) => clipOf({ ...file, duration: durations[file.path] ?? 0 }));
    // Merges into the clips as they are now, since they may have changed while the lengths were
    // read.
    setClips((latest) => mergeImportedFiles(latest, measured));
    // Ready-made for a scroll through them all; those in sight have asked for theirs already.
    void desktopBridge()
      ?.generatePostersBatch(fresh.map((filePath) => ({ filePath, clipId: filePath })))
      .catch(() => {});
  };

  const importFoldersAndFiles = async (folders: string[], files: string[]) => {
    const progress = showProgress();
    try {
      const found: string[] = [];
      for (const folder of folders) found.push(...(await folderVideos(folder, () => !isGone)));
      const videos = [...found, ...files].filter(isVideoFile);
      const given = [...folders, ...files];
      // Videos that are all known already give no message; it is only for a choice without any
      // video. Nothing chosen at all stays silent too.
      if (videos.length > 0) await importPaths(videos, progress.tell);
      else if (given.length > 0 && !isGone) addToast({ message: noVideosIn(given), isPlain: true });
    } finally {
      // Also needed when a folder cannot be read: otherwise the timer would go on to show an
      // import that is over.
      progress.end();
    }
  };

  return {
    importFoldersAndFiles,

    browseFootage: async () => {
      const chosen = await desktopBridge()?.selectMedia();
      if (chosen) await importFoldersAndFiles(chosen.dirs, chosen.files);
    },

    dropFootage: async (drop: Pick<DataTransfer, 'files'>) => {
      // Only an explicit false forbids it; a host that leaves this open allows drops.
      if (host().allowAdd === false) return;
      const paths = Array.from(drop.files)
        .filter((file) => !hasAudioExtension(file) && !file.type.startsWith('audio/'))
        .map((file) => droppedFilePath(file))
        .filter(Boolean);
      // Only a folder has no ending of its own to tell it by.
      const folders = new Set(paths.filter((path) => !isFootageName(path)));
      await importFoldersAndFiles([...folders], paths.filter(isVideoFile));
    },

    /** Reads the lengths that the host does not know. */
    measure: () => {
      host().onLoadingChange?.(false);
      // Put this way round, the test also catches a length that is missing or NaN, not just 0.
      const unknown = clips.getState().filter(({ path, duration }) => path && !(duration > 0));
      void readDurations(unknown.map(({ path }) => path)).then((durations) => {
        if (isGone) return;
        // Filling in lengths is no edit of the user's, so it leaves no step to undo.
        setClips(
          (latest) =>
            mapSame(latest, (clip) => {
              // A length that the clip got during the reading wins over the one just read.
              const duration = clip.duration || durations[clip.path] || 0;
              return duration === clip.duration ? clip : { ...clip, duration };
            }),
          { recordHistory: false },
        );
      });
      return () => {
        isGone = true;
      };
    },
  };
};
