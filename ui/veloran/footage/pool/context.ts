/*
 * Hands one pool down the tree and lets components subscribe to its separate stores for clips,
 * palette and state, so each renders only for what it reads.
 */
import { createContext, use, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import type { PoolClip } from './clips.ts';
import type { Pool, PoolState } from './pool.ts';
import type { PaletteSection } from './sections.ts';

export const PoolContext = createContext<Pool | null>(null);

export const usePool = (): Pool => {
  const pool = use(PoolContext);
  if (!pool) throw new Error('A part of the footage pool stands outside it.');
  return pool;
};

export const useClips = (): PoolClip[] => {
  const { clips } = usePool();
  return useSyncExternalStore(clips.subscribe, clips.getState);
};

export const usePalette = (): PaletteSection[] => useStore(usePool().palette);

/**
 * `part` should return a stable value: a new object at each call would count as a change every
 * time.
 */
export const usePoolState = <Part>(part: (state: PoolState) => Part): Part =>
  useStore(usePool().state, part);
