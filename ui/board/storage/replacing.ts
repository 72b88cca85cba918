import type { BoardChanges } from '../changes.ts';
import type { Clips } from '../clips.ts';
import type { BoardDocumentary } from '../documentary/documentary.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import type { FilmPosition } from '../playback/film-position.ts';
import type { StoragePanelState } from './panel-state.ts';

/** Puts clips of Storage in place of a shot of the film. */
export interface Replacing {
  /** Chooses the shot that the next clip replaces; false while Storage is closed. */
  mark(shot: FilmEntry): boolean;
  /** Puts a chosen clip in place of the marked shot; false when it cannot. */
  replace(): boolean;
}

interface Parts {
  panel: Pick<StoragePanelState, 'state' | 'shown' | 'say'>;
  changes: Pick<BoardChanges, 'arrange'>;
  clips: Pick<Clips, 'insert'>;
  documentary: Pick<BoardDocumentary, 'waitsAt' | 'fill'>;
  position: Pick<FilmPosition, 'seek'>;
}

export const REFUSED = {
  unmarked: 'Click a shot in the film first',
  failed: 'That clip cannot replace the marked shot',
};

export const createReplacing = (parts: Parts): Replacing => {
  const { panel, changes, clips, documentary, position } = parts;
  const insert = (id: string) => {
    if (documentary.waitsAt() === null) return clips.insert(id);
    return documentary.fill(id) ? 'replaced' : 'failed';
  };
  return {
    mark: (shot) => {
      if (!panel.state.getState().isOpen) return false;
      changes.arrange((view) => ({ ...view, replaceTarget: shot.name }), { undoable: false });
      position.seek(shot);
      return true;
    },
    replace: () => {
      const [clip] = panel.shown().selected;
      const result = clip === undefined ? 'replaced' : insert(clip);
      if (result === 'replaced') return true;
      panel.say(REFUSED[result]);
      return false;
    },
  };
};
