import type { SourceFile } from '../../../common/media/source.ts';
import type { ScriptStore } from '../../documentary/stored-script.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import type { FilmStore } from '../../film/saving.ts';
import { watchFiles, withSizes } from '../../media/offline-files.ts';

interface Parts {
  film: FilmStore;
  script: ScriptStore;
}

/**
 * Notes what a film's recorders are known by, and clips that it was made of and has no more, until the
 * returned function is called.
 */
export const followNotedSources = ({ film, script }: Parts): (() => void) => {
  const unknown = (): SourceFile[] => {
    const { files, made } = film.getState();
    const { recorders } = script.state.getState();
    const paths = new Set([...recorders, ...(made?.files ?? []).map(({ path }) => path)]);
    for (const { path } of files) paths.delete(path);
    return filmSources(film.getState(), [...paths]).filter(({ bytes }) => !bytes);
  };
  const watch = watchFiles(
    () => {
      const files = unknown();
      // Clips that are known tell whether the others may be another wedding's.
      return files.length > 0 ? [...film.getState().files, ...files] : [];
    },
    (asked, found) => {
      const files = unknown();
      const learned = withSizes(files, asked, found).filter((file) => !files.includes(file));
      if (learned.length === 0) return;
      const sizes = learned.map(({ path, bytes }) => [path, { bytes }] as const);
      film.setState(({ sources }) => ({ sources: { ...sources, ...Object.fromEntries(sizes) } }));
    },
  );
  const stop = script.state.subscribe(({ recorders, plan }, before) => {
    // Other speech brings its recorders with it.
    if (recorders === before.recorders || plan !== before.plan || !script.loaded.getState()) return;
    // Whoever chooses a recording wants the one that lies there now.
    const chosen = recorders.filter((path) => !before.recorders.includes(path));
    const notes = Object.entries(film.getState().sources ?? {});
    const kept = notes.filter(([path]) => !chosen.includes(path));
    if (kept.length < notes.length) film.setState({ sources: Object.fromEntries(kept) });
  });
  return () => {
    stop();
    watch.stop();
  };
};
