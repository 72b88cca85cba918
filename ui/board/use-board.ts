import { useStore } from 'zustand';
import { useFlow } from '../veloran/flow/context.ts';
import type { Board } from './board.ts';
import type { BoardView } from './changes.ts';
import type { ShownFilm } from './shown-film.ts';

export const useBoard = (): Board => useFlow().board;

/** A part of the film as the board shows it; drawn again only when that part changes. */
export const useShownFilm = <Part>(part: (film: ShownFilm) => Part): Part =>
  useStore(useBoard().shown, part);

export const useBoardView = <Part>(part: (view: BoardView) => Part): Part =>
  useStore(useBoard().view, part);
