/*
 * Works out which items of Storage are chosen after a press, a lasso or a call that names them
 * all. press reads the shown items and the anchor, and choose stores the result: in the look's
 * files while no clips are shown, otherwise as picked clips of the batch.
 */
import { itemsBetween } from '../../shared/items-between.ts';
import { storageClipId } from '../model/storage/clip.ts';
import type { StoragePanelState } from './panel-state.ts';

/** Chooses among what Storage shows. */
export interface Choosing {
  press(id: string, options: { isRange: boolean }): void;
  select(ids: Iterable<string>): void;
  hold(ids: ReadonlySet<string> | null): void;
  /** What goes along when a clip is dragged. */
  carried(id: string): string[];
}

export const NO_MORE = 'No more clips available.';

type Panel = Pick<StoragePanelState, 'state' | 'shown' | 'change' | 'say'>;

export const createChoosing = ({ state, shown, change, say }: Panel): Choosing => {
  const choose = (ids: Iterable<string>): void => {
    const chosen = new Set(ids);
    if (!shown().hasClips) {
      state.setState(({ look }) => ({ look: { ...look, files: [...chosen] } }));
      return;
    }
    change((stored) => {
      const picked = stored.batch.filter((clip) => chosen.has(storageClipId(clip)));
      // Equal length and every old pick among the chosen mean the same set, so the stored object
      // is returned as it was and no change is made.
      const isSame =
        picked.length === stored.picked.length &&
        stored.picked.every((clip) => chosen.has(storageClipId(clip)));
      return isSame ? stored : { ...stored, picked };
    });
  };

  return {
    press: (id, { isRange }) => {
      const { items, selected } = shown();
      // A missing anchor gives -1. A Shift press then counts as a single one, which is added to
      // the selection and becomes the anchor.
      const from = items.findIndex((item) => item.id === state.getState().anchor);
      const to = items.findIndex((item) => item.id === id);
      const item = items[to];
      // A range may end at what cannot be taken.
      const isWider = isRange && from >= 0 && to >= 0;
      if (!isWider && !item?.isFree) return say(item?.usedIn ? 'Already in the film' : NO_MORE);
      say('');
      // A range leaves the anchor where it is, so the next Shift press is measured from the same
      // item.
      if (!isWider) state.setState({ anchor: id });
      // Pressing the only selected item lets it go; pressing one of several leaves just that one.
      if (!isRange) return choose(selected.size === 1 && selected.has(id) ? [] : [id]);
      const range = isWider ? itemsBetween(items, from, to) : [item];
      // Items that are not free drop out of the range: from a to d with b in use, b is not added.
      choose([...selected, ...range.flatMap((other) => (other?.isFree ? other.id : []))]);
    },
    select: (ids) => {
      state.setState({ anchor: null, lasso: null, message: '' });
      choose(ids);
    },
    hold: (lasso) => state.setState({ lasso }),
    // An item outside the selection is dragged alone, and the selection stays behind.
    carried: (id) => {
      const { selected } = shown();
      return selected.has(id) ? [...selected] : [id];
    },
  };
};
