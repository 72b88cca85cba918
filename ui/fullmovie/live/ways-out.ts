/*
 * Hands a finished Live chapter to a timeline editor, or exports its film under a suggested name.
 * Both ways go through the desktop bridge and put failures into the preparation's error text
 * instead of throwing them at the caller. Opening passes on the stored result; exporting has the
 * film prepared first and may have a temporary file to discard afterwards.
 */
import { deliveryName } from '../../../common/delivery-name.ts';
import { desktopBridge } from '../../bridge.ts';
import type { ChapterEditor } from '../model/hand-over.ts';
import type { LiveHost } from './host.ts';
import type { Preparing } from './preparing.ts';

/** Where a finished Live chapter goes by itself. */
export interface WaysOut {
  openEditor(editor: ChapterEditor): void;
  exportFilm(): void;
}

/**
 * An error with an empty message gets the fallback too.
 */
const messageOf = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback;

export const createWaysOut = (
  { part, name }: LiveHost,
  { state, prepareMovie }: Preparing,
): WaysOut => {
  let isExporting = false;

  const open = async (editor: ChapterEditor): Promise<void> => {
    const { result } = part.getState();
    if (!result) return;
    const failure = 'The timeline could not be opened.';
    state.setState({ error: '' });
    try {
      const chapters = [{ ...result, name: name(), kind: 'uncut' as const }];
      const reply = await desktopBridge()?.fullMovieOpenInEditor({ editor, chapters });
      if (!reply?.ok) state.setState({ error: reply?.error || failure });
    } catch (error) {
      state.setState({ error: messageOf(error, failure) });
    }
  };

  const save = async (): Promise<void> => {
    const film = await prepareMovie();
    if (!film.ok) return state.setState({ error: film.error });
    const bridge = desktopBridge();
    const suggestedName = deliveryName({ paths: part.getState().files, label: name() });
    try {
      const reply = await bridge?.exportDraftMovie({ moviePath: film.path, suggestedName });
      if (!reply?.ok) state.setState({ error: reply?.error || 'The export did not finish.' });
    } finally {
      // Runs whether the export succeeded, was refused or threw; a film that is not temporary
      // stays where it is.
      if (film.temporary) void bridge?.discardLiveExport(film.path);
    }
  };

  return {
    openEditor: (editor) => void open(editor),
    exportFilm: async () => {
      if (isExporting) return;
      // Set before the first await, so that a second press during preparation or export finds it
      // and does nothing.
      isExporting = true;
      try {
        await save();
      } catch (error) {
        state.setState({ error: messageOf(error, 'The export did not finish.') });
      } finally {
        isExporting = false;
      }
    },
  };
};
