/*
 * Replaces a shot of the film with its next alternative, so that repeated calls walk through them
 * in a steady order. Candidates come from the section's reserves, then the shelf, then Storage,
 * and the chosen one is put in by the function that suits its list. The order is kept in the edits
 * under the name of the shot now shown, because the next call comes with that name. When no step
 * can be made, the same edits object is returned.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, StorageClip } from '../../../common/films/review.ts';
import {
  type BoardSurroundings,
  FILM,
  type Piece,
  type PlaceKind,
  readPieces,
  reservesOf,
  SHELF,
  STORAGE,
} from '../model/board-pieces.ts';
import { rankOf } from '../model/board-rows.ts';
import { filesByPath } from '../model/board-source.ts';
import { filmEntries } from '../model/film-entries.ts';
import { fitsCut } from '../model/fits-cut.ts';
import { nextReplacementCandidate } from '../model/replacement-cycle.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { nearestStorageClips } from '../model/storage/nearest-clips.ts';
import { replaceBoardShot } from './replace-shot.ts';
import { transferClips } from './transfer-clips.ts';

const MOMENT_SECONDS = 2;

/**
 * Starts of 4 and 5.5 in one file are the same moment, 4 and 6 are not. A start that is no number
 * matches nothing here, as every comparison with NaN is false.
 */
const isSameMoment = (one: BoardRow, other: BoardRow): boolean =>
  rankOf(one) === rankOf(other) ||
  (one.file === other.file &&
    ((!one.key && !other.key) ||
      Math.abs(Number(one.start) - Number(other.start)) < MOMENT_SECONDS));

interface Candidate {
  /** Of its clip. */
  id: string;
  kind: PlaceKind;
  /** In its own list. */
  address: string;
}

/**
 * The clip's id compares candidates across lists, while the address finds the piece in its own
 * list. A piece without a clip gives no candidate.
 */
const candidateOf =
  (kind: PlaceKind) =>
  ({ clip, id }: Piece): Candidate[] =>
    clip ? [{ id: storageClipId(clip), kind, address: id }] : [];

/** A source that the project lacks has no path. */
const spotOf = ({ clip, row }: Piece): Pick<StorageClip, 'file' | 'start_in_file'> =>
  clip ?? { file: row?.file ?? '', start_in_file: Number(row?.start) || 0 };

const durationOf = (board: BoardSurroundings, edits: BoardEdits, name: string): number =>
  filmEntries({ ...board, edits }).find((entry) => entry.name === name)?.duration ?? 0;

/** Down the service's ranking from the shot on and round again, then what was filmed nearest. */
const candidatesFor = (
  board: BoardSurroundings,
  pieces: ReturnType<typeof readPieces>,
  shot: Piece,
  fits: (piece: Piece) => boolean,
): Candidate[] => {
  const { sectionId, row } = shot;
  if (!row) return [];
  // Excluded shots do not hold their moments back from the reserves. The shot itself counts even
  // when excluded, or its own moment could be offered as its alternative.
  const film = (pieces.get(FILM) ?? []).filter((other) => other === shot || !other.excluded);
  const current = rankOf(row);
  const isFree = (reserve: Piece) =>
    film.every((other) => !reserve.row || !other.row || !isSameMoment(reserve.row, other.row));
  const rankIn = (piece: Piece) => rankOf(piece.row ?? {});
  // Ranks above the current one come first, then the rest, both ascending: from rank 3, the
  // reserves 1, 2, 4, 5 are offered as 4, 5, 1, 2.
  const reserves = (pieces.get(reservesOf(sectionId)) ?? [])
    .filter((reserve) => isFree(reserve) && fits(reserve))
    .sort(
      (a, b) =>
        Number(rankIn(a) <= current) - Number(rankIn(b) <= current) || rankIn(a) - rankIn(b),
    )
    .flatMap(candidateOf('reserves'));
  // What the film shows or the reserves already offer is not offered again from the shelf or
  // Storage. Here excluded shots do not count as shown either, apart from the shot itself.
  const taken = new Set([
    ...film.flatMap((other) => (other.clip ? storageClipId(other.clip) : [])),
    ...reserves.map(({ id }) => id),
  ]);
  const present = filesByPath(board.files);
  // Takes only clips of the shot's section whose file is still in the project and which fit the
  // cut.
  const free = (list: string) =>
    (pieces.get(list) ?? []).filter(
      (piece) =>
        piece.sectionId === sectionId &&
        !taken.has(piece.id) &&
        present.has(piece.clip?.file ?? '') &&
        fits(piece),
    );
  const stored = free(STORAGE).flatMap((piece) => piece.clip ?? []);
  return [
    ...reserves,
    ...free(SHELF).flatMap(candidateOf('shelf')),
    ...nearestStorageClips(stored, spotOf(shot), board.files).map((near): Candidate => {
      const id = storageClipId(near);
      return { id, kind: 'storage', address: id };
    }),
  ];
};

/** The shot's next alternative takes its place. */
export const cycleReplacement =
  (board: BoardSurroundings, name: string, direction = 1) =>
  (edits: BoardEdits): BoardEdits => {
    const pieces = readPieces(board, edits);
    const film = pieces.get(FILM) ?? [];
    const shot = film.find(({ id }) => id === name);
    if (!shot?.row) return edits;
    const { candidate, cycle } = nextReplacementCandidate({
      currentId: storageClipId(spotOf(shot)),
      reserves: candidatesFor(
        board,
        pieces,
        shot,
        fitsCut(board, edits, durationOf(board, edits, name)),
      ),
      previous: edits.replacementCycles?.[name],
      direction,
    });
    if (!candidate) return edits;
    const { kind, address: id } = candidate;
    // A reserve is found by its number, whereas clips from the shelf and Storage are addressed by
    // their id.
    const replaced =
      kind === 'reserves'
        ? replaceBoardShot(board, name, Number(id))(edits)
        : transferClips(board, [{ kind, id }], { kind: 'film', id: name })(edits);
    // The replacement has another name but stands at the same index, so the new order tells what
    // it is called.
    const shown = replaced.order?.[film.indexOf(shot)];
    if (replaced === edits || !shown) return edits;

    // Storage points at the one that would come next.
    const following = cycle.order[(cycle.order.indexOf(candidate.id) + 1) % cycle.order.length];
    const { brollSession: session } = replaced;
    // The remainder leads from the end of the cycle to its start: in a, b, c, after c comes a.
    // This looks forward even after a step backwards, and picks nothing if that clip is not in the
    // batch.
    const picked = session?.batch.filter((clip) => storageClipId(clip) === following) ?? [];
    return {
      ...replaced,
      replacementCycles: { ...replaced.replacementCycles, [shown]: cycle },
      ...(session && { brollSession: { ...session, picked } }),
    };
  };
