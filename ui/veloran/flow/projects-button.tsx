import { useCallback, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { Button } from '../../kit/controls.tsx';
import { type ListedProject, ProjectsPanel } from '../../kit/projects-panel.tsx';
import { counted } from '../../shared/format.ts';
import { listenToKeys } from '../../shared/keyboard.ts';
import { useHighlights } from './context.ts';

/** All rows share it: making a format anew takes longer than drawing a row. */
const timeFormat = new Intl.DateTimeFormat('en-GB', {
  day: 'numeric',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
});

const listed = (
  project: ProjectIndexEntry,
  _place: number,
  all: ProjectIndexEntry[],
): ListedProject => {
  const { id, name = '', savedAt = 0, createdAt, filesCount = 0, hasBoard, cloudJobId } = project;
  if (project.isDamaged) return { id, name: 'Untitled', ready: false, note: 'Damaged' };
  const contents = hasBoard || cloudJobId ? counted(filesCount, 'file') : 'Draft';
  // A film and the one that was made anew of it are saved in the same moment.
  const hasNamesake = all.some((other) => other.id !== id && other.name === project.name);
  const time =
    hasNamesake && createdAt ? `made ${timeFormat.format(createdAt)}` : timeFormat.format(savedAt);
  return { id, name, ready: hasBoard, note: `${contents} · ${time}` };
};

/** It is saved as they are shown, which would move the rows under the pointer. */
const openFirst = (id: string, projects: ProjectIndexEntry[]): ProjectIndexEntry[] => [
  ...projects.filter((project) => project.id === id),
  ...projects.filter((project) => project.id !== id),
];

const QUESTION = 'Start a new project? The current one will be saved in Projects.';
const STOPS =
  ' Its footage is still uploading: that ends, and you can start it again when you come back.';

/** At the end of the rail: the saved films, and a new one. */
export const ProjectsButton = ({ projectId }: { projectId: string }) => {
  const { project, projects, run, newProjectQuestion, remove, showProjects } = useHighlights();
  const [saved, setSaved] = useState<ProjectIndexEntry[]>([]);
  const asks = useStore(newProjectQuestion, ({ open }) => open);
  const ask = (open: boolean) => newProjectQuestion.setState({ open });
  // When they cannot be read the storage tells the user, and the panel shows what it knows.
  const list = useCallback(() => projects.list().then(setSaved, () => {}), [projects]);
  // A panel without them in its first picture would jump.
  useEffect(() => void list(), [list]);
  return (
    <>
      <ProjectsPanel
        projects={openFirst(projectId, saved).map(listed)}
        currentId={projectId}
        onShow={() => {
          void list();
          project.saveMeanwhile().then(list, () => {});
        }}
        onOpen={(id) => {
          if (id !== projectId || project.hasBoardBehind()) void projects.open(id);
        }}
        onRemove={(id) => {
          const { name = '' } = saved.find((film) => film.id === id) ?? {};
          void remove({ name, projectId: id }).then(list);
        }}
        onShowAll={showProjects}
      />
      <Button
        className="vel-railbtn"
        kind="quiet"
        size="small"
        title="Start a new project"
        onClick={() => ask(true)}
      >
        New project
      </Button>
      <ConfirmDialog
        open={asks}
        title="New project"
        message={run.isSending() ? QUESTION + STOPS : QUESTION}
        danger={run.isSending()}
        confirmLabel="New project"
        onCancel={() => ask(false)}
        onConfirm={() => {
          ask(false);
          void projects.startNew();
        }}
      />
    </>
  );
};

const FLASH_MS = 1000;

/** Saves the project on Cmd+S or Ctrl+S and says so. */
export const SavedFlash = () => {
  const { project } = useHighlights();
  const [shown, setShown] = useState(false);
  const flash = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const save = (press: KeyboardEvent) => {
      if (!(press.metaKey || press.ctrlKey) || press.key.toLowerCase() !== 's') return;
      press.preventDefault();
      try {
        project.save();
      } catch {
        // The storage told the user.
        return;
      }
      setShown(true);
      clearTimeout(timer);
      timer = setTimeout(setShown, FLASH_MS, false);
    };
    const stopKeys = listenToKeys(() => flash.current?.parentElement ?? null, save);
    return () => {
      stopKeys();
      clearTimeout(timer);
    };
  }, [project]);
  return (
    <span ref={flash} className="vel-savedflash" role="status">
      {shown && 'Saved'}
    </span>
  );
};
