import './monitor-window.css';
import { GripVertical } from 'lucide-react';
import { useStore } from 'zustand';
import { PlayButton } from '../../kit/play-button.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useFilm } from '../../veloran/flow/context.ts';
import { useBoard, useBoardView } from '../use-board.ts';
import { RoundPlayer } from './round-player.tsx';

/** The board's viewer, with the round that is shown. */
export const MonitorWindow = () => {
  const { monitor } = useBoard();
  const path = useBoardView((view) => view.dockRound);
  const round = useFilm(({ drafts }) => drafts.find(({ moviePath }) => moviePath === path));
  const { current, duration, playing } = useStore(monitor.playback);
  const length = duration || round?.total || 0;
  return (
    <aside className="vel-boardviewer is-docked" aria-label="Monitor">
      <div className="vel-viewerhead caps">
        <GripVertical aria-hidden="true" />
        {round ? 'MONITOR · ROUND' : 'MONITOR · PREVIEW'}
      </div>
      <div className="vel-boardviewerbody">
        {round && <RoundPlayer key={round.moviePath} round={round} />}
      </div>
      <div className="vel-viewerprogress">
        <span style={{ scale: `${length > 0 ? current / length : 0} 1` }} />
      </div>
      <div className="vel-viewerfoot">
        <PlayButton playing={playing} disabled={!round} onClick={monitor.toggle} />
        <span className="caps">
          {round ? `ROUND ${round.round} · FULL FILM` : 'Hover a shot to preview'}
        </span>
        <time>
          {formatMinutesSeconds(current)} / {formatMinutesSeconds(length)}
        </time>
      </div>
    </aside>
  );
};
