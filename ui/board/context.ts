import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { FlowState } from '../../common/films/flow.ts';
import type { Board } from './board.ts';
import type { BoardView } from './changes.ts';
import type { ShownFilm } from './shown-film.ts';

export const BoardContext = createContext<Board | null>(null);

export const useBoard = (): Board => {
  const board = useContext(BoardContext);
  if (!board) throw new Error('A part of the board stands outside it.');
  return board;
};

/** A part of the film's record; the component draws again only when that part changes. */
export const useFilm = <Part>(part: (film: FlowState) => Part): Part =>
  useStore(useBoard().film, part);

/** A part of the film as the board shows it; drawn again only when that part changes. */
export const useShownFilm = <Part>(part: (film: ShownFilm) => Part): Part =>
  useStore(useBoard().shown, part);

export const useBoardView = <Part>(part: (view: BoardView) => Part): Part =>
  useStore(useBoard().view, part);
