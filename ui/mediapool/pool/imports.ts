import { isFootageName } from '../../../common/media/footage-name.ts';
import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { isVideoFile } from '../../media/file-kinds.ts';
import { baseName, folderOf } from '../../shared/base-name.ts';
import { mapSame } from '../../shared/keep-identity.ts';
import { readDurations } from '../../veloran/footage/durations.ts';
import { folderVideos, noVideosIn } from '../../veloran/footage/folder-videos.ts';
import { addPoolClips } from '../model/clips.ts';

export interface ImportProgress {
  /** 0 while the files are looked for. */
  total: number;
  loaded: number;
}

/** Brings footage into the pool. */
export interface Imports {
  /** Asks for files and folders. */
  browseFootage(): Promise<void>;
  addFootage(paths: string[]): Promise<void>;
}

interface Given {
  /** Whether the project is still the open one; its footage is read on behind other screens. */
  isOpen(): boolean;
  clips(): MediaPoolClip[];
  setClips(change: (latest: MediaPoolClip[]) => MediaPoolClip[]): void;
  show(progress: ImportProgress | null): void;
}

/** A shorter import would only flash. */
const PROGRESS_AFTER_MS = 400;

/** The folder that a drop is known by: the first one that was dropped, else that of its first file. */
export const keyFolderOf = (paths: string[]): string | undefined =>
  paths.find((path) => !isFootageName(path)) ?? (paths[0] && folderOf(paths[0]));

export const createImports = ({ isOpen, clips, setClips, show }: Given) => {
  /** Two may run at once: what one has read is not what the other still reads. */
  const running = new Set<ImportProgress>();

  const showAll = () => {
    const [total, loaded] = [...running].reduce(
      ([all, read], one) => [all + one.total, read + one.loaded],
      [0, 0],
    );
    show(running.size > 0 ? { total, loaded } : null);
  };

  const addFiles = async (found: string[], progress: ImportProgress) => {
    const files = [...new Set(found)].map((path) => ({ path, name: baseName(path) }));
    const known = new Set(clips().map(({ path }) => path));
    const fresh = files.filter(({ path }) => !known.has(path));
    if (fresh.length === 0) return;
    const paths = fresh.map(({ path }) => path);
    progress.total = fresh.length;
    const durations = await readDurations(paths, (count) => {
      progress.loaded = count;
      showAll();
    });
    if (!isOpen()) return;
    setClips((latest) => addPoolClips(latest, fresh, durations));
    // Ready-made for a scroll through them all; those in sight ask for theirs themselves.
    void desktopBridge()
      ?.generatePostersBatch(paths.map((filePath) => ({ filePath, clipId: filePath })))
      .catch(() => {});
  };

  const addFootage = async (paths: string[]) => {
    const progress = { total: 0, loaded: 0 };
    const timer = setTimeout(() => {
      running.add(progress);
      showAll();
    }, PROGRESS_AFTER_MS);
    try {
      const found: string[] = [];
      // Only a folder has no ending of its own to tell it by.
      for (const folder of paths.filter((path) => !isFootageName(path)))
        found.push(...(await folderVideos(folder, isOpen)));
      const videos = [...found, ...paths].filter(isVideoFile);
      if (videos.length > 0) await addFiles(videos, progress);
      else if (paths.length > 0 && isOpen())
        addToast({ message: noVideosIn(paths), isPlain: true });
    } finally {
      clearTimeout(timer);
      running.delete(progress);
      showAll();
    }
  };

  return {
    addFootage,
    browseFootage: async () => {
      const chosen = await desktopBridge()?.selectMedia();
      if (chosen) await addFootage([...chosen.dirs, ...chosen.files]);
    },

    /** Reads the lengths that a project does not tell, as one restored from a cloud job. */
    measure: async () => {
      const unknown = clips().filter(({ duration }) => !(duration > 0));
      const durations = await readDurations(unknown.map(({ path }) => path));
      if (!isOpen()) return;
      setClips((latest) =>
        mapSame(latest, (clip) => {
          const duration = clip.duration || durations[clip.path] || 0;
          return duration === clip.duration ? clip : { ...clip, duration };
        }),
      );
    },
  };
};
