import { type Account, highlightsPlace } from '../../film/place.ts';
import { createFlow, type Flow } from './flow.ts';
import { createSavedProjects, type SavedProjects } from './saved-projects.ts';

/** The film of the Highlights product: one of its owner's projects. */
export interface Highlights extends Flow {
  projects: SavedProjects;
  /** Leaves the film, saved, for the list of all projects. */
  showProjects(): void;
}

interface Parts extends Account {
  reload: () => void;
  /** Shows the list of all projects. */
  leave: () => void;
}

export const createHighlights = ({ reload, leave, ...account }: Parts): Highlights => {
  const showProjects = (): void => {
    try {
      projects.saveCurrentProject();
    } catch {
      // The storage told the user; the film stays open behind the list.
    }
    leave();
  };
  const place = highlightsPlace(account);
  const flow = createFlow({ ...account, place, leave: showProjects });
  const { storage, getUserId } = account;
  const projects = createSavedProjects({
    ...flow,
    ...{ storage, reload },
    writes: storage.writesOf(getUserId()),
    keys: place,
  });
  return {
    ...flow,
    projects,
    showProjects,
    open: () => {
      const close = flow.open();
      const stopSaving = projects.follow();
      return () => {
        stopSaving();
        close();
      };
    },
  };
};
