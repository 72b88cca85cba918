import { desktopBridge } from '../ui/bridge.ts';
import { createSaveTimer } from '../ui/shared/save-timer.ts';
import { serializeStudioEdit } from './model/stored-edit.ts';
import type { StudioStore } from './state.ts';

/** Keeps the project's edit on the disk. */
export interface Saving {
  /** Saves what is not saved yet; false when that failed. */
  flush(): Promise<boolean>;
  /** For a change that was made on the disk as well: only what was not saved before is saved then. */
  follow(change: () => void): void;
}

export const followEdits = (state: StudioStore, projectId: string | null): Saving => {
  let running: Promise<boolean> | null = null;
  let isKnown = false;

  const unsaved = () => {
    const { edit, saved, shots } = state.getState();
    return projectId && edit && saved !== 'saved' ? { projectId, edit, shots } : null;
  };

  const send = async (): Promise<boolean> => {
    const what = unsaved();
    if (!what) return true;
    state.setState({ saved: 'saving' });
    const reply = await desktopBridge()
      ?.studioSaveEdit(what.projectId, serializeStudioEdit(what.edit, what.shots))
      .catch(() => null);
    const isWritten = reply?.ok === true;
    const isLatest = state.getState().edit === what.edit;
    state.setState({ saved: isWritten && isLatest ? 'saved' : 'dirty' });
    return isWritten;
  };

  /** One at a time: what is older must not arrive after what is newer. False when it failed. */
  const save = (): Promise<boolean> => {
    timer.noteWrite();
    running ??= send().then((isWritten) => {
      running = null;
      if (unsaved()) isWritten ? timer.change() : timer.retry();
      return isWritten;
    });
    return running;
  };
  const timer = createSaveTimer(save);

  state.subscribe(({ edit }, before) => {
    if (edit === before.edit || !before.edit || isKnown) return;
    state.setState({ saved: 'dirty' });
    if (projectId) timer.change();
  });

  /** Nobody waits for an answer any more. */
  const leave = () => {
    const what = unsaved();
    if (!what) return;
    const edit = serializeStudioEdit(what.edit, what.shots);
    desktopBridge()?.studioSaveEditSync(what.projectId, edit);
  };
  window.addEventListener('pagehide', leave);

  return {
    follow: (change) => {
      // One that nobody has changed here has no file, and gets none.
      isKnown = state.getState().saved === 'saved';
      change();
      isKnown = false;
    },
    flush: async () => {
      await running;
      // Also what is changed meanwhile.
      while (unsaved()) if (!(await save())) return false;
      return true;
    },
  };
};
