/*
 * Heads the studio with the project's name, undo and redo, the state of saving, the export menu
 * and the button that closes it. It keeps no state itself: the store tells what is possible, and
 * the clicks go to the studio's functions.
 */
import './top-bar.css';
import { Check, Redo2, Undo2 } from 'lucide-react';
import { Button, IconButton, Spinner } from '../../ui/kit/controls.tsx';
import { useStudio, useStudioState } from '../context.ts';
import { ExportMenu } from './export-menu.tsx';

export const StudioMark = () => (
  <svg className="studio-mark" viewBox="0 0 16 16" aria-hidden="true">
    <rect x="3" y="2" width="4" height="12" rx="1" />
    <rect x="9" y="5" width="4" height="9" rx="1" />
  </svg>
);

/**
 * Keyed by the store's `saved`, so a new state there needs an entry here.
 */
const SAVE_STATES = {
  saved: (
    <>
      <Check aria-hidden="true" />
      Saved
    </>
  ),
  saving: (
    <>
      <Spinner label="Saving" />
      Saving…
    </>
  ),
  dirty: 'Edited',
};

const Travel = () => {
  // Both are taken off their object and used as click handlers, so they must work without `this`
  // and disregard the event they are given.
  const { undo, redo } = useStudio().editing;
  const canUndo = useStudioState((state) => state.canUndo);
  const canRedo = useStudioState((state) => state.canRedo);
  return (
    <div>
      <IconButton label="Undo (⌘Z)" size="small" disabled={!canUndo} onClick={undo}>
        <Undo2 aria-hidden="true" />
      </IconButton>
      <IconButton label="Redo (⇧⌘Z)" size="small" disabled={!canRedo} onClick={redo}>
        <Redo2 aria-hidden="true" />
      </IconButton>
    </div>
  );
};

export const TopBar = () => {
  const { payload, close } = useStudio();
  const saved = useStudioState((state) => state.saved);
  // Also true while there is no edit at all, so nothing can be exported before one is there.
  const isEmpty = useStudioState(({ edit }) => !edit?.clips.length);
  // An empty name falls back as well, not just a missing one.
  const name = payload.projectName || 'Untitled project';
  return (
    <header className="studio-bar">
      <div>
        <StudioMark />
        <b>Studio</b>
        <i>/</i>
        <span title={name}>{name}</span>
      </div>
      <Travel />
      <div>
        <span className="studio-saved" role="status">
          {SAVE_STATES[saved]}
        </span>
        <ExportMenu disabled={isEmpty} />
        <Button kind="quiet" size="small" onClick={close}>
          Close
        </Button>
      </div>
    </header>
  );
};
