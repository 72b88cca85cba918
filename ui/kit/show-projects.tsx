import { FolderOpen } from 'lucide-react';
import { Button } from './controls.tsx';

export interface WayToProjects {
  onShowProjects: () => void;
}

/** On screens that have the window to themselves. */
export const ShowProjects = ({ onShowProjects }: WayToProjects) => (
  <Button kind="quiet" size="small" aria-label="Show projects" onClick={onShowProjects}>
    <FolderOpen aria-hidden="true" />
    Projects
  </Button>
);
