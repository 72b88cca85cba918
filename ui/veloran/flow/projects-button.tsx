import { useEffect, useState } from 'react';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { Button } from '../../kit/controls.tsx';
import { type ListedProject, ProjectsPanel } from '../../kit/projects-panel.tsx';
import { useHighlights } from './context.ts';

/** One for all: making it anew takes longer than drawing a row. */
const dayFormat = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short' });

const listed = (project: ProjectIndexEntry): ListedProject => {
  const { id, name = '', savedAt = 0, filesCount = 0, hasBoard, cloudJobId } = project;
  const contents = hasBoard || cloudJobId ? `${filesCount} files` : 'Draft';
  return { id, name, ready: hasBoard, note: `${contents} · ${dayFormat.format(savedAt)}` };
};

/** At the end of the rail: the saved films, and a new one. */
export const ProjectsButton = ({ projectId }: { projectId: string }) => {
  const { projects, showProjects } = useHighlights();
  const [saved, setSaved] = useState<ProjectIndexEntry[]>([]);
  const [asks, setAsks] = useState(false);
  const list = () => setSaved(projects.listSavedProjects());
  return (
    <>
      <ProjectsPanel
        projects={saved.map(listed)}
        currentId={projectId}
        onShow={() => {
          try {
            projects.saveCurrentProject();
            list();
          } catch {
            // The storage told the user; the panel opens with what it knows.
          }
        }}
        onOpen={(id) => {
          if (id !== projectId || projects.hasBoardBehind()) projects.openSavedProject(id);
        }}
        onRemove={(id) => {
          projects.deleteSavedProject(id);
          list();
        }}
        onShowAll={showProjects}
      />
      <Button
        className="vel-railbtn"
        kind="quiet"
        size="small"
        title="Start a new project"
        onClick={() => setAsks(true)}
      >
        New project
      </Button>
      <ConfirmDialog
        open={asks}
        title="New project"
        message="Start a new project? The current one will be saved in Projects."
        confirmLabel="New project"
        onCancel={() => setAsks(false)}
        onConfirm={projects.startNewProject}
      />
    </>
  );
};

const FLASH_MS = 1000;

/** Saves the project on Cmd+S or Ctrl+S and says so. */
export const SavedFlash = ({ visible }: { visible: boolean }) => {
  const { projects } = useHighlights();
  const [shown, setShown] = useState(false);
  useEffect(() => {
    if (!visible) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const save = (press: KeyboardEvent) => {
      if (!(press.metaKey || press.ctrlKey) || press.key.toLowerCase() !== 's') return;
      press.preventDefault();
      try {
        projects.saveCurrentProject();
      } catch {
        // The storage told the user.
        return;
      }
      setShown(true);
      clearTimeout(timer);
      timer = setTimeout(setShown, FLASH_MS, false);
    };
    window.addEventListener('keydown', save);
    return () => {
      window.removeEventListener('keydown', save);
      clearTimeout(timer);
    };
  }, [visible, projects]);
  return (
    <span className="vel-savedflash" role="status">
      {shown && 'Saved'}
    </span>
  );
};
