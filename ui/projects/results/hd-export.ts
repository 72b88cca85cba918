/*
 * Runs the HD render that one screen asks for and keeps its phase and error in a small store. A
 * failure returns the phase to idle with an error text, and is also told by a toast if the screen
 * has been left. If files were missing, a watch is set up that can withdraw the error.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { type MadeFilm, sourcesOf } from '../../../common/films/made-film.ts';
import { addToast } from '../../kit/toasts.tsx';
import { whileAnyAway } from '../../media/while-away.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { type HdFilm, renderHdFromSpec } from './hd-render.ts';
import { playFile } from './reveal.ts';

/** The HD film that one screen asked for; films that others ask for do not show there. */
export interface HdExport {
  state: StoreApi<{ phase: 'idle' | 'rendering' | 'done'; error: string }>;
  render(job: CloudJob, made: MadeFilm): Promise<void>;
  /** Its screen is left when the returned function is called: what goes wrong then is said elsewhere. */
  show(): () => void;
}

const failureText = (film: Extract<HdFilm, { ok: false }>): string => {
  if (film.code === 'missing_files')
    return `Missing ${film.missing.length} source files — make sure the drive is connected.`;
  if (film.code === 'busy') return 'Another export is already in progress. Try again in a moment.';
  return film.error || 'HD render failed.';
};

export const createHdExport = (): HdExport => {
  const state: HdExport['state'] = createStore(() => ({ phase: 'idle', error: '' }));
  let isShown = false;
  return {
    state,
    show: () => {
      isShown = true;
      return () => {
        isShown = false;
      };
    },
    render: async (job, made) => {
      // Clearing the old error also makes isTold false for a watch left by an earlier attempt.
      state.setState({ phase: 'rendering', error: '' });
      const film = await renderHdFromSpec(job, made);
      if (!film.ok) {
        const error = failureText(film);
        state.setState({ phase: 'idle', error });
        const message = `The HD film of “${job.name}” was not made: ${error}`;
        // Read after the render, so leaving the screen midway counts.
        if (!isShown) addToast({ message, type: 'error', durationMs: Infinity });
        if (film.code === 'missing_files')
          void whileAnyAway({
            of: state,
            files: sourcesOf(made),
            // The text itself serves as the mark: once the error is cleared or differs, this
            // failure no longer counts as told.
            isTold: () => state.getState().error === error,
            takeBack: () => state.setState({ error: '' }),
          });
        return;
      }
      state.setState({ phase: 'done' });
      // Plays the film even if its screen has been left meanwhile.
      playFile(film.outPath);
    },
  };
};
