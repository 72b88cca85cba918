import type { BoardEdits } from '../../../../common/films/board-edits.ts';
import { deepEqual } from '../../../shared/deep-equal.ts';

/** A film without speech says so, or says nothing of it. */
const withoutChosen = ({ brollSession, documentaryEdit, ...edits }: BoardEdits): unknown[] => [
  edits,
  documentaryEdit ?? null,
  { ...brollSession, picked: null },
];

/** The two differ at most in which clips of Storage are chosen: the film is the same. */
export const haveSameFilm = (one: BoardEdits, other: BoardEdits): boolean =>
  one === other || deepEqual(withoutChosen(one), withoutChosen(other));

/** Answers the very same edits for as long as only other clips of Storage are chosen. */
export const createFilmEdits = (): ((edits: BoardEdits) => BoardEdits) => {
  let asked: BoardEdits = {};
  let answer = asked;
  return (edits) => {
    if (edits !== asked && !haveSameFilm(edits, answer)) answer = edits;
    asked = edits;
    return answer;
  };
};
