/*
 * Hands one pool down the React tree by context, and lets components select a part of its view or
 * of the open film.
 */
import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { MediaPoolFilm } from '../../../common/projects/media-pool-project.ts';
import { useMediaPool } from '../project.ts';
import type { Pool, PoolView } from './pool.ts';

export const PoolContext = createContext<Pool | null>(null);

export const usePool = (): Pool => {
  const pool = use(PoolContext);
  if (!pool) throw new Error('A part of the media pool stands outside it.');
  return pool;
};

/**
 * A part is compared by identity, so select a stored value rather than building one.
 */
export const usePoolView = <Part>(part: (view: PoolView) => Part): Part =>
  useStore(usePool().view, part);

export const useMediaPoolFilm = <Part>(part: (film: MediaPoolFilm) => Part): Part =>
  useMediaPool(({ film }) => part(film));
