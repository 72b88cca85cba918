import { createStore } from 'zustand/vanilla';
import { desktopBridge } from '../bridge.ts';
import { addToast, dismissToast } from '../kit/toasts.tsx';
import { counted } from '../shared/format.ts';
import { chooseFolder } from './choose-folder.ts';
import { findClaims, grantClaims } from './claims.ts';
import { noteFound } from './found-folders.ts';
import { missingFiles, offlineText } from './missing-files.ts';

/** A file that is called offline somewhere, or whose drive is asked for. */
export interface LostFile {
  path: string;
  /** Seconds, where they are known. */
  duration?: number;
}

/** Where files lie that were just looked for, by where they were: all that is open follows. */
export const relinked = createStore<{ moved: ReadonlyMap<string, string> }>(() => ({
  moved: new Map(),
}));

/** Looks for those of the files that are away in a folder that is asked for. */
export const relinkFiles = async (files: readonly LostFile[]): Promise<void> => {
  const bridge = desktopBridge();
  const folder = await chooseFolder();
  if (!bridge || !folder) return;
  const byPath = new Map(files.map((file) => [file.path, file]));
  const clips = [...byPath.values()].map(({ path, duration = 0 }, id) => ({ id, path, duration }));
  const away = new Set(await missingFiles([...byPath.keys()]));
  const lost = clips.filter(({ path }) => away.has(path));
  const claims = await findClaims(folder, lost, bridge.checkFilesExist);
  const { durationsByPath } = await bridge.probeDurations(claims.map(({ path }) => path));
  const granted = grantClaims(claims, clips, durationsByPath);
  const moved = new Map(
    lost.flatMap(({ id, path }): [string, string][] => {
      const now = granted.get(id);
      return now ? [[path, now]] : [];
    }),
  );
  const left = lost.length - moved.size;
  if (left > 0) addToast({ message: `${counted(left, 'file')} not found in that folder.` });
  if (moved.size === 0) return;
  relinked.setState({ moved });
  // Films that are closed follow when they are opened.
  noteFound(moved);
};

let offlineNotice: number | undefined;

/** Tells what is missed, and offers to look for it; whoever tries again hears it once. */
export const tellOffline = (missing: string[], clips: readonly LostFile[] = []): void => {
  const byPath = new Map(clips.map((clip) => [clip.path, clip]));
  const lost = missing.map((path) => byPath.get(path) ?? { path });
  if (offlineNotice !== undefined) dismissToast(offlineNotice);
  offlineNotice = addToast({
    message: offlineText(missing, [...byPath.keys()]),
    type: 'error',
    isPlain: true,
    action: { label: 'Relink…', onClick: () => void relinkFiles(lost) },
  });
};
