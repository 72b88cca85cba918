/*
 * Gives the components under a `StudioContext` provider the one `Studio` and the parts they select
 * of its zustand store.
 */
import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { StudioState } from './state.ts';
import type { Studio } from './studio.ts';

export const StudioContext = createContext<Studio | null>(null);

export const useStudio = (): Studio => {
  const studio = use(StudioContext);
  // Null is the context's default, so it means that no provider was found.
  if (!studio) throw new Error('There is no Studio around this component');
  return studio;
};

/**
 * `select` should return something held in the state: an object built inside it would count as
 * changed every time.
 */
export const useStudioState = <Part>(select: (state: StudioState) => Part): Part =>
  useStore(useStudio().state, select);

/** The path whose poster is shown; none in a development run without posters. */
export const usePosterPath = (path: string): string =>
  useStudio().payload.debug?.noPoster ? '' : path;
