import { type Context, createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Flow } from './flow.ts';
import type { Highlights } from './highlights.ts';

export const FlowContext = createContext<Flow | null>(null);
export const HighlightsContext = createContext<Highlights | null>(null);

const useGiven = <Given>(context: Context<Given | null>): Given => {
  const given = useContext(context);
  if (!given) throw new Error('A page of the flow stands outside it.');
  return given;
};

export const useFlow = (): Flow => useGiven(FlowContext);

/** Only for what a chapter of a full movie never shows. */
export const useHighlights = (): Highlights => useGiven(HighlightsContext);

/** A part of the film on screen; the component draws again only when that part changes. */
export const useFilm = <Part>(part: (film: FlowState) => Part): Part =>
  useStore(useFlow().film, part);
