import './monitor-window.css';
import { GripVertical } from 'lucide-react';
import { useStore } from 'zustand';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { PlayButton } from '../../kit/play-button.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import type { Board } from '../board.ts';
import { useBoard, useBoardView, useFilm } from '../context.ts';
import { ExportRow } from '../exports/export-row.tsx';
import { sourceOfRow } from '../model/shot-picture.ts';
import { StoryPlayer } from '../playback/story-player.tsx';
import { MonitorFrame } from './monitor-frame.tsx';
import { RoundPlayer } from './round-player.tsx';

const Times = ({ current, duration }: { current: number; duration: number }) => (
  <time>
    {formatMinutesSeconds(current)} / {formatMinutesSeconds(duration)}
  </time>
);

/** Of the shot that is seen in a film before it is rendered; null before it was played. */
const storyName = ({ story, shown }: Board, current: number): string | null => {
  const { slots } = story.film();
  const slot = slots.findLast(
    ({ start, end }) => current > 0 && start <= current && current <= end,
  );
  return slot?.shot ? sourceOfRow(shown.getState().source, slot.shot.rawRow).name : null;
};

const Foot = ({ round }: { round: DraftRound | undefined }) => {
  const board = useBoard();
  const { monitor, preview } = board;
  const { current, duration, playing } = useStore(monitor.playback);
  const { shot, time } = useStore(preview.state);
  return (
    <>
      <PlayButton playing={playing} onClick={monitor.toggle} />
      {shot ? (
        <>
          <span className="vel-viewername">{shot.name}</span>
          <Times current={time} duration={shot.start + shot.span} />
        </>
      ) : (
        <>
          <span className={round ? 'caps' : 'vel-viewername'}>
            {round
              ? `ROUND ${round.round} · FULL FILM`
              : (storyName(board, current) ?? 'Hover a shot to preview')}
          </span>
          <Times current={current} duration={duration || (round?.total ?? 0)} />
        </>
      )}
    </>
  );
};

const PlayedShare = () => {
  const { current, duration } = useStore(useBoard().monitor.playback);
  return <span style={{ scale: `${duration > 0 ? current / duration : 0} 1` }} />;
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
        {round ? <RoundPlayer key={round.moviePath} round={round} /> : <StoryPlayer />}
        <canvas ref={preview.attach} className="vel-viewercanvas" hidden={!isPreview} />
      </div>
      <div className="vel-viewerprogress">
        <PlayedShare />
      </div>
      <div className="vel-viewerfoot">
        <Foot round={round} />
      </div>
      {/* Its ways out of Tovix, side by side. */}
      <div className="vel-openrow">{round && <ExportRow round={round} />}</div>
    </MonitorFrame>
  );
};
