import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { keepClips } from '../edits/keep-clips.ts';
import { dedupeBrollClips } from '../edits/tidy-clips.ts';
import type { BoardSurroundings } from '../model/board-pieces.ts';
import { filmEntries } from '../model/film-entries.ts';
import { revisedEdits } from '../model/revisions.ts';
import { buildGenerateClipList } from '../model/round-picks.ts';
import { shotSettingsKey } from '../model/shot-settings.ts';

interface MadeRound {
  /** The edits that it was asked for with. */
  started: BoardEdits;
  /** The edits that made it. */
  workspace: BoardEdits;
  picks: RoundPick[];
}

const isSameShot = (one: RoundPick, other: RoundPick): boolean =>
  one.boardKey === other.boardKey &&
  one.rotation === other.rotation &&
  one.manualSpeed === other.manualSpeed &&
  deepEqual(one.color, other.color);

/** The piece of footage, whatever its shot is called. */
const momentOf = ({ rotationKey, name, start }: RoundPick): string | null =>
  rotationKey ?? shotSettingsKey({ name }, { start });

/**
 * A round has other shots than it was asked for with, as a revision wants them. They come into a film
 * that was changed by hand meanwhile as well, but for the shots that were changed there.
 */
export const withNewShots = (
  board: BoardSurroundings,
  edits: BoardEdits,
  { started, workspace, picks }: MadeRound,
): BoardEdits => {
  const picksOf = (own: BoardEdits): RoundPick[] => {
    const source = { ...board, edits: own };
    return buildGenerateClipList(source, filmEntries(source), { requirePaths: false });
  };
  const [before, now] = [picksOf(started), picksOf(edits)];
  const names = new Set(now.map(({ boardKey }) => boardKey));
  const moments = new Set(before.map(momentOf));
  const chosen = new Set(now.map(momentOf).filter((moment) => !moments.has(moment)));
  const isThere = (made: RoundPick) => names.has(made.boardKey) || chosen.has(momentOf(made));
  const changes = new Map(
    before.flatMap((old, place) => {
      const made = picks[place];
      const isNew = made && (made.boardKey === old.boardKey || !isThere(made));
      return isNew && !isSameShot(old, made) ? [[old.boardKey, { old, made }]] : [];
    }),
  );
  const film = now.map((pick) => {
    const change = changes.get(pick.boardKey);
    if (!change || !isSameShot(change.old, pick)) return pick;
    const { sectionId, primaryRank } = pick;
    return { ...change.made, sectionId, primaryRank };
  });

  if (film.every((pick, place) => pick === now[place])) return edits;

  const { activeRoundPath, roundWorkspaces, documentaryEdit } = edits;
  const { excluded = [], rejected = [] } = edits;
  const inFilm = new Set(film.map(({ boardKey }) => boardKey));
  const revised: BoardEdits = {
    ...revisedEdits(edits, film, board.review),
    ...{ activeRoundPath, roundWorkspaces, documentaryEdit },
    excluded: excluded.filter((name) => inFilm.has(name)),
    rejected: [...new Set([...rejected, ...(workspace.rejected ?? [])])],
  };
  return dedupeBrollClips(board)(keepClips(board, edits, revised));
};
