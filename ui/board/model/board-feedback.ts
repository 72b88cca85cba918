/*
 * Turns a review, the board's edits and, once a film is built, its cuts into one plain record of
 * what became of the proposal. Three orders of shot names are derived in turn: the proposal, the
 * board after substitutions, additions, removals and sorting, and the film without the excluded
 * shots. Each name from the proposal, its substitutes or the additions then becomes a candidate,
 * whose row, annotation and places are looked up by that name.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { BoardRow, Review, ShotAnnotation } from '../../../common/films/review.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { SlotKind } from '../../../common/films/song-contract.ts';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import { slotSection } from '../../film/model/song-contract.ts';
import { fnv1aHash } from '../../shared/fnv1a-hash.ts';
import { boardRowKey, boardRows, proposalRows, rankOf, rowsByRank } from './board-rows.ts';

/** What the editor made of the service's proposal; shots go by their names. */

/** What a film really used, and in which place of its cut map. */
export interface UsedAssignment {
  key: string;
  sectionId: string;
  slotIndex: number;
  slotStart: number;
  slotEnd: number;
  slotKind: SlotKind | '';
}

export interface BoardFeedbackCandidate {
  key: string;
  file: string;
  sectionId: string;
  originalIndex: number;
  /** The shot's places in the proposal, on the board and in the film; -1 for none. */
  baseIndex: number;
  /**
   * Not -1: a shot without a place on the board takes its place in the proposal, or else its
   * `originalIndex`.
   */
  boardIndex: number;
  finalIndex: number;
  onBoard: boolean;
  excluded: boolean;
  origin: 'added' | 'proposal';
  start: number;
  end: number;
  score: number;
  storyBeat: string;
  sectionOpen: boolean | undefined;
}

type CandidateContext = Pick<
  BoardFeedbackCandidate,
  'sectionId' | 'storyBeat' | 'sectionOpen' | 'baseIndex' | 'boardIndex' | 'finalIndex' | 'score'
>;

export interface BoardFeedback {
  schema: 'veloran_board_feedback_v2';
  projectId: string;
  baseOrder: string[];
  finalOrder: string[];
  added: string[];
  removed: string[];
  excluded: string[];
  rejected: string[];
  /**
   * From the rank of a proposed shot, as a string, to the rank of the shot shown instead of it.
   */
  substitutions: Record<string, number>;
  moved: Record<string, string>;
  /** A film was built of it. */
  accepted: boolean;
  usedInDraft: string[];
  usedAssignments: UsedAssignment[];
  musicContext: {
    contractId: string;
    sectionTransitions: { sectionId: string; at: number }[];
  };
  clientRevision: number;
  /** Milliseconds since the epoch; 0 for a draft. */
  clientAcceptedAt: number;
  candidates: BoardFeedbackCandidate[];
  candidateSections: Record<string, string>;
  candidateContext: Record<string, CandidateContext>;
  sections: { id: string; label: string; start: number; end: number }[];
}

interface Parts extends Pick<FlowState, 'review' | 'boardEdits' | 'sections' | 'projectId'> {
  /** How often the edits have changed. */
  revision: number;
  /** The cuts of the film that was built of them, and when that was; null for a draft. */
  built: { picks: RoundPick[]; at: number } | null;
}

/**
 * Keeps the first of equal names and drops empty ones; a missing list gives an empty one.
 */
const distinct = (names: string[] = []): string[] => [...new Set(names.filter(Boolean))];

const placeIn = (names: string[]) => {
  const places = new Map(names.map((name, place) => [name, place]));
  return (name: string): number => places.get(name) ?? -1;
};

/** The film as it stands on the board, shots that wait for their replacement included. */
const boardOrder = (names: string[], { added, removed, order = [] }: BoardEdits): string[] => {
  const gone = new Set(removed);
  const left = distinct([...names, ...(added ?? [])]).filter((name) => !gone.has(name));
  if (order.length === 0) return left;
  const place = placeIn(order);
  // Names that `order` lacks go last, and the stable sort keeps them as they were: a, b, c with
  // the order c, a becomes c, a, b.
  const placeOf = (name: string) => (place(name) < 0 ? order.length : place(name));
  return left.toSorted((a, b) => placeOf(a) - placeOf(b));
};

/**
 * Annotations come as a list or as a record. The record is asked by rank first, then by name; in
 * the list the first entry that matches either wins. A row without a rank must not match entries
 * without one, hence the check for undefined.
 */
const annotationOf = (
  { tovix_edit }: Review,
  name: string,
  row: BoardRow | undefined,
): ShotAnnotation | undefined => {
  const annotations = tovix_edit?.annotations;
  const rank = row?.section_rank;
  if (!Array.isArray(annotations)) return annotations?.[String(rank)] ?? annotations?.[name];
  return annotations.find(
    ({ i, section_rank, rank: own, key }) =>
      (rank !== undefined && (i ?? section_rank ?? own) === rank) || key === name,
  );
};

const fileOfName = (name: string): string => name.replace(/@-?[\d.]+$/, '');

/** What is known of the shot of a name: at least of another one of its file. */
const findRows = (review: Review, edits: BoardEdits) => {
  const rows = boardRows(review, edits);
  const byName = new Map(rows.map((row) => [boardRowKey(row), row]));
  // Reversed because a Map keeps the last row of a file: the first one is to win, and the board's
  // rows come before the rejected ones.
  const byFile = new Map(
    [...rows, ...(review.rejected ?? [])].toReversed().map((row) => [row.file, row]),
  );
  return (name: string): BoardRow | undefined => byName.get(name) ?? byFile.get(fileOfName(name));
};

