/*
 * Hands one cut from several cameras down to the components below its provider, which read slices
 * of its `cut` store and rerender when their slice changes.
 */
import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { Ceremony } from '../model/movie-record.ts';
import type { Multicam } from './multicam.ts';

export const MulticamContext = createContext<Multicam | null>(null);

export const useMulticam = (): Multicam => {
  const multicam = use(MulticamContext);
  if (!multicam) throw new Error('A part of a cut from several cameras stands outside it.');
  return multicam;
};

export const useCut = <Part>(part: (cut: Ceremony) => Part): Part =>
  useStore(useMulticam().cut, part);
