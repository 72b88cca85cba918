import { create } from 'zustand';
import { resetClassicProject, useClassicProject } from './classic-project.ts';
import { saveClassicProject, saveWaitingChanges } from './saving.ts';

/** Whether the user is asked what becomes of the open project. */
export const useNewProjectQuestion = create<{ open: boolean }>(() => ({ open: false }));

export const closeQuestion = (): void => useNewProjectQuestion.setState({ open: false });

/** A project that has its film only waits for its last changes. */
export const requestNewProject = (): void => {
  const { film, outputPath } = useClassicProject.getState();
  if (film.mpClips.length > 0 && !outputPath) {
    useNewProjectQuestion.setState({ open: true });
    return;
  }
  saveWaitingChanges();
  resetClassicProject();
};

export const discardAndReset = (): void => {
  closeQuestion();
  resetClassicProject();
};

/** What could not be saved stays open. */
export const saveAndReset = async (): Promise<void> => {
  closeQuestion();
  if (await saveClassicProject()) resetClassicProject();
  else window.dispatchEvent(new Event('tovix-project-save-error'));
};
