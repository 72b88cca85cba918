/*
 * Keeps one set of edits per rendered round, under the path of its film, and moves the board
 * between them. Leaving a round puts the edits at hand into roundWorkspaces, and entering one
 * takes them from there, from the round itself, or rebuilds them from its picks. After a render
 * the new round becomes active, and edits made meanwhile are merged into it. The presence of
 * roundSlots tells whether edits can stand for a round. Snapshots are stored, so that the store
 * does not contain itself.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';
import { workspaceSnapshot } from '../../../common/films/workspace-snapshot.ts';
import { speechOfFilm } from '../../film/model/round-speech.ts';
import { baseName } from '../../shared/base-name.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { withChanges } from '../../shared/keep-identity.ts';
import { boardRowKey, boardRows, proposalRows, rankOf, rowsByRank } from './board-rows.ts';
import { normalizeRotation } from './rotation.ts';
import { shotSettingsKey } from './shot-settings.ts';
import { haveSameFilm } from './storage/chosen.ts';

/** Every rendered round keeps the edits that made it, so that one can go on from any of them. */

/** The film whose edits the board shows. */
const activePath = (edits: BoardEdits, rounds: DraftRound[]): string | undefined =>
  edits.activeRoundPath ?? rounds.at(-1)?.moviePath;

/**
 * Lays the picks end to end from 0: lengths of 0.52 and 0.48 give 0 to 0.52 and 0.52 to 1. Even
 * the shortest slot gets 0.04 s.
 */
const slotsOfPicks = (picks: RoundPick[]): ContractSlot[] => {
  let end = 0;
  return picks.map(({ sectionId, dur, slotKind = 'half' }, index) => {
    const start = end;
    end += Math.max(0.04, dur);
    return { index, section: normalizeSectionId(sectionId), start, end, kind: slotKind };
  });
};

/**
 * Counting down from here by the index gives each unknown shot of a round a rank of its own: index
 * 2 gets -9000002.
 */
const UNKNOWN_RANKS = -9_000_000;

/** For a pick whose shot the board does not know any more. */
const rowOfPick = (pick: RoundPick, index: number): BoardRow => {
  // Without a name the file name is taken from the path. Without sourceDur the row ends 2 s after
  // its start, so 7 gives 9.
  const file = pick.name || baseName(pick.file);
  return {
    key: pick.boardKey || `${file}@${pick.start}`,
    file,
    section_rank: pick.selectionRank ?? UNKNOWN_RANKS - index,
    section_id: pick.sectionId,
    start: pick.start,
    end: pick.start + (pick.sourceDur ?? 2),
    broll: true,
  };
};

/** The edits that make the film of a round, found again from its cuts alone. */
export const roundWorkspaceFromDraft = (
  round: Pick<DraftRound, 'picks' | 'documentary'>,
  review: Review | null,
  base: BoardEdits = {},
): BoardEdits => {
  const rows = boardRows(review, base);
  const byKey = new Map(rows.map((row) => [boardRowKey(row), row]));
  const byRank = rowsByRank(rows);
  const proposal = proposalRows(review);
  // Proposals are crossed out here as picks claim them; what is left at the end was removed from
  // the film.
  const unused = new Map(proposal.map((row) => [rankOf(row), row]));
  // A fixed copy of the ranks, because the map above shrinks during the loop.
  const proposed = new Set(unused.keys());

  // Sections, contract and songs of the base may belong to other cuts, so they are not passed on
  // as those of this round.
  const {
    roundSections: _sections,
    roundContract: _contract,
    roundSongs: _songs,
    ...kept
  } = workspaceSnapshot(base);
  // Copies, since the loop writes into them and the base must stay as it is.
  const shotSpeeds = { ...kept.shotSpeeds };
  const shotRotations = { ...kept.shotRotations };
  const shotColors = { ...kept.shotColors };
  const addedRows: Record<string, BoardRow> = {};
  const substitutions: Record<string, number> = {};
  const moved: Record<string, string> = {};
  const order: string[] = [];
  const added: string[] = [];

  round.picks.forEach((pick, index) => {
    // The key goes before the rank, as it names the shot itself.
    const known = byKey.get(pick.boardKey ?? '') ?? byRank.get(pick.selectionRank ?? Number.NaN);
    // A copy, because the rotation is written onto the row below and the rows of the review are
    // shared.
    const row = { ...(known ?? rowOfPick(pick, index)) };
    const key = boardRowKey(row);
    const settingsKey = pick.rotationKey ?? shotSettingsKey({ name: row.file }, row);
    const rotation = normalizeRotation(pick.rotation);
    // The rotation of the pick replaces one from the base; without a settings key there is nowhere
    // to keep it.
    if (settingsKey !== null && rotation !== null) {
      shotRotations[settingsKey] = rotation;
      row.rotationKey = settingsKey;
      row.rotation = rotation;
    }
    // Only these two speeds are taken over as chosen by hand.
    if (settingsKey !== null && (pick.manualSpeed === 0.5 || pick.manualSpeed === 1))
      shotSpeeds[settingsKey] = pick.manualSpeed;
    // Unlike rotation, a color already known for the shot stays, be it from the base or from an
    // earlier pick.
    if (settingsKey !== null && pick.color) shotColors[settingsKey] ??= pick.color;
    // A shot used twice is listed once in the order, but its row and section are those of the
    // later pick.
    if (!addedRows[key]) order.push(key);
    addedRows[key] = row;
    moved[key] = normalizeSectionId(pick.sectionId);
    const primary = pick.primaryRank ?? Number.NaN;
    // A pick that names a proposal as its primary is stored as a substitution, even if it shows
    // that very proposal. Other picks count as added.
    if (proposed.has(primary)) {
      substitutions[String(primary)] = rankOf(row);
      unused.delete(primary);
    } else added.push(key);
  });

  // A proposal that no pick claimed counts as removed, unless its shot is in the film under
  // another rank.
  return {
    ...kept,
    documentaryEdit: round.documentary?.edit ?? null,
    roundSpeech: speechOfFilm(round.documentary),
    shotSpeeds,
    ...(Object.keys(shotColors).length > 0 && { shotColors }),
    ...(Object.keys(shotRotations).length > 0 && { shotRotations }),
    order,
    added,
    addedRows,
    substitutions,
    moved,
    excluded: [],
    removed: [...unused.values()].map(boardRowKey).filter((key) => !addedRows[key]),
    roundSlots: slotsOfPicks(round.picks),
  };
};

