/*
 * Shows the dock and the windows that its buttons open. Which panel is open is not kept in one
 * place: color and revisions have stores of their own, and rounds is a local flag. usePanels reads
 * the three as one answer and writes all three on each change, so opening one closes the others.
 * The monitor is separate and can stay open next to a panel.
 */
import { MonitorPlay } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { Dock, DockButton } from '../kit/dock.tsx';
import { ShotColorPanel } from './color/color-panel.tsx';
import { useBoard } from './context.ts';
import { RevisionsWindow } from './revisions/revisions-window.tsx';
import { MonitorWindow } from './rounds/monitor-window.tsx';
import { RoundsWindow } from './rounds/rounds-window.tsx';
import { StorageButton } from './storage/storage-button.tsx';

type Panel = 'rounds' | 'color' | 'revisions';

/** One panel is open at a time. Shots and notes that could not be met open theirs, too. */
const usePanels = () => {
  const { colors, revisions } = useBoard();
  const [hasRounds, showRounds] = useState(false);
  // Read from the stores on each render, since the color and revisions panels can also be opened
  // from outside the dock.
  const isOpen: Record<Panel, boolean> = {
    color: useStore(colors.state, ({ shot }) => shot !== null),
    revisions: useStore(revisions.state, (notes) => notes.isOpen),
    rounds: hasRounds,
  };
  // If more than one is open at the same time, the first in this order is shown, so color goes
  // before revisions and rounds.
  const panel = (['color', 'revisions', 'rounds'] as const).find((name) => isOpen[name]) ?? null;
  // Null closes all three, as no name matches it.
  const show = (next: Panel | null) => {
    showRounds(next === 'rounds');
    revisions.show(next === 'revisions');
    if (next === 'color') colors.openPlayed();
    else colors.close();
  };
  return { panel, show };
};

/** What belongs to the film as a whole, each in a window of its own above the board. */
export const ExportDock = ({ roundsNote }: { roundsNote: ReactNode }) => {
  const { panel, show } = usePanels();
  const { rounds } = useBoard();
  const hasMonitor = useStore(rounds.hasMonitor);
  // The state is a bare boolean, so it is replaced as a whole instead of merged.
  const showMonitor = (isShown: boolean) => rounds.hasMonitor.setState(isShown, true);
  const close = () => show(null);
  // As an effect event it can use the current functions although the effect below lists no
  // dependencies; with dependencies its cleanup would also run between renders.
  const tidy = useEffectEvent(() => {
    close();
    showMonitor(true);
  });
  // A board that comes back shows its monitor alone, as at first.
  useEffect(() => () => tidy(), []);

  // A click on the button of the open panel closes it.
  const panelButton = (name: Panel, label: string) => (
    <DockButton open={panel === name} onClick={() => show(panel === name ? null : name)}>
      {label}
    </DockButton>
  );
  return (
    <>
      {panel === 'rounds' && (
        <RoundsWindow hasMonitor={hasMonitor} note={roundsNote} onClose={close} />
      )}
      {panel === 'color' && <ShotColorPanel onClose={close} onRounds={() => show('rounds')} />}
      {panel === 'revisions' && <RevisionsWindow onClose={close} />}
      {hasMonitor && <MonitorWindow />}
      <Dock className="vel-exportdock" data-tovix-export-dock>
        <StorageButton />
        {panelButton('rounds', 'Rounds')}
        {panelButton('color', 'Color')}
        {panelButton('revisions', 'Revisions')}
        <DockButton
          open={hasMonitor}
          title="Monitor"
          aria-label="Monitor"
          onClick={() => showMonitor(!hasMonitor)}
        >
          <MonitorPlay aria-hidden="true" />
        </DockButton>
      </Dock>
    </>
  );
};
