import { Button } from '../../kit/controls.tsx';
import { Modal } from '../../kit/modal.tsx';

/** Stands in the way of a film without a single clip. */
export const TagPrompt = ({ onClose }: { onClose: () => void }) => (
  <Modal label="Tag your clips first" onPressOutside={onClose}>
    <div className="ui-dialog">
      <h2>Tag your clips first</h2>
      <p>
        Only tagged clips go into the film. Pick a section and tag the clips you want to include.
      </p>
      <footer>
        <Button kind="primary" onClick={onClose}>
          Got it
        </Button>
      </footer>
    </div>
  </Modal>
);
