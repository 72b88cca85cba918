import { useStore } from 'zustand';
import type { LostFile } from '../media/relink.ts';
import { useBoard, useFilm } from './context.ts';

/** The film's files that are away. */
export const useLostFiles = (): LostFile[] => {
  const away = useStore(useBoard().offline);
  const files = useFilm((film) => film.files);
  return [...away].map((path) => files.find((file) => file.path === path) ?? { path });
};
