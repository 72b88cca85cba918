import { create } from 'zustand';
import { desktopBridge } from '../bridge.ts';
import { giveUpUploads } from '../fullmovie/uploads-away.ts';
import { addToast, useToastList } from '../kit/toasts.tsx';
import { leaveMediaPoolRun } from '../mediapool/generate.ts';
import { saveWaitingChanges } from '../mediapool/saving.ts';
import { clearProjectsSnapshot } from '../projects/storage/projects-snapshot.ts';
import { tovixProjectStorage } from '../projects/storage/tovix-project-storage.ts';
import { getUserId, hydrateAuth, logout } from '../service/session.ts';
import { localReels } from './local-reels.ts';
import { saveOpenFilm, tellOfUnfinishedFilm } from './open-film.ts';
import { closeProjects } from './opening/open-project.ts';
import { readResumeProduct } from './resume.ts';
import { useOpenMovie } from './shown-movie.ts';
import { showView } from './view.ts';

/** Whether the window shows the sign-in screen or the application; null while that is unknown. */
export const useSignedIn = create<{ signedIn: boolean | null }>(() => ({ signedIn: null }));

const become = (signedIn: boolean): void => {
  useSignedIn.setState({ signedIn });
  document.documentElement.removeAttribute('data-project-resume');
};

const beginFresh = (): void => {
  tovixProjectStorage.startFreshSession();
  // A store that cannot be read says so itself.
  tellOfUnfinishedFilm().catch(() => {});
};

/** Reads the stored sign-in; an answer that comes after the returned function was called is dropped. */
export const restoreSignIn = (): (() => void) => {
  let isWanted = true;
  hydrateAuth()
    .catch(() => false)
    .then((signedIn) => {
      if (!isWanted) return;
      if (signedIn && !readResumeProduct()) beginFresh();
      become(signedIn);
    });
  return () => {
    isWanted = false;
  };
};

export const enterSignedIn = (): void => {
  beginFresh();
  become(true);
};

export const signOut = async (): Promise<void> => {
  const owner = getUserId();
  try {
    saveOpenFilm();
    useOpenMovie.getState().movie?.leave();
    giveUpUploads();
    saveWaitingChanges();
    localReels.saveWaiting();
    leaveMediaPoolRun();
    // It saves its film as it is left.
    await desktopBridge()?.closeStudio();
    const leaving = logout();
    // At once: a reload meanwhile must not leave it behind.
    clearProjectsSnapshot(sessionStorage, owner);
    await leaving;
  } catch {
    addToast({ message: 'Could not finish logging out. Please try again.', type: 'error' });
    return;
  }
  closeProjects();
  // They name couples, and some would change their films.
  useToastList.setState([], true);
  // The next one to sign in, who may be another, begins where a film is made.
  showView('product');
  become(false);
};
