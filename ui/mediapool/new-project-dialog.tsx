/*
 * Asks whether to save the open project, discard it or go on with it, and shows nothing until the
 * question is opened in its store. The parent's onNew runs only after the old project was closed.
 */
import '../kit/confirm-dialog.css';
import { Button } from '../kit/controls.tsx';
import { Modal } from '../kit/modal.tsx';
import {
  closeQuestion,
  discardAndReset,
  saveAndReset,
  useNewProjectQuestion,
} from './new-project.ts';

/**
 * Escape counts as Cancel: the project stays as it is.
 */
const press = (event: KeyboardEvent): void => {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  closeQuestion();
};

/** Asks what becomes of the open project before another takes its place. */
export const NewProjectDialog = ({ onNew }: { onNew: () => void }) => {
  const discard = () => {
    discardAndReset();
    onNew();
  };
  const save = async () => {
    // The question closes before saving begins. If saving fails or another project was opened
    // meanwhile, onNew is not called.
    if (await saveAndReset()) onNew();
  };
  if (!useNewProjectQuestion(({ open }) => open)) return null;
  return (
    <Modal label="Save current project?" onKey={press} onPressOutside={closeQuestion}>
      <div className="ui-dialog confirm">
        <h2>Save current project?</h2>
        <p>You can continue later from where you left off.</p>
        <footer>
          <Button onClick={closeQuestion}>Cancel</Button>
          <Button onClick={discard}>Don't Save</Button>
          <Button kind="primary" onClick={() => void save()}>
            Save & Close
          </Button>
        </footer>
      </div>
    </Modal>
  );
};
