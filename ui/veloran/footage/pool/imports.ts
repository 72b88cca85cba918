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

/** A shorter import would only flash. */
const PROGRESS_AFTER_MS = 400;

export const createImports = (editing: Editing, state: StoreApi<PoolState>) => {
  const { clips, host, setClips } = editing;
  let isGone = false;

  const showProgress = (total: number) => {
    let loaded = 0;
    const timer = setTimeout(() => {
      state.setState({ progress: { total, loaded } });
      host().onLoadingChange?.(true);
    }, PROGRESS_AFTER_MS);
    return {
      tell: (count: number) => {
        loaded = count;
        if (state.getState().progress) state.setState({ progress: { total, loaded } });
      },
      end: () => {
        clearTimeout(timer);
        if (!state.getState().progress) return;
        state.setState({ progress: null });
        host().onLoadingChange?.(false);
      },
    };
  };

  const importPaths = async (paths: string[]) => {
    const known = new Set(clips.read().map(({ path }) => path));
    const fresh = [...new Set(paths)].filter((path) => !known.has(path));
    if (fresh.length === 0) return;
    host().onFilesImported?.(fresh);
    const files: FootageFile[] = fresh.map((path) => ({ path, name: baseName(path) }));
    const added = host().transformImportedFiles?.(files) ?? files;
    const progress = showProgress(added.length);
    try {
      const durations = await readDurations(
        added.map(({ path }) => path),
        progress.tell,
      );
      if (isGone) return;
      const measured = added.map((file) =>
        clipOf({ ...file, duration: durations[file.path] ?? 0 }),
      );
      setClips((latest) => mergeImportedFiles(latest, measured));
    } finally {
      progress.end();
    }
    // Ready-made for a scroll through them all; those in sight have asked for theirs already.
    void desktopBridge()
      ?.generatePostersBatch(fresh.map((filePath) => ({ filePath, clipId: filePath })))
      .catch(() => {});
  };

  const importFoldersAndFiles = async (folders: string[], files: string[]) => {
    const found: string[] = [];
    for (const folder of folders) found.push(...(await folderVideos(folder, () => !isGone)));
    const videos = [...found, ...files].filter(isVideoFile);
    const given = [...folders, ...files];
    if (videos.length > 0) await importPaths(videos);
    else if (given.length > 0 && !isGone) addToast({ message: noVideosIn(given), isPlain: true });
  };

  return {
    importFoldersAndFiles,

    browseFootage: async () => {
      const chosen = await desktopBridge()?.selectMedia();
      if (chosen) await importFoldersAndFiles(chosen.dirs, chosen.files);
    },

    dropFootage: async (drop: Pick<DataTransfer, 'files'>) => {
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
      const unknown = clips.read().filter(({ path, duration }) => path && !(duration > 0));
      void readDurations(unknown.map(({ path }) => path)).then((durations) => {
        if (isGone) return;
        setClips(
          (latest) =>
            mapSame(latest, (clip) => {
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
