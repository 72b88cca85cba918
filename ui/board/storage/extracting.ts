/*
 * Turns the files selected in Storage into clips to choose from. It measures files whose length is
 * unknown, takes clips from each, and puts them into the stored batch with their rotation and
 * section. The work waits on the desktop bridge, so after it the run checks that it is still
 * wanted before it touches any state.
 */
import { desktopBridge } from '../../bridge.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import type { BoardFile } from '../model/board-source.ts';
import { reviewRotations, sourceRotation } from '../model/rotation.ts';
import { extractStorageClips, offerStorageClips } from '../model/storage/extract.ts';
import { withStored } from '../model/storage/items.ts';
import { sectionsByPath } from '../model/storage/source-order.ts';
import { NO_MORE } from './choosing.ts';
import type { StoragePanelState } from './panel-state.ts';

export const NONE_HERE = 'No clips selected here';

/** A file that cannot be measured gives no clips, and holds up no other. */
const measure = async (file: BoardFile): Promise<BoardFile> => {
  if (file.duration) return file;
  const duration = await desktopBridge()
    ?.getVideoDuration(file.path)
    .catch(() => null);
  // Without the bridge, or when measuring fails, the length stays undefined and the promise still
  // resolves, so Promise.all does not reject for one file.
  return { ...file, duration: duration ?? undefined };
};

/** Takes the best moments out of the chosen files, unless Storage was closed meanwhile. */
export const createExtracting = (
  { state, shown, session, used, change, say, turnTo }: StoragePanelState,
  surroundings: () => BoardSurroundings,
) => {
  const runs = createRuns();
  return async (): Promise<void> => {
    if (state.getState().isExtracting) return;
    // The selection at the start counts for the whole run, even if another is made during the
    // measuring.
    const paths = shown().selected;
    if (paths.size === 0) return say(NONE_HERE);
    const still = runs.begin();
    // False once a newer run has begun or something else has cleared the flag.
    const isWanted = () => still() && state.getState().isExtracting;
    state.setState({ isExtracting: true, message: '' });
    try {
      const chosen = [...surroundings().files.values()].filter(({ path }) => paths.has(path));
      const files = await Promise.all(chosen.map(measure));
      if (!isWanted()) return;
      // Read again, because the review and the clusters may have changed during the wait.
      const { review, clusters } = surroundings();
      // Clips already used or in the batch are handed to the extraction as taken.
      const taken = withStored(used(), session().batch);
      const homes = sectionsByPath(clusters);
      const rotations = reviewRotations(review);
      const found = files.flatMap((file) =>
        extractStorageClips(file, review, taken).map((clip) => ({
          ...clip,
          rotation: sourceRotation(rotations, file) ?? 0,
          sectionId: homes.get(clip.file),
        })),
      );
      // When nothing new is found, clips of these files that are in the batch already are still
      // worth showing; NO_MORE is said only without them.
      const isKnown = session().batch.some(({ file }) => paths.has(file));
      if (found.length === 0 && !isKnown) return say(NO_MORE);
      turnTo({ onlyFiles: paths });
      // The new clips arrive unpicked, in the view that shows them.
      change((stored) => ({
        ...offerStorageClips(stored, found, [...paths]),
        picked: [],
        view: 'clips',
      }));
    } catch {
      if (isWanted()) say("Couldn't prepare these clips.");
    } finally {
      // Runs after the early returns too. A run that is no longer wanted leaves the flag alone, as
      // it may belong to a newer one.
      if (isWanted()) state.setState({ isExtracting: false });
    }
  };
};
