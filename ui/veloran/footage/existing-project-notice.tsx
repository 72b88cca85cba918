/*
 * Looks for a saved project that the given files belong to and offers to open it, drawing nothing
 * when there is no match or no `onOpen`.
 */
import './existing-project-notice.css';
import { useMemo } from 'react';
import { Button } from '../../kit/controls.tsx';
import { findExistingProject, type SavedProject } from '../../projects/library/existing-project.ts';

interface Props {
  /** Paths, or records with them. */
  files: readonly (string | { path: string })[];
  projects: readonly SavedProject[];
  currentProjectId: string | null;
  isNewProject?: boolean;
  onOpen?: (project: SavedProject) => void;
}

/** Tells that new footage belongs to a project that is saved already. */
export const ExistingProjectNotice = (props: Props) => {
  const { files, projects, currentProjectId, isNewProject = true, onOpen } = props;
  // The search runs again only when one of these values is a different one, so a caller that
  // builds a new array for each draw repeats it each time.
  const match = useMemo(
    () => findExistingProject(files, projects, currentProjectId, { isNewProject }),
    [files, projects, currentProjectId, isNewProject],
  );
  // This has to stay below the hook, which must run on every draw.
  if (!match || !onOpen) return null;
  return (
    <p className="existing-project-notice" role="status">
      <span title={match.name}>
        These files are already in <b>{match.name}</b>
      </span>
      <Button size="small" onClick={() => onOpen(match.project)}>
        Open project
      </Button>
    </p>
  );
};
