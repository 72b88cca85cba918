import { desktopBridge } from '../../bridge.ts';
import { fileAddress } from '../../media/file-address.ts';
import { inParallel } from '../../shared/in-parallel.ts';
import { localFilmOf } from '../../shared/local-film.ts';
import type { CrmBook } from './crm-records.ts';
import { type CoupleProject, filmLengthOf } from './model/records.ts';

/** Loads no more of the film than its head; null when that cannot be read. */
const readLength = (url: string): Promise<number | null> =>
  new Promise((answer) => {
    const video = document.createElement('video');
    const end = (seconds: number | null) => {
      // Lets the file go.
      video.removeAttribute('src');
      video.load();
      answer(seconds);
    };
    video.preload = 'metadata';
    video.onloadedmetadata = () => end(Number.isFinite(video.duration) ? video.duration : null);
    video.onerror = () => end(null);
    video.src = url;
  });

/** More would hold up the pictures of the page. */
const WIDTH = 2;

/** Measures the rendered films whose length is not known, until the returned function is called. */
export const followFilmLengths = (
  projects: readonly CoupleProject[],
  { records, setFilmLength }: CrmBook,
): (() => void) => {
  let isWanted = true;
  const measure = async (project: CoupleProject): Promise<void> => {
    const { id } = project;
    const film = localFilmOf(project);
    if (!isWanted || !film || filmLengthOf(project, records.getState()[id]) !== null) return;
    const bridge = desktopBridge();
    if (!(await bridge?.isFilmThere(film).catch(() => false))) return;
    const url = await fileAddress(film.path);
    const seconds = url && isWanted ? await readLength(url) : null;
    if (isWanted && seconds !== null) setFilmLength(id, film.path, seconds);
  };
  void inParallel([...projects], WIDTH, measure);
  return () => {
    isWanted = false;
  };
};
