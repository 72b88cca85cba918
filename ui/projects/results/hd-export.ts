import { createStore, type StoreApi } from 'zustand/vanilla';
import type { MadeFilm } from '../../../common/films/made-film.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { type HdFilm, renderHdFromSpec } from './hd-render.ts';
import { playFile } from './reveal.ts';

/** The HD film that one screen asked for; films that others ask for do not show there. */
export interface HdExport {
  state: StoreApi<{ phase: 'idle' | 'rendering' | 'done'; error: string; lacksFiles: boolean }>;
  render(job: CloudJob, made: MadeFilm): Promise<void>;
}

const failureText = (film: Extract<HdFilm, { ok: false }>): string => {
  if (film.code === 'missing_files')
    return `Missing ${film.missing.length} source files — make sure the drive is connected.`;
  if (film.code === 'busy') return 'Another export is already in progress. Try again in a moment.';
  return film.error || 'HD render failed.';
};

export const createHdExport = (): HdExport => {
  const state: HdExport['state'] = createStore(() => ({
    phase: 'idle',
    error: '',
    lacksFiles: false,
  }));
  return {
    state,
    render: async (job, made) => {
      state.setState({ phase: 'rendering', error: '', lacksFiles: false });
      const film = await renderHdFromSpec(job, made);
      if (!film.ok) {
        const lacksFiles = film.code === 'missing_files';
        return state.setState({ phase: 'idle', error: failureText(film), lacksFiles });
      }
      state.setState({ phase: 'done' });
      playFile(film.outPath);
    },
  };
};