const hasCuts = (edits: BoardEdits | undefined): edits is BoardEdits =>
  edits?.roundSlots !== undefined;

/** The edits of another round; those at hand stay with their own. */
export const switchRoundWorkspace = (
  edits: BoardEdits,
  round: DraftRound,
  rounds: DraftRound[],
  review: Review | null,
): BoardEdits => {
  if (round.mediaOnly) return edits;
  const active = activePath(edits, rounds);
  const roundWorkspaces = { ...edits.roundWorkspaces };
  // Edits without slots are not put aside, as they could not bring a film back. While
  // beforeFitting is set, it is stored in place of the edits at hand.
  if (active && hasCuts(edits))
    roundWorkspaces[active] = edits.beforeFitting ?? workspaceSnapshot(edits);
  // Read after the write above, so switching to the round that is already active keeps the current
  // changes.
  const saved = roundWorkspaces[round.moviePath];
  // Later changes go before the edits as rendered; if neither has slots, the picks are the last
  // resort.
  const workspace =
    [saved, round.boardWorkspace].find(hasCuts) ??
    roundWorkspaceFromDraft(round, review, round.boardWorkspace ?? edits);
  return { ...workspace, activeRoundPath: round.moviePath, roundWorkspaces };
};

interface NewRound {
  /** Of the new film. */
  path: string;
  /** The edits that made it. */
  workspace: BoardEdits;
  /**
   * When the edits name no active film, the last of these counts as the one before.
   */
  rounds: DraftRound[];
  review: Review | null;
}

/** The edits after a new round: the round before it gets back what made it. */
export const activateRoundWorkspace = (
  edits: BoardEdits,
  { path, workspace, rounds, review }: NewRound,
): BoardEdits => {
  const before = activePath(edits, rounds);
  const round = rounds.find(({ moviePath }) => moviePath === before);
  // Prefers what the earlier round was rendered from, so changes made since then go to the new
  // round only. If no such round is found, the edits at hand are stored for that path.
  const own = round?.boardWorkspace ?? (round && roundWorkspaceFromDraft(round, review, edits));
  return {
    ...workspaceSnapshot(workspace),
    activeRoundPath: path,
    roundWorkspaces: {
      ...edits.roundWorkspaces,
      ...(before && { [before]: workspaceSnapshot(own ?? edits) }),
      [path]: workspaceSnapshot(workspace),
    },
  };
};

/** What the user changed while a film was built is kept, as changes of the round that it became. */
export const mergeRoundWorkspaces = (
  latest: BoardEdits,
  started: BoardEdits,
  activated: BoardEdits,
): BoardEdits => {
  // Speech that was chosen meanwhile is for the next round.
  const { roundSpeech = activated.roundSpeech, brollSession } = latest;
  // Nothing changed during the build, so the activated edits are taken over whole.
  if (deepEqual(latest, started)) return withChanges(activated, { roundSpeech });
  // The film is the same and only other things differ, so the activated edits hold, with speech
  // and clip session from the latest.
  if (haveSameFilm(latest, started)) return { ...activated, roundSpeech, brollSession };
  // The film was changed meanwhile. The cuts of the new round serve as defaults beneath the latest
  // edits, whose own values win.
  const { activeRoundPath, roundSlots, roundSections, roundContract, roundSongs } = activated;
  // Unless a step was taken back from one round to another.
  const isOfNewRound =
    !latest.activeRoundPath || latest.activeRoundPath === started.activeRoundPath;
  return {
    ...{ roundSlots, roundSections, roundContract, roundSongs, roundSpeech },
    ...latest,
    beforeFitting: undefined,
    ...(isOfNewRound && { activeRoundPath }),
    roundWorkspaces: { ...latest.roundWorkspaces, ...activated.roundWorkspaces },
  };
};

/** The edits of a round as it was rendered, whatever was changed since. */
export const restoreRoundWorkspace = (
  edits: BoardEdits,
  round: DraftRound,
  review: Review | null,
): BoardEdits => {
  if (round.mediaOnly) return edits;
  // A round without a workspace of its own is rebuilt with the clips at hand, but with none of the
  // other current edits.
  const { brollClips, brollSession } = edits;
  const { boardWorkspace = { brollClips, brollSession } } = round;
  const workspace = hasCuts(boardWorkspace)
    ? boardWorkspace
    : roundWorkspaceFromDraft(round, review, boardWorkspace);
  // Overwrites what was put aside for this round. Unlike switching, it does not store the edits at
  // hand under the round being left.
  return {
    ...workspace,
    activeRoundPath: round.moviePath,
    roundWorkspaces: { ...edits.roundWorkspaces, [round.moviePath]: workspace },
  };
};