const musicContext = (
  review: Review,
  sections: FlowState['sections'],
): BoardFeedback['musicContext'] => {
  const sectionTransitions = sections.map(({ id, start = 0 }) => ({
    sectionId: normalizeSectionId(id),
    at: start,
  }));
  const contractSlots = (review.song_contract?.slots ?? []).map((slot, place) => ({
    index: slot.index ?? place,
    sectionId: slotSection(slot),
    kind: slot.kind ?? '',
    start: slot.start,
    end: slot.end,
  }));
  // The id follows from the slots and section starts alone, so the same ones give the same id
  // again.
  return { contractId: fnv1aHash({ contractSlots, sectionTransitions }), sectionTransitions };
};

const usedAssignments = (picks: RoundPick[]): UsedAssignment[] =>
  picks.flatMap(({ boardKey, name, sectionId, slotIndex, slotStart, slotEnd, slotKind }) => {
    // A cut with neither name is left out; a shot used in two cuts gives two entries, unlike in
    // `usedInDraft`.
    const key = boardKey || name;
    return key
      ? {
          key,
          sectionId: sectionId ?? '',
          slotIndex: slotIndex ?? 0,
          slotStart: slotStart ?? 0,
          slotEnd: slotEnd ?? 0,
          slotKind: slotKind ?? '',
        }
      : [];
  });

export const buildBoardFeedback = (parts: Parts & { review: Review }): BoardFeedback => {
  const { review, boardEdits: edits, sections, projectId, revision, built } = parts;
  const { substitutions = {}, moved = {} } = edits;
  const proposal = proposalRows(review);
  const baseOrder = distinct(proposal.map(boardRowKey));
  const byRank = rowsByRank(boardRows(review, edits));
  // With a substitution of 3 by 7, the proposed shot of rank 3 appears under the name of the row
  // of rank 7. If no row has that rank, the proposed shot stays.
  const shown = proposal.map((row) =>
    boardRowKey(byRank.get(Number(substitutions[String(rankOf(row))] ?? Number.NaN)) ?? row),
  );
  const onBoard = boardOrder(shown, edits);
  const excluded = distinct(edits.excluded);
  // Excluded shots keep their place on the board but get -1 as `finalIndex`, and those behind them
  // move up.
  const finalOrder = onBoard.filter((name) => !excluded.includes(name));
  const added = distinct(edits.added);
  const removed = distinct(edits.removed);

  const rowOf = findRows(review, edits);
  // The last resort for a shot's section, after the user's move and the row's own; a file listed
  // twice keeps its last one.
  const sectionsByFile = new Map(review.sources?.map(({ file, section_id }) => [file, section_id]));
  const [basePlace, boardPlace, finalPlace] = [baseOrder, onBoard, finalOrder].map(placeIn) as [
    (name: string) => number,
    (name: string) => number,
    (name: string) => number,
  ];
  // A replaced shot stays a candidate beside its substitute. The joined list sets `originalIndex`:
  // the proposal first, then substitutes, then additions.
  const candidates = distinct([...baseOrder, ...shown, ...added]).map(
    (key, originalIndex): BoardFeedbackCandidate => {
      const row = rowOf(key);
      const file = row?.file || fileOfName(key);
      const annotation = annotationOf(review, key, row);
      const baseIndex = basePlace(key);
      // The first that is not negative becomes `boardIndex`: places of -1, 4 and 6 give 4.
      const places = [boardPlace(key), baseIndex, originalIndex];
      return {
        key,
        file,
        sectionId:
          normalizeSectionId(moved[key] ?? row?.section_id ?? sectionsByFile.get(file)) ||
          'unknown',
        originalIndex,
        baseIndex,
        boardIndex: places.find((place) => place >= 0) ?? originalIndex,
        finalIndex: finalPlace(key),
        onBoard: !removed.includes(key),
        excluded: excluded.includes(key),
        origin: added.includes(key) ? 'added' : 'proposal',
        start: row?.start ?? 0,
        end: row?.end ?? 0,
        score: row?.score ?? row?.top_score ?? 0,
        storyBeat: annotation?.story_beat || annotation?.storyBeat || '',
        sectionOpen: annotation?.section_open ?? annotation?.sectionOpen,
      };
    },
  );

  // The two records by name repeat what `candidates` holds; names are distinct there, so no entry
  // overwrites another.
  return {
    schema: 'veloran_board_feedback_v2',
    projectId,
    baseOrder,
    finalOrder,
    added,
    removed,
    excluded,
    rejected: distinct(edits.rejected),
    substitutions,
    moved,
    accepted: built !== null,
    usedInDraft: distinct(built?.picks.map(({ boardKey, name = '' }) => boardKey || name)),
    usedAssignments: usedAssignments(built?.picks ?? []),
    musicContext: musicContext(review, sections),
    clientRevision: revision,
    clientAcceptedAt: built?.at ?? 0,
    candidates,
    candidateSections: Object.fromEntries(candidates.map(({ key, sectionId }) => [key, sectionId])),
    candidateContext: Object.fromEntries(
      candidates.map(
        ({ key, sectionId, storyBeat, sectionOpen, baseIndex, boardIndex, finalIndex, score }) => [
          key,
          { sectionId, storyBeat, sectionOpen, baseIndex, boardIndex, finalIndex, score },
        ],
      ),
    ),
    sections: sections.map((section) => ({
      id: normalizeSectionId(section.id),
      label: sectionDisplayLabel(section),
      start: section.start ?? 0,
      end: section.end ?? 0,
    })),
  };
};
