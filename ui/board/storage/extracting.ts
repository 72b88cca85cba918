import { desktopBridge } from '../../bridge.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import type { BoardFile } from '../model/board-source.ts';
import { extractStorageClips, offerStorageClips } from '../model/storage/extract.ts';
import { withStored } from '../model/storage/items.ts';
import { sectionsByPath } from '../model/storage/source-order.ts';
import { NO_MORE } from './choosing.ts';
import type { StoragePanelState } from './panel-state.ts';

export const NONE_HERE = 'No clips selected here';

const measure = async (file: BoardFile): Promise<BoardFile> => {
  const known = file.duration || (await desktopBridge()?.getVideoDuration(file.path));
  return { ...file, duration: known ?? undefined };
};

/** Takes the best moments out of the chosen files. */
export const createExtracting =
  (
    { state, shown, session, used, change, say, turnTo }: StoragePanelState,
    surroundings: () => BoardSurroundings,
  ) =>
  async (): Promise<void> => {
    if (state.getState().isExtracting) return;
    const paths = shown().selected;
    if (paths.size === 0) return say(NONE_HERE);
    state.setState({ isExtracting: true, message: '' });
    try {
      const chosen = [...surroundings().files.values()].filter(({ path }) => paths.has(path));
      const files = await Promise.all(chosen.map(measure));
      if (!state.getState().isOpen) return;
      const { review, clusters } = surroundings();
      const taken = withStored(used(), session().batch);
      const homes = sectionsByPath(clusters);
      const found = files.flatMap((file) =>
        extractStorageClips(file, review, taken).map((clip) => ({
          ...clip,
          sectionId: homes.get(clip.file),
        })),
      );
      const isKnown = session().batch.some(({ file }) => paths.has(file));
      if (found.length === 0 && !isKnown) return say(NO_MORE);
      turnTo({ onlyFiles: paths });
      change((stored) => ({
        ...offerStorageClips(stored, found, [...paths]),
        picked: [],
        view: 'clips',
      }));
    } catch {
      if (state.getState().isOpen) say("Couldn't prepare these clips.");
    } finally {
      state.setState({ isExtracting: false });
    }
  };
