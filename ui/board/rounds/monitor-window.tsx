import './monitor-window.css';
import { GripVertical } from 'lucide-react';
import { useStore } from 'zustand';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { PlayButton } from '../../kit/play-button.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useFilm } from '../../veloran/flow/context.ts';
import { useBoard, useBoardView } from '../use-board.ts';
import { MonitorFrame } from './monitor-frame.tsx';
import { RoundPlayer } from './round-player.tsx';

const Times = ({ current, duration }: { current: number; duration: number }) => (
  <time>
    {formatMinutesSeconds(current)} / {formatMinutesSeconds(duration)}
  </time>
);

const RoundFoot = ({ round }: { round: DraftRound }) => {
  const { monitor } = useBoard();
  const { current, duration, playing } = useStore(monitor.playback);
  return (
    <>
      <PlayButton playing={playing} onClick={monitor.toggle} />
      <span className="caps">ROUND {round.round} · FULL FILM</span>
      <Times current={current} duration={duration || round.total} />
    </>
  );
};

const PreviewFoot = () => {
  const { shot, time } = useStore(useBoard().preview.state);
  return (
    <>
      <PlayButton playing={false} disabled />
      <span className={shot ? 'vel-viewername' : 'caps'}>
        {shot?.name ?? 'Hover a shot to preview'}
      </span>
      <Times current={time} duration={shot ? shot.start + shot.span : 0} />
    </>
  );
};

const PlayedShare = ({ round }: { round: DraftRound }) => {
  const share = useStore(
    useBoard().monitor.playback,
    ({ current, duration }) => current / (duration || round.total || 1),
  );
  return <span style={{ scale: `${share} 1` }} />;
};

/** The board's viewer: the round that is shown, or the shot under the pointer. */
export const MonitorWindow = () => {
  const { preview } = useBoard();
  const path = useBoardView((view) => view.dockRound);
  const round = useFilm(({ drafts }) => drafts.find(({ moviePath }) => moviePath === path));
  const isPreview = useStore(preview.state, ({ shot }) => shot !== null);
  return (
    <MonitorFrame>
      <div className="vel-viewerhead caps">
        <GripVertical aria-hidden="true" />
        {round && !isPreview ? 'MONITOR · ROUND' : 'MONITOR · PREVIEW'}
      </div>
      <div className="vel-boardviewerbody">
        {round && <RoundPlayer key={round.moviePath} round={round} />}
        <canvas ref={preview.attach} className="vel-viewercanvas" hidden={!isPreview} />
      </div>
      <div className="vel-viewerprogress">{round && <PlayedShare round={round} />}</div>
      <div className="vel-viewerfoot">
        {round && !isPreview ? <RoundFoot round={round} /> : <PreviewFoot />}
      </div>
    </MonitorFrame>
  );
};
