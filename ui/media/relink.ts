import type { SourceFile } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { addToast, dismissToast } from '../kit/toasts.tsx';
import { counted } from '../shared/format.ts';
import { chooseFolder } from './choose-folder.ts';
import { type Claim, findClaims, grantClaims } from './claims.ts';
import { noteFound } from './found-folders.ts';
import { missingFiles, offlineText } from './missing-files.ts';
import { tellRelinked } from './relinked.ts';

/** A file that is called offline somewhere, or whose drive is asked for, with what is noted of it. */
export type LostFile = SourceFile;

/** All that is open follows, and films that are closed when they are opened. */
const follow = (moved: ReadonlyMap<string, string>, files: readonly LostFile[]): void => {
  tellRelinked(moved, files);
  noteFound(moved);
};

/** From then on these files are what the films know. */
const takeVersions = async (claims: Claim[]): Promise<void> =>
  desktopBridge()?.takeNewVersions(
    claims.map(({ clip: { bytes, duration }, path }) => ({ path, bytes, duration })),
  );

const takeNewVersions = async (claims: Claim[]): Promise<void> => {
  await takeVersions(claims);
  const isElsewhere = ({ clip, path }: Claim) => clip.path !== path;
  follow(
    new Map(claims.filter(isElsewhere).map(({ clip, path }) => [clip.path, path])),
    claims.map(({ clip }) => clip),
  );
};

let refusal: number | undefined;

/** Tells of files that were not taken; whoever has exported them anew may want them. */
export const tellOthers = (claims: Claim[]): void => {
  // Another folder was tried since.
  if (refusal !== undefined) dismissToast(refusal);
  // Other versions of those that were found are wanted no more.
  const own = claims.filter(({ isSame }) => isSame);
  if (own.length > 0) void takeVersions(own).catch(() => {});
  const others = claims.filter(({ isSame }) => isSame === false);
  const { length } = others;
  if (length === 0) return;
  refusal = addToast({
    message: `${length} of these files ${length === 1 ? 'is another' : 'are others'} of the same name.`,
    type: 'error',
    durationMs: Infinity,
    action: {
      label: length === 1 ? 'Use it anyway' : 'Use them anyway',
      onClick: () => void takeNewVersions(others),
    },
  });
};

/** Looks for those of the files that are away in a folder that is asked for. */
export const relinkFiles = async (files: readonly LostFile[]): Promise<void> => {
  const bridge = desktopBridge();
  const folder = await chooseFolder();
  if (!bridge || !folder) return;
  const byPath = new Map(files.map((file) => [file.path, file]));
  const clips = [...byPath.values()].map((file, id) => ({ duration: 0, ...file, id }));
  const away = new Set(await missingFiles(clips));
  const lost = clips.filter(({ path }) => away.has(path));
  const claims = await findClaims(folder, lost, bridge.checkFilesExist);
  const granted = grantClaims(claims, clips);
  const moved = new Map(
    lost.flatMap(({ id, path }): [string, string][] => {
      const now = granted.get(id);
      return now ? [[path, now]] : [];
    }),
  );
  tellOthers(claims);
  const others = claims.filter(({ isSame }) => isSame === false);
  const left = lost.length - moved.size - others.length;
  if (left > 0) addToast({ message: `${counted(left, 'file')} not found in that folder.` });
  follow(moved, lost);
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
