import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import type { FilmKeys } from '../../film/keys.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import type { FilmProject } from './film-project.ts';

/** The owner's highlights projects, the open film among them. */
export interface SavedProjects {
  list(): ProjectIndexEntry[];
  /** The projects that hold some of the files. */
  findSharing(paths: string[]): Promise<ProjectRecord[]>;
  /** Begins anew on that film. False: it is not there, or the open one could not be stored. */
  open(id: string): boolean;
  /** Saves the open film and begins anew on an empty one. */
  startNew(): void;
}

interface Parts extends FilmKeys {
  project: FilmProject;
  storage: ProjectStorage;
  reload: () => void;
}

export const createSavedProjects = (parts: Parts): SavedProjects => {
  const { project, storage, userScopedKey, reload } = parts;
  return {
    list: () => storage.listProjects(),

    findSharing: async (paths) => {
      const films = await storage.findFootage(paths, userScopedKey(FLOW_KEY));
      const byProject = new Map(films.map((flow) => [flow.projectId, flow]));
      return (await storage.request({ op: 'list' })).flatMap((entry) => {
        const flow = byProject.get(entry.projectId);
        return flow ? { ...entry, flow } : [];
      });
    },

    open: (id) => {
      try {
        // The wanted project may be the open film's own.
        project.saveChanges();
      } catch {
        // The storage told the user.
      }
      const wanted = storage.loadProject(id);
      if (!wanted?.flow || !project.replace(wanted)) return false;
      reload();
      return true;
    },

    startNew: () => {
      try {
        // Whoever removed the open film from the list meanwhile was told that it will be there.
        project.save();
      } catch {
        // The storage told the user.
        return;
      }
      if (project.replace(null)) reload();
    },
  };
};
