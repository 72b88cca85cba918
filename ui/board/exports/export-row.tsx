/*
 * Offers the ways to export one round: a menu of editing programs and a button for the finished
 * film. Both only pass the board and the round on to the functions in round-exports, which report
 * the outcome themselves.
 */
import { ChevronDown } from 'lucide-react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { Menu } from '../../kit/menu.tsx';
import { useBoard } from '../context.ts';
import {
  exportRoundFilm,
  openRoundInFinalCut,
  openRoundInPremiere,
  openRoundInResolve,
} from './round-exports.ts';

/**
 * Each open function takes the board and the round, so the menu can treat them alike.
 */
const EDITORS = [
  { label: 'Premiere Pro', open: openRoundInPremiere },
  { label: 'DaVinci Resolve', open: openRoundInResolve },
  { label: 'Final Cut Pro', open: openRoundInFinalCut },
];

/** A round's ways out of Tovix, side by side in the monitor. */
export const ExportRow = ({ round }: { round: DraftRound }) => {
  // A round that is mediaOnly disables the menu of editors, while its film can still be exported.
  const board = useBoard();
  return (
    <>
      <Menu
        label="Editors"
        items={EDITORS.map(({ label, open }) => ({ label, onSelect: () => open(board, round) }))}
        trigger={(props) => (
          <button type="button" className="caps" disabled={round.mediaOnly} {...props}>
            OPEN IN
            <ChevronDown aria-hidden="true" size={12} />
          </button>
        )}
      />
      <button type="button" className="caps" onClick={() => exportRoundFilm(board, round)}>
        EXPORT
      </button>
    </>
  );
};
