/*
 * Puts together everything the Storage panel can do. One panel state is created and shared by
 * choosing, extracting and replacing, so that they all work on the same selection and session.
 * What is added here is opening, closing and moving between sections and views. Passing matters
 * such as the anchor or the sought clip go straight into the state, while the view and the order
 * of clips go through change into the stored session.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { StorageSession } from '../../../common/films/board-edits.ts';
import type { FilmPlayer } from '../../media/playing/film-player.ts';
import type { BoardChanges } from '../changes.ts';
import type { Clips } from '../clips.ts';
import type { BoardDocumentary } from '../documentary/documentary.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { mergeStorageClips } from '../model/storage/items.ts';
import { restoreStorageOrder, sectionsByPath } from '../model/storage/source-order.ts';
import type { FilmPosition } from '../playback/film-position.ts';
import { type Choosing, createChoosing } from './choosing.ts';
import { createExtracting, NONE_HERE } from './extracting.ts';
import { createStoragePanelState, type StoragePanelState } from './panel-state.ts';
import { createReplacing, type Replacing } from './replacing.ts';
import type { StorageHost } from './storage-host.ts';

/** Every moment that is not in the film, to be looked through and taken from. */
export interface ClipStorage
  extends Pick<StoragePanelState, 'state' | 'shown' | 'say' | 'close'>,
    Choosing,
    Replacing {
  /** Null while the panel is nowhere. */
  host: StoreApi<StorageHost | null>;
  /** With paths it shows and chooses these files. */
  open(paths?: string[]): void;
  showSection(id: string): void;
  /** Shows a clip that came here, in the section where it lies. */
  reveal(sectionId: string | undefined, options?: { centred?: boolean }): void;
  /** From the clips to their files, and back. */
  switchView(): void;
  showUsed(isShown: boolean): void;
  extract(): Promise<void>;
  restoreOrder(): void;
}

/**
 * What Storage needs of the board, narrowed to the methods it may call.
 */
interface Parts {
  changes: BoardChanges;
  surroundings: () => BoardSurroundings;
  clips: Pick<Clips, 'insert'>;
  documentary: Pick<BoardDocumentary, 'waitsAt' | 'fill'>;
  monitor: Pick<FilmPlayer, 'pause'>;
  position: Pick<FilmPosition, 'seek'>;
}

export const createClipStorage = (parts: Parts): ClipStorage => {
  const { changes, surroundings, monitor } = parts;
  const panel = createStoragePanelState(changes, surroundings);
  const { state, shown, session, used, change, turnTo, say } = panel;

  const open = (paths: string[] = []): void => {
    if (state.getState().isOpen) {
      // An open panel keeps its section and the film plays on; just the files are exchanged, and a
      // call without paths empties them.
      state.setState(({ look }) => ({ look: { ...look, files: paths } }));
      return;
    }
    monitor.pause();
    // The first path alone decides on the section; a file that lies in none gives null.
    const section = sectionsByPath(surroundings().clusters).get(paths[0] ?? '') ?? null;
    state.setState({ isOpen: true });
    turnTo({ section, files: paths });
  };

  // Hands back the same session object when the view is already the wanted one, not an equal copy.
  const setView = (view: StorageSession['view']) =>
    change((stored) => (stored.view === view ? stored : { ...stored, view }));

  return {
    ...{ state, shown, say, open },
    ...createChoosing(panel),
    ...createReplacing({ ...parts, panel }),
    extract: createExtracting(panel, surroundings),
    host: createStore<StorageHost | null>(() => null),
    close: () => {
      panel.close();
      // The marked shot counts only while Storage is open. Forgetting it is no step of its own for
      // undo.
      changes.arrange((view) => (view.replaceTarget ? { ...view, replaceTarget: null } : view), {
        undoable: false,
      });
    },
    showSection: (section) => turnTo({ section }),
    reveal: (sectionId, { centred = true } = {}) => {
      // Must come first, as opening turns to a section itself and would override the one asked
      // for.
      if (!state.getState().isOpen) open();
      turnTo({ section: sectionId ?? null });
      // In the view of files the items are files, and the clip would not be found among them.
      if (!shown().hasClips) setView('clips');
      const { items, selected } = shown();
      // Whoever calls this has to select the clip beforehand. If nothing in the section is
      // selected, it is shown without scrolling to a clip.
      const first = items.find(({ id }) => selected.has(id));
      // As the anchor too, the clip is where a following range begins.
      if (first) state.setState({ anchor: first.id, sought: { id: first.id, centred } });
    },
    switchView: () => {
      const { hasClips, current } = shown();
      // A function, so that the clips are merged only when the files are shown and the answer is
      // needed.
      const clips = () => mergeStorageClips(surroundings(), session(), used(), true);
      // A section without clips would be an empty view, so the files stay and a message says why.
      if (!hasClips && !clips().has(current?.id ?? '')) return say(NONE_HERE);
      turnTo({});
      setView(hasClips ? 'files' : 'clips');
    },
    showUsed: (showsUsed) =>
      state.setState(({ look }) => ({
        ...{ anchor: null, lasso: null, sought: null },
        look: { ...look, showsUsed },
      })),
    restoreOrder: () => {
      turnTo({});
      const { files, clusters } = surroundings();
      change((stored) => restoreStorageOrder(stored, files, clusters));
    },
  };
};
