import type { StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { desktopBridge } from '../../../bridge.ts';
import { droppedFilePath } from '../../../media/dropped-files.ts';
import {
  hasAudioExtension,
  isAppleDoubleFile,
  VIDEO_FILE_PATTERN,
} from '../../../media/file-kinds.ts';
import { mergeImportedFiles } from '../../../media/merge-imported-files.ts';
import { baseName } from '../../../projects/uploads/cloud-names.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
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

const DEEPEST_LEVEL = 4;
const MOST_FILES = 4000;
/** A shorter import would only flash. */
const PROGRESS_AFTER_MS = 400;
/** Progress moves on after as many. */
const PROBED_AT_ONCE = 48;

const isVideo = (path: string): boolean =>
  VIDEO_FILE_PATTERN.test(path) && !isAppleDoubleFile(path);

/** A folder that cannot be listed gives nothing. */
export const collectFolderVideos = async (folder: string): Promise<string[]> => {
  const found: string[] = [];
  const folders = [{ path: folder, level: 0 }];
  for (const { path, level } of folders) {
    if (found.length >= MOST_FILES) break;
    const entries =
      (await desktopBridge()
        ?.listDirectory(path)
        .catch(() => null)) ?? [];
    for (const entry of entries) {
      if (!entry.isDirectory && isVideo(entry.name)) found.push(entry.path);
      if (entry.isDirectory && !entry.name.startsWith('.') && level < DEEPEST_LEVEL)
        folders.push({ path: entry.path, level: level + 1 });
    }
  }
  return found;
};

/** Seconds by path; 0 for what cannot be read. */
const measureDurations = async (
  paths: string[],
  onMeasured: (count: number) => void = () => {},
): Promise<Record<string, number>> => {
  const durations: Record<string, number> = {};
  for (let at = 0; at < paths.length; at += PROBED_AT_ONCE) {
    const probed = await desktopBridge()
      ?.probeDurations(paths.slice(at, at + PROBED_AT_ONCE))
      .catch(() => null);
    Object.assign(durations, probed?.durationsByPath);
    onMeasured(Math.min(paths.length, at + PROBED_AT_ONCE));
  }
  return durations;
};

export const createImports = (editing: Editing, state: StoreApi<PoolState>) => {
  const { clips, host, setClips } = editing;
  let isOpen = false;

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
      const durations = await measureDurations(
        added.map(({ path }) => path),
        progress.tell,
      );
      if (!isOpen) return;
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
    for (const folder of folders) found.push(...(await collectFolderVideos(folder)));
    await importPaths([...found, ...files.filter(isVideo)]);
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
      const folders = new Set(paths.filter((path) => !VIDEO_FILE_PATTERN.test(path)));
      await importFoldersAndFiles([...folders], paths.filter(isVideo));
    },

    /** Reads the lengths that the host does not know. */
    measure: () => {
      isOpen = true;
      const unknown = clips.read().filter(({ path, duration }) => path && !(duration > 0));
      void measureDurations(unknown.map(({ path }) => path)).then((durations) => {
        if (!isOpen) return;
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
        isOpen = false;
      };
    },
  };
};
