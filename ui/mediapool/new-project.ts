import { create } from 'zustand';
import { closeMediaPool, noteOpenProject, useMediaPool } from './project.ts';
import { saveMediaPool, saveWaitingChanges } from './saving.ts';

/** Whether the user is asked what becomes of the open project. */
export const useNewProjectQuestion = create<{ open: boolean }>(() => ({ open: false }));

export const closeQuestion = (): void => useNewProjectQuestion.setState({ open: false });

/** True: an empty project is open. One that has its film only waits for its last changes. */
export const requestNewProject = (): boolean => {
  const { film, outputPath } = useMediaPool.getState();
  if (film.mpClips.length > 0 && !outputPath) {
    useNewProjectQuestion.setState({ open: true });
    return false;
  }
  saveWaitingChanges();
  closeMediaPool();
  return true;
};

export const discardAndReset = (): void => {
  closeQuestion();
  closeMediaPool();
};

/** False: the project could not be saved and stays open, or another one was opened meanwhile. */
export const saveAndReset = async (): Promise<boolean> => {
  closeQuestion();
  const isStillOpen = noteOpenProject();
  if (!(await saveMediaPool()) || !isStillOpen()) return false;
  // What was changed while it was saved.
  saveWaitingChanges();
  closeMediaPool();
  return true;
};
