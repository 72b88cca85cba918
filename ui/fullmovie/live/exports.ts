/*
 * Sends a finished Live chapter out, either as a timeline opened in an editor or as a film that is
 * saved. Both ways run through `leave`, which marks the job in `leaving`, reports a failure
 * through `fail` and then clears the mark. The timeline is built from the result the chapter
 * already has, while the film comes from `prepareMovie`, which may make a temporary file.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { errorMessage } from '../../../common/coded-error.ts';
import { deliveryName } from '../../../common/delivery-name.ts';
import { TIMELINE_KIND } from '../../../common/films/chapter-kinds.ts';
import { sourceFilesOf } from '../../../common/projects/source-files.ts';
import { desktopBridge } from '../../bridge.ts';
import type { ChapterEditor } from '../model/hand-over.ts';
import { assertOwnOriginals } from '../originals.ts';
import { sourcesIn } from '../sources.ts';
import { tellOwnerOf } from '../tell-owner.ts';
import { tellIfTimelineWaits } from '../timeline-waits.ts';
import type { LiveHost } from './host.ts';
import type { Preparing } from './preparing.ts';

/** Where a finished Live chapter goes by itself. */
export interface LiveExports {
  /** What is on its way; null: nothing. */
  leaving: StoreApi<'timeline' | 'film' | null>;
  openEditor(editor: ChapterEditor): void;
  exportFilm(): void;
}

export const createLiveExports = (
  { part, name, movie }: LiveHost,
  { state, fail, prepareMovie }: Preparing,
): LiveExports => {
  const leaving: LiveExports['leaving'] = createStore<'timeline' | 'film' | null>(() => null);

  /** One at a time: a second click adds nothing. */
  const leave = async (
    what: 'timeline' | 'film',
    failure: string,
    go: () => Promise<void>,
  ): Promise<void> => {
    // Nothing is awaited between this check and the mark below, so two quick clicks can't both
    // pass.
    if (leaving.getState()) return;
    leaving.setState(what, true);
    const tellOwner = tellOwnerOf(movie);
    try {
      await go();
    } catch (error) {
      // `open` and `save` can throw an error without a message, for instance when there is no
      // bridge; `failure` then says what went wrong.
      const reason = errorMessage(error) || failure;
      fail(reason, sourceFilesOf(part.getState().result));
      if (movie.isLeft()) tellOwner(name(), `was not exported: ${reason}`);
    } finally {
      leaving.setState(null, true);
    }
  };

  const open = async (editor: ChapterEditor): Promise<void> => {
    const { result } = part.getState();
    if (!result) return;
    state.setState({ error: '' });
    const originals = sourcesIn(movie.record.getState(), sourceFilesOf(result));
    // Stands before the call to the editor: when it throws, no timeline is made at all.
    await assertOwnOriginals(originals.map((file) => ({ ...file, name: name() })));
    const chapters = [{ ...result, name: name(), kind: TIMELINE_KIND.live }];
    const reply = await desktopBridge()?.fullMovieOpenInEditor({ editor, chapters });
    if (!reply?.ok) throw new Error(reply?.error);
    tellIfTimelineWaits(reply);
  };

  const save = async (): Promise<void> => {
    const film = await prepareMovie();
    if (!film.ok) throw new Error(film.error);
    const bridge = desktopBridge();
    const chapter = part.getState();
    const suggestedName = deliveryName({ paths: chapter.files, label: name() });
    const request = { moviePath: film.path, sources: sourceFilesOf(chapter), suggestedName };
    try {
      const reply = await bridge?.exportDraftMovie(request);
      if (!reply?.ok) throw new Error(reply?.error);
    } finally {
      // Runs after a failed or refused export too, or the temporary film would be left behind. A
      // failed `prepareMovie` throws before the `try`, when there is nothing to discard.
      if (film.temporary) void bridge?.discardLiveExport(film.path);
    }
  };

  return {
    leaving,
    openEditor: (editor) =>
      void leave('timeline', 'The timeline could not be opened.', () => open(editor)),
    exportFilm: () => void leave('film', 'The export did not finish.', save),
  };
};
