import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import type { Song } from '../../../common/films/songs.ts';
import type { BoardStep } from '../../board/changes.ts';
import { haveSameBeats, isPlannedMusic } from '../../film/model/plan-signature.ts';
import type { FilmStore } from '../../film/saving.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { mapSame, mapValuesSame, withChanges } from '../../shared/keep-identity.ts';

/** Other music was written over a song's own file: nobody can bring the old one back. */
export const isRewritten = (before: Song[] = [], now: Song[]): boolean =>
  deepEqual(
    before.map(({ path }) => path),
    now.map(({ path }) => path),
  ) &&
  now.some(({ file }, index) => {
    const read = before[index]?.file;
    return file !== undefined && read !== undefined && !deepEqual(file, read);
  });

const beatsOf = (contract: SongContract | undefined): unknown =>
  (contract?.music_analysis ?? contract?.allin1)?.beats;

/** Null when nobody knows the beats of one of them. */
const haveSameMusic = (
  one: SongContract | undefined,
  other: SongContract | undefined,
): boolean | null => {
  const [beats, others] = [beatsOf(one), beatsOf(other)];
  return beats && others ? deepEqual(beats, others) : null;
};

/** Cuts of the same music end together, but for the frames that each was rounded to. */
const SAME_END_SECONDS = 1;

/** Of a round that was found again by its cuts alone, only they tell how long its music was. */
export const isOfOtherMusic = (
  { roundContract, roundSlots = [] }: BoardEdits,
  contract: SongContract,
): boolean => {
  if (roundContract) return haveSameMusic(roundContract, contract) === false;
  const [last, other] = [roundSlots.at(-1), contract.slots.at(-1)];
  return Boolean(last && other && Math.abs(last.end - other.end) > SAME_END_SECONDS);
};

/**
 * Earlier versions did not keep the songs of a round. Those of today belong to all that was cut to
 * them; once they are replaced, nobody would know.
 */
export const noteRoundSongs = (film: FilmStore): void => {
  const { boardEdits, drafts, songs, review, boardPlanInput } = film.getState();
  const contract = review?.song_contract;
  const { roundWorkspaces = {} } = boardEdits;
  const lacksSongs = ({ roundSlots, roundSongs, roundContract }: BoardEdits): boolean =>
    roundSlots !== undefined && !roundSongs && haveSameMusic(roundContract, contract) === true;
  const complete = (edits: BoardEdits): BoardEdits =>
    lacksSongs(edits) ? { ...edits, roundSongs: songs } : edits;

  const ofRounds = drafts.flatMap(({ boardWorkspace }) => boardWorkspace ?? []);
  const all = [boardEdits, ...Object.values(roundWorkspaces), ...ofRounds];
  if (!isPlannedMusic(boardPlanInput, songs) || !all.some(lacksSongs)) return;
  const workspaces = Object.entries(roundWorkspaces).map(([path, edits]) => [
    path,
    complete(edits),
  ]);
  film.setState({
    boardEdits: { ...complete(boardEdits), roundWorkspaces: Object.fromEntries(workspaces) },
    drafts: drafts.map((round) =>
      round.boardWorkspace ? { ...round, boardWorkspace: complete(round.boardWorkspace) } : round,
    ),
  });
};

/** Volumes and fades belong to the songs, and not to a round: all that is cut to them has the last. */
export const withMixOf = (songs: Song[]) => {
  const mixed = (edits: BoardEdits): BoardEdits =>
    edits.roundSongs && haveSameBeats(edits.roundSongs, songs)
      ? withChanges(edits, { roundSongs: songs })
      : edits;
  const mixedRound = (round: DraftRound): DraftRound =>
    round.boardWorkspace
      ? withChanges(round, { boardWorkspace: mixed(round.boardWorkspace) })
      : round;
  return (step: BoardStep): BoardStep => {
    const { roundWorkspaces = {} } = step.boardEdits;
    const now = mapValuesSame(roundWorkspaces, mixed);
    const edits = mixed(step.boardEdits);
    return withChanges(step, {
      boardEdits: now === roundWorkspaces ? edits : { ...edits, roundWorkspaces: now },
      drafts: mapSame(step.drafts, mixedRound),
    });
  };
};
