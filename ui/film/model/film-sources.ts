import type { FlowState } from '../../../common/films/flow.ts';
import {
  notedFiles,
  type SourceFile,
  songSource,
  withNotes,
} from '../../../common/media/source.ts';

type Film = Pick<FlowState, 'files' | 'made' | 'songs' | 'sources'>;

/** Files of a film, which it may call by their paths alone, with what is noted of them. */
export const filmSources = (
  { files, made, songs, sources }: Film,
  paths: readonly string[],
): SourceFile[] => {
  if (paths.length === 0) return [];
  const footage = new Set(files.map(({ path }) => path));
  // Another card may have lain where its clips are by now.
  const others = [...notedFiles(sources), ...(made?.files ?? [])].filter(
    ({ path }) => !footage.has(path),
  );
  const allSongs = [...songs, ...(made?.songs ?? [])].map(songSource);
  return withNotes([...new Set(paths)], others, files, allSongs);
};
