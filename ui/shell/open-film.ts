import { create } from 'zustand';
import type { FlowState } from '../../common/films/flow.ts';
import { createFilmKeys } from '../film/keys.ts';
import { isOnItsWay } from '../film/making.ts';
import { restoreFilm } from '../film/record.ts';
import { atStep, putWorkingFilm, type WorkingFilm } from '../film/working-film.ts';
import { addToast, dismissToast } from '../kit/toasts.tsx';
import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { getUserId, useSession } from '../service/session.ts';
import type { StillCurrent } from '../shared/latest-run.ts';
import { createHighlights, type Highlights } from '../veloran/flow/highlights.ts';
import type { Opening } from '../veloran/flow/saved-projects.ts';
import { goToView } from './opening/opens.ts';
import { showProduct } from './product.ts';
import { askUser } from './question.tsx';

const NOTICE_MS = 20_000;

interface OpenFilm {
  /** The highlights film on screen, or kept behind another product. */
  flow: Highlights | null;
  /** Another one begins the flow anew, without a reload. */
  key: string;
  /** The film that it begins with, where it was restored already. */
  restored: FlowState | null;
}

export const useOpenFilm = create<OpenFilm>(() => ({ flow: null, key: 'current', restored: null }));

const askToStop = async (): Promise<boolean> => {
  const { isYes } = await askUser({
    danger: true,
    title: 'Stop the upload?',
    message:
      'The footage of the open film is still uploading. That ends when you open another one; you can start it again when you come back.',
    confirmLabel: 'Stop and open',
    cancelLabel: 'Keep uploading',
  });
  return isYes;
};

/** The highlights film that the signed-in account works on. */
export const openFilm = (remove: Highlights['remove']): Highlights => {
  const { restored } = useOpenFilm.getState();
  // Whoever signs in next would begin with it too.
  useOpenFilm.setState({ restored: null });
  const flow = createHighlights({
    restored,
    storage: tovixProjectStorage,
    getUserId,
    beginAnew: (film) => {
      beginAnew(film);
      showProduct('highlights');
    },
    remove,
    leave: () => {
      flow.projects.drop();
      goToView('projects');
    },
    askToStop,
  });
  return {
    ...flow,
    open: () => {
      useOpenFilm.setState({ flow });
      const close = flow.open();
      return () => {
        close();
        if (useOpenFilm.getState().flow === flow) useOpenFilm.setState({ flow: null });
      };
    },
  };
};

/** Begins the flow anew on the film that was put in the place of the open one; the answer is its key. */
const beginAnew = (restored: FlowState | null = null): string => {
  const key = crypto.randomUUID();
  useOpenFilm.setState({ flow: null, key, restored });
  return key;
};

/**
 * Puts a film, or an empty one, in the place of the open one, which is saved; all other work goes on
 * beside it. Null: it could not be stored, and the open one goes on.
 */
export const replaceFilm = (film: WorkingFilm | null): string | null => {
  const { flow } = useOpenFilm.getState();
  if (flow && !flow.project.replace(film)) return null;
  if (!flow) {
    const keys = createFilmKeys(tovixProjectStorage, getUserId);
    putWorkingFilm(tovixProjectStorage, keys, film);
  }
  return beginAnew();
};

/** Goes on with another film in the place of the open one, which is saved. */
export const showFilm = async (
  film: WorkingFilm,
  { still, notice }: { still: StillCurrent; notice?: string },
): Promise<void> => {
  const { flow } = useOpenFilm.getState();
  if (flow ? !(await flow.projects.show(film, still)) : !replaceFilm(film)) return;
  if (!flow) showProduct('highlights');
  if (notice) addToast({ message: notice, durationMs: NOTICE_MS });
};

/** The film that a project has, wherever it is opened from. */
export const openSavedFilm = async (id: string, opening: Opening = {}): Promise<boolean> => {
  const { flow } = useOpenFilm.getState();
  const isOpen = flow?.film.getState().projectId === id && !flow.project.hasBoardBehind();
  if (isOpen && !opening.step) {
    // Begun anew, it would give up what is on its way for it.
    showProduct('highlights');
    return true;
  }
  if (flow) return flow.projects.open(id, opening);
  const project = tovixProjectStorage.loadProject(id);
  if (!project?.flow || !replaceFilm(atStep(project, opening.step))) return false;
  showProduct('highlights');
  return true;
};

/** A start begins with an empty film: who left one before its first round hears where it is. */
export const tellOfUnfinishedFilm = async (): Promise<void> => {
  const owner = getUserId();
  const [last] = await tovixProjectStorage.request({ op: 'list' });
  if (!last?.cloudJobId || last.lastMovie) return;
  // A board is there without a round, too, once its user has removed them.
  const saved = await tovixProjectStorage.request({ op: 'load', id: last.id });
  const isOpen = () => useOpenFilm.getState().flow?.film.getState().projectId === last.id;
  if (!saved || !isOnItsWay(restoreFilm(saved.flow)) || isOpen() || getUserId() !== owner) return;
  const notice = addToast({
    message: 'Your last film is not finished yet.',
    action: { label: 'Open', onClick: () => void openSavedFilm(last.id) },
    durationMs: NOTICE_MS,
  });
  const look = () => {
    if (getUserId() === owner && !isOpen()) return;
    for (const stop of stops) stop();
    dismissToast(notice);
  };
  const stops = [useSession.subscribe(look), useOpenFilm.subscribe(look)];
};

/** For a sign-out: afterwards nothing of the film reaches its owner any more. */
export const saveOpenFilm = (): void => {
  const { flow } = useOpenFilm.getState();
  flow?.project.save();
  flow?.project.saveApart();
  flow?.saving.flush();
  flow?.run.leave();
};
