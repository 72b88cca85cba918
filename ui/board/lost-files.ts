import { useMemo } from 'react';
import { useStore } from 'zustand';
import type { LostFile } from '../media/relink.ts';
import { useBoard, useFilm } from './context.ts';

/** The film's files that are away. */
export const useLostFiles = (): LostFile[] => {
  const away = useStore(useBoard().offline);
  const files = useFilm((film) => film.files);
  return useMemo(() => {
    const byPath = new Map(files.map((file) => [file.path, file]));
    return [...away].map((path) => byPath.get(path) ?? { path });
  }, [away, files]);
};
