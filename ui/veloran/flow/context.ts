import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Flow } from './flow.ts';

export const FlowContext = createContext<Flow | null>(null);

export const useFlow = (): Flow => {
  const flow = useContext(FlowContext);
  if (!flow) throw new Error('A page of the flow stands outside it.');
  return flow;
};

/** A part of the film on screen; the component draws again only when that part changes. */
export const useFilm = <Part>(part: (film: FlowState) => Part): Part =>
  useStore(useFlow().film, part);
