import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { ProjectIndexEntry, ProjectRecord } from '../../../common/projects/records.ts';

/** The owner's highlights projects, this film among them. */
export interface SavedProjects {
  listSavedProjects(): ProjectIndexEntry[];
  /** With its film, which the list leaves out. */
  loadSavedProject(id: string): ProjectRecord | null;
  saveCurrentProject(dupScan?: DupScanSession): void;
  /** Reloads the page on the other film. */
  openSavedProject(id: string): void;
  deleteSavedProject(id: string): void;
  /** Asks first; reloads the page on an empty film. */
  startNewProject(): Promise<void>;
  /** Saves a moment after the last change, and when the page is left. */
  follow(): () => void;
}
