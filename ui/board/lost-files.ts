import { useMemo } from 'react';
import { useStore } from 'zustand';
import type { SourceFile } from '../../common/media/source.ts';
import { filmSources } from '../film/model/film-sources.ts';
import { useBoard, useFilm, useShownFilm } from './context.ts';
import { missedFiles } from './model/missed-files.ts';

/** Files of the film with what is noted of them: whoever looks for one gets no other of its name. */
export const useSources = (paths: Iterable<string>): SourceFile[] => {
  const film = useFilm((state) => state);
  return useMemo(() => filmSources(film, [...paths]), [film, paths]);
};

/** The film's files that are away. */
export const useLostFiles = (): SourceFile[] => {
  const away = useStore(useBoard().offline);
  const film = useFilm((state) => state);
  const shown = useShownFilm((state) => state);
  return useSources(useMemo(() => missedFiles(away, film, shown), [away, film, shown]));
};
