import { useStore } from 'zustand';
import { DockPanel } from '../../kit/dock-panel.tsx';
import { RevisionComposer, type Written } from '../../kit/notes/revision-composer.tsx';
import { useBoard } from '../context.ts';

/** Wishes for the round that is shown; the next film is made of them. */
export const RevisionsWindow = ({ onClose }: { onClose: () => void }) => {
  const { revisions } = useBoard();
  const { notes, isAccepted } = useStore(revisions.state);
  const change = (written: Partial<Written>) =>
    revisions.write({ ...revisions.state.getState().notes, ...written });
  return (
    <DockPanel title="Request Revisions" growing onClose={onClose}>
      <RevisionComposer value={notes} onChange={change} sending={isAccepted} />
    </DockPanel>
  );
};
