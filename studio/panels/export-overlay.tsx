/*
 * Covers the studio with a dialog for as long as the store holds an export's progress. Null means
 * that there is nothing to show, while 0 already opens it. Cancel only asks the desktop bridge to
 * stop; the dialog goes once the store's value is null again.
 */
import './export-overlay.css';
import { desktopBridge } from '../../ui/bridge.ts';
import { Button, Progress } from '../../ui/kit/controls.tsx';
import { Modal } from '../../ui/kit/modal.tsx';
import { useStudioState } from '../context.ts';

/** Escape would close the overlay, and not the export. */
const keepOpen = (press: KeyboardEvent) => {
  if (press.key === 'Escape') press.preventDefault();
};

/** The window waits while its film is rendered. */
export const ExportOverlay = () => {
  // Counted in percent: 45 is written as 45% and fills the bar to 0.45.
  const exported = useStudioState((state) => state.exported);
  if (exported === null) return null;
  return (
    <Modal label="Exporting your film…" onKey={keepOpen} onPressOutside={() => {}}>
      <div className="ui-dialog studio-exporting">
        <h2>Exporting your film…</h2>
        <Progress label="Exporting your film" value={exported / 100} />
        <footer>
          <output className="tabular">{exported}%</output>
          <Button onClick={() => desktopBridge()?.studioExportCancel()}>Cancel</Button>
        </footer>
      </div>
    </Modal>
  );
};
