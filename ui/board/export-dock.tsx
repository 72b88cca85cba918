import { MonitorPlay } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { Dock, DockButton } from '../kit/dock.tsx';
import { ShotColorPanel } from './color/color-panel.tsx';
import { MonitorWindow } from './rounds/monitor-window.tsx';
import { RoundsWindow } from './rounds/rounds-window.tsx';
import { useBoard } from './use-board.ts';

/** What belongs to the film as a whole, each in a window of its own above the board. */
export const ExportDock = () => {
  const { colors } = useBoard();
  const isColoring = useStore(colors.state, ({ shot }) => shot !== null);
  const [wantsRounds, wantRounds] = useState(false);
  const hasRounds = wantsRounds && !isColoring;
  const showRounds = (isShown: boolean) => {
    colors.close();
    wantRounds(isShown);
  };
  const [hasMonitor, showMonitor] = useState(true);
  return (
    <>
      {hasRounds && <RoundsWindow onClose={() => showRounds(false)} />}
      {isColoring && (
        <ShotColorPanel onClose={() => showRounds(false)} onRounds={() => showRounds(true)} />
      )}
      {hasMonitor && <MonitorWindow />}
      <Dock className="vel-exportdock" data-tovix-export-dock>
        <DockButton open={hasRounds} onClick={() => showRounds(!hasRounds)}>
          Rounds
        </DockButton>
        <DockButton open={isColoring} onClick={isColoring ? colors.close : colors.openPlayed}>
          Color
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
