import type { CoverShot, DocumentaryEdit } from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import {
  insertBrollShot,
  moveDocumentaryItem,
  replaceBrollShot,
} from '../../documentary/model/edit-items.ts';
import type { BoardChanges, BoardView } from '../changes.ts';
import { swapCoverShot } from '../edits/swap-cover-shot.ts';
import type { BoardAddress, BoardSurroundings } from '../model/board-pieces.ts';
import { coverShotAt, coverShotsLike } from '../model/cover-shots.ts';
import { documentaryItemNamed, documentaryName } from '../model/shown-documentary.ts';
import type { ShownFilmStore } from '../shown-film.ts';

type Change = (edit: DocumentaryEdit) => DocumentaryEdit;

/** Where something is dropped among the items. */
export type DocumentaryPlace =
  | { replaceId: string }
  /** Without another item: at the end. */
  | { besideId?: string; side?: 'before' | 'after' };

/** Changes the film of speeches by hand; each answers whether anything happened. */
export interface BoardDocumentary {
  /** The words of the footage, where they are known. */
  sourceMap(): SpokenMap | null;
  change(change: Change): boolean;
  select(id: string): void;
  /** Shows a shot's next alternative in its place. */
  swap(id: string): boolean;
  /** The next clip that is chosen in Storage takes the item's place. */
  waitAt(id: string): void;
  /** The item that waits for another shot; null when none does. */
  waitsAt(): string | null;
  /** Puts a copy of a clip of Storage in the place of the item that waits. */
  fill(clip: string): boolean;
  /** Moves an item; what lies elsewhere on the board is copied. */
  drop(from: BoardAddress, place: DocumentaryPlace): boolean;
  /** Forgets which item waits when another round comes, until the returned function is called. */
  follow(): () => void;
}

interface Parts {
  changes: BoardChanges;
  shown: ShownFilmStore;
  surroundings: () => BoardSurroundings;
  sourceMap?: () => SpokenMap | null;
}

export const createBoardDocumentary = (parts: Parts): BoardDocumentary => {
  const { changes, shown, surroundings, sourceMap = () => null } = parts;
  const arrange = (next: Partial<BoardView>) =>
    changes.arrange((view) => ({ ...view, ...next }), { undoable: false });

  const change = (alter: Change): boolean => {
    const { documentary } = shown.getState();
    const next = documentary && alter(documentary);
    if (next === documentary) return false;
    changes.edit((edits) => ({ ...edits, documentaryEdit: next }));
    return true;
  };

  const all = () => ({ ...shown.getState(), board: surroundings() });

  /** A shot without a file or a length is none. */
  const put = (
    from: BoardAddress,
    alter: (edit: DocumentaryEdit, shot: CoverShot) => DocumentaryEdit,
  ) => {
    const shot = coverShotAt(all(), from);
    return shot !== undefined && shot.dur > 0 && change((edit) => alter(edit, shot));
  };

  const waitsAt = () => {
    const id = documentaryItemNamed(changes.view.getState().replaceTarget);
    const { documentary } = shown.getState();
    return documentary?.items.some((item) => item.id === id) ? id : null;
  };

  return {
    sourceMap,
    change,
    waitsAt,
    select: (id) => {
      const { replaceTarget } = changes.view.getState();
      const isWaiting = documentaryItemNamed(replaceTarget) !== null;
      arrange({ activeShot: id, replaceTarget: isWaiting ? null : replaceTarget });
    },
    swap: (id) => {
      const item = shown.getState().documentary?.items.find((other) => other.id === id);
      return item?.kind === 'broll' && change(swapCoverShot(id, coverShotsLike(all(), item.shot)));
    },
    waitAt: (id) => arrange({ activeShot: id, replaceTarget: documentaryName(id) }),
    fill: (clip) => {
      const id = waitsAt();
      const from: BoardAddress = { kind: 'storage', id: clip };
      return id !== null && put(from, (edit, shot) => replaceBrollShot(edit, shot, id));
    },
    drop: (from, place) => {
      if ('replaceId' in place)
        return put(from, (edit, shot) => replaceBrollShot(edit, shot, place.replaceId));
      const { besideId, side } = place;
      const beforeId = ({ items }: DocumentaryEdit) =>
        side === 'after' ? items[items.findIndex(({ id }) => id === besideId) + 1]?.id : besideId;
      return from.kind === 'documentary'
        ? change((edit) => moveDocumentaryItem(edit, from.id, beforeId(edit)))
        : put(from, (edit, shot) => insertBrollShot(edit, shot, { beforeId: beforeId(edit) }));
    },
    follow: () =>
      changes.film.subscribe(({ boardEdits: now }, { boardEdits: before }) => {
        if (now.activeRoundPath !== before.activeRoundPath && waitsAt() !== null)
          arrange({ replaceTarget: null });
      }),
  };
};
