import { MonitorPlay } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { Dock, DockButton } from '../kit/dock.tsx';
import { ShotColorPanel } from './color/color-panel.tsx';
import { RevisionsWindow } from './revisions/revisions-window.tsx';
import { MonitorWindow } from './rounds/monitor-window.tsx';
import { RoundsWindow } from './rounds/rounds-window.tsx';
import { StorageButton } from './storage/storage-button.tsx';
import { useBoard } from './use-board.ts';

/** Whether the monitor is there: a round that is chosen opens it, and chosen again closes it. */
const useMonitorSwitch = () => {
  const [isShown, show] = useState(true);
  useEffect(() => {
    const hear = (event: Event) => {
      const isClosing = isShown && (event as CustomEvent<{ sameRound: boolean }>).detail.sameRound;
      if (isClosing) event.preventDefault();
      show(!isClosing);
    };
    document.addEventListener('tovix:round-monitor', hear);
    return () => document.removeEventListener('tovix:round-monitor', hear);
  }, [isShown]);
  return [isShown, show] as const;
};

/** What belongs to the film as a whole, each in a window of its own above the board. */
export const ExportDock = () => {
  const { colors, revisions } = useBoard();
  const isColoring = useStore(colors.state, ({ shot }) => shot !== null);
  const [wantsRounds, wantRounds] = useState(false);
  const hasNotes = useStore(revisions.state, ({ isOpen }) => isOpen) && !isColoring;
  const hasRounds = wantsRounds && !isColoring && !hasNotes;
  const showRounds = (isShown: boolean) => {
    colors.close();
    revisions.show(false);
    wantRounds(isShown);
  };
  const showNotes = (isShown: boolean) => {
    showRounds(false);
    revisions.show(isShown);
  };
  const showColors = () => {
    revisions.show(false);
    colors.openPlayed();
  };
  const [hasMonitor, showMonitor] = useMonitorSwitch();
  const tidy = useEffectEvent(() => {
    showNotes(false);
    showMonitor(true);
  });
  // A board that comes back shows its monitor alone, as at first.
  useEffect(() => () => tidy(), []);
  return (
    <>
      {hasRounds && <RoundsWindow hasMonitor={hasMonitor} onClose={() => showRounds(false)} />}
      {isColoring && (
        <ShotColorPanel onClose={() => showRounds(false)} onRounds={() => showRounds(true)} />
      )}
      {hasNotes && <RevisionsWindow onClose={() => showNotes(false)} />}
      {hasMonitor && <MonitorWindow />}
      <Dock className="vel-exportdock" data-tovix-export-dock>
        <StorageButton />
        <DockButton open={hasRounds} onClick={() => showRounds(!hasRounds)}>
          Rounds
        </DockButton>
        <DockButton open={isColoring} onClick={isColoring ? colors.close : showColors}>
          Color
        </DockButton>
        <DockButton open={hasNotes} onClick={() => showNotes(!hasNotes)}>
          Revisions
        </DockButton>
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
