import { useStore } from 'zustand';
import { DockPanel } from '../../kit/dock-panel.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { RevisionComposer, type Written } from '../../kit/notes/revision-composer.tsx';
import { useBoard } from '../context.ts';
import { arePending } from '../model/revisions.ts';
import { NO_REVISIONS } from './revisions.ts';

/** Wishes for the round that is shown; the next film is made of them. */
export const RevisionsWindow = ({ onClose }: { onClose: () => void }) => {
  const { revisions, shown } = useBoard();
  const { notes, isAccepted } = useStore(revisions.state);
  const hasSpeech = useStore(shown, ({ documentary }) => documentary !== null);
  const change = (written: Partial<Written>) =>
    revisions.write({ ...revisions.state.getState().notes, ...written });
  return (
    <DockPanel title="Request Revisions" growing onClose={onClose}>
      {hasSpeech && <EmptyState title="No revisions yet">{NO_REVISIONS}</EmptyState>}
      {/* What was written before the film had speech can be taken out. */}
      {(!hasSpeech || arePending(notes)) && (
        <RevisionComposer value={notes} onChange={change} sending={isAccepted} />
      )}
    </DockPanel>
  );
};
