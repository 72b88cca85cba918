import { MonitorPlay } from 'lucide-react';
import { useState } from 'react';
import { Dock, DockButton } from '../kit/dock.tsx';
import { MonitorWindow } from './rounds/monitor-window.tsx';
import { RoundsWindow } from './rounds/rounds-window.tsx';

/** What belongs to the film as a whole, each in a window of its own above the board. */
export const ExportDock = () => {
  const [hasRounds, showRounds] = useState(false);
  const [hasMonitor, showMonitor] = useState(true);
  return (
    <>
      {hasRounds && <RoundsWindow onClose={() => showRounds(false)} />}
      {hasMonitor && <MonitorWindow />}
      <Dock className="vel-exportdock" data-tovix-export-dock>
        <DockButton open={hasRounds} onClick={() => showRounds(!hasRounds)}>
          Rounds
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
