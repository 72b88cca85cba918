import type { FlowState } from '../../../common/films/flow.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { withNotes } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { allFilesOnline } from '../../media/files-online.ts';

/**
 * Whether a round's film shows other files than its own: another wedding's may have lain in their places,
 * and been taken for them, when it was made.
 */
export const isMadeOfOthers = async (
  { picks }: Pick<DraftRound, 'picks'>,
  { files, made }: Pick<FlowState, 'files' | 'made'>,
): Promise<boolean> => {
  const shown = new Map(picks.flatMap(({ file, bytes }) => (bytes ? [[file, bytes]] : [])));
  if (shown.size === 0) return false;
  const own = withNotes([...shown.keys()], files, made?.files ?? []);
  const others = own.flatMap(({ path, bytes }) => {
    const seen = shown.get(path);
    return bytes && seen !== bytes ? [{ path, bytes: seen }] : [];
  });
  // Their user may have wanted a new version of them, which lies there then.
  return others.length > 0 && !(await allFilesOnline(others, desktopBridge()?.checkFilesExist));
};
