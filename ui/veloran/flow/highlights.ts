import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { type Account, highlightsPlace } from '../../film/place.ts';
import { createFilmProject, type FilmProject } from './film-project.ts';
import { createFlow, type Flow } from './flow.ts';
import { createSavedProjects, type SavedProjects } from './saved-projects.ts';

interface Removed {
  name: string;
  projectId: string;
}

/** The film of the Highlights product: one of its owner's projects. */
export interface Highlights extends Flow {
  project: FilmProject;
  projects: SavedProjects;
  /** Whether the user is asked to begin a new project. */
  newProjectQuestion: StoreApi<{ open: boolean }>;
  /** Asks, and takes a film with everything that was made of it. */
  remove(film: Removed): Promise<void>;
  /** Leaves the film, saved, for the list of all projects. */
  showProjects(): void;
}

interface Parts extends Account {
  remove: Highlights['remove'];
  /** The film to begin with, where it was restored already. */
  restored?: FlowState | null;
  beginAnew: (restored?: FlowState | null) => void;
  /** Shows the list of all projects. */
  leave: () => void;
  /** Asks whether another film may end the upload of this one. */
  askToStop: () => Promise<boolean>;
}

export const createHighlights = (parts: Parts): Highlights => {
  const { restored, beginAnew, leave, remove, askToStop, ...account } = parts;
  const showProjects = (): void => {
    // The storage tells the user what fails; the film stays open behind the list.
    project.saveMeanwhile().catch(() => {});
    leave();
  };
  const place = highlightsPlace(account, restored);
  const flow = createFlow({ ...account, place, leave: showProjects });
  const { storage, getUserId } = account;
  const writes = storage.writesOf(getUserId());
  const project = createFilmProject({ ...flow, storage, writes, keys: place });
  const mayStop = async () => !flow.run.isSending() || askToStop();
  const projects = createSavedProjects({ ...place, project, storage, beginAnew, mayStop });
  return {
    ...flow,
    project,
    projects,
    newProjectQuestion: createStore(() => ({ open: false })),
    remove,
    showProjects,
    open: () => {
      const close = flow.open();
      const stopSaving = project.follow();
      return () => {
        projects.drop();
        stopSaving();
        close();
      };
    },
  };
};
