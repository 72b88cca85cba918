import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { BoardChanges } from './changes.ts';
import { addToFilm } from './edits/add-to-film.ts';
import { cycleReplacement } from './edits/cycle-replacement.ts';
import { fillNewCuts } from './edits/fill-new-cuts.ts';
import { fillStorage } from './edits/fill-storage.ts';
import { fitResizedFilm } from './edits/fit-resized-film.ts';
import { type Neighbour, reorderFilmShot } from './edits/reorder-shot.ts';
import { sendToStorage } from './edits/send-to-storage.ts';
import { brollIntoReserveShelves, dedupeBrollClips } from './edits/tidy-clips.ts';
import { transferClips } from './edits/transfer-clips.ts';
import {
  type BoardAddress,
  type BoardSurroundings,
  FILM,
  readPieces,
} from './model/board-pieces.ts';
import type { TransferTarget } from './model/move-pieces.ts';
import { haveSameFilm } from './model/storage/chosen.ts';
import type { Notice } from './notice.ts';

/** Moves shots and clips by hand; each answers whether anything happened. */
export interface Clips {
  /** Shows a shot's next alternative in its place. */
  replace(shot: string): boolean;
  reorder(shot: string, neighbour: Neighbour): boolean;
  addToFilm(item: BoardAddress): boolean;
  sendToStorage(items: BoardAddress[]): boolean;
  transfer(from: BoardAddress[], to: TransferTarget): boolean;
  /** A clip from Storage takes the place of the marked shot, and the next one takes its place. */
  insert(clip: string): 'replaced' | 'failed' | 'unmarked';
  /** While clips change places: how long their tiles take to get there. */
  slideMs(): number | null;
  /** Fills Storage, and keeps each clip in one place, until the returned function is called. */
  follow(): () => void;
}

export const DROP_MS = 145;
const SEND_MS = 230;

/** What clips follow from: colours and speeds change with every move of a slider. */
const PLACES = [
  'order',
  'moved',
  'added',
  'removed',
  'excluded',
  'substitutions',
  'reserveShelves',
  'brollClips',
  'brollSession',
  'roundSlots',
] as const satisfies (keyof BoardEdits)[];

interface Parts {
  changes: BoardChanges;
  surroundings: () => BoardSurroundings;
  notice: Pick<Notice, 'say'>;
}

export const createClips = ({ changes, surroundings: board, notice }: Parts): Clips => {
  const { film, view, edit, arrange } = changes;
  let sliding: number | null = null;

  const attempt = (change: (edits: BoardEdits) => BoardEdits, ms: number | null): boolean => {
    const before = film.getState().boardEdits;
    sliding = ms;
    edit(change);
    sliding = null;
    const isDone = film.getState().boardEdits !== before;
    if (isDone) notice.say('');
    return isDone;
  };

  const correct = (): void => {
    const corrections = [
      ...[fillStorage, dedupeBrollClips, fitResizedFilm, fillNewCuts],
      brollIntoReserveShelves,
    ];
    for (const correction of corrections) edit(correction(board()), { undoable: false });
  };

  const transfer: Clips['transfer'] = (from, to) =>
    attempt(transferClips(board(), from, to), DROP_MS);

  return {
    replace: (shot) => attempt(cycleReplacement(board(), shot), null),
    reorder: (shot, neighbour) => attempt(reorderFilmShot(board(), shot, neighbour), DROP_MS),
    addToFilm: (item) => attempt(addToFilm(board(), item), SEND_MS),
    sendToStorage: (items) => attempt(sendToStorage(board(), items), SEND_MS),
    transfer,
    insert: (clip) => {
      const { replaceTarget } = view.getState();
      const shots = readPieces(board(), film.getState().boardEdits).get(FILM) ?? [];
      const place = shots.findIndex(({ id, excluded }) => id === replaceTarget && !excluded);
      const marked = shots[place];
      if (!marked) return 'unmarked';
      if (!transfer([{ kind: 'storage', id: clip }], { kind: 'film', id: marked.id }))
        return 'failed';
      const next = film.getState().boardEdits.order?.[place] ?? null;
      arrange((now) => ({ ...now, replaceTarget: next }));
      return 'replaced';
    },
    slideMs: () => sliding,
    follow: () => {
      let isCorrecting = false;
      const follow = () => {
        // Without a film there is nothing to correct, and tags change with every press.
        if (isCorrecting || !film.getState().review) return;
        isCorrecting = true;
        correct();
        isCorrecting = false;
      };
      follow();
      return film.subscribe((now, before) => {
        const isMoved =
          PLACES.some((place) => now.boardEdits[place] !== before.boardEdits[place]) &&
          !haveSameFilm(now.boardEdits, before.boardEdits);
        if (isMoved || now.review !== before.review || now.files !== before.files) follow();
      });
    },
  };
};
