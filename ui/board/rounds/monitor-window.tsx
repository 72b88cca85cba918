/*
 * Draws the board's monitor from three sources: the docked round, the shot being previewed and the
 * playback state. A shot under the pointer takes precedence over the round in title, foot and
 * times, while the player stays mounted beneath the preview canvas. The parts that need the
 * running time subscribe to it themselves.
 */
import './monitor-window.css';
import { useStore } from 'zustand';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { Monitor, MonitorFoot, PlayedShare } from '../../kit/monitor/monitor.tsx';
import type { Board } from '../board.ts';
import { useBoard, useBoardView, useFilm } from '../context.ts';
import { ExportRow } from '../exports/export-row.tsx';
import { sourceOfRow } from '../model/shot-picture.ts';
import { StoryPlayer } from '../playback/story-player.tsx';
import { RoundPlayer } from './round-player.tsx';

/** Of the shot that is seen in a film before it is rendered; null before it was played. */
const storyName = ({ story, shown }: Board, current: number): string | null => {
  const { slots } = story.film();
  // Where one slot ends at 4 and the next starts at 4, both match at 4 and the later one wins. At
  // 0 none matches, so the foot falls back to its hint.
  const slot = slots.findLast(
    ({ start, end }) => current > 0 && start <= current && current <= end,
  );
  return slot?.shot ? sourceOfRow(shown.getState().source, slot.shot.rawRow).name : null;
};

interface RoundProps {
  round: DraftRound | undefined;
}

/** Of the shot under the pointer, else of the film. */
const useTimes = ({ round }: RoundProps) => {
  // For a shot the duration is its end, not its length: start 10 and span 4 give 14. For the film,
  // a duration of 0 gives way to the round's own total.
  const { monitor, preview } = useBoard();
  const { current, duration } = useStore(monitor.playback);
  const { shot, time } = useStore(preview.state);
  return shot
    ? { current: time, duration: shot.start + shot.span }
    : { current, duration: duration || (round?.total ?? 0) };
};

const Foot = ({ round }: RoundProps) => {
  const board = useBoard();
  const { monitor, preview } = board;
  const { current, playing } = useStore(monitor.playback);
  const { shot } = useStore(preview.state);
  return (
    <MonitorFoot playing={playing} onToggle={monitor.toggle} {...useTimes({ round })}>
      {round && !shot ? (
        <span className="caps">ROUND {round.round} · FULL FILM</span>
      ) : (
        <span className="vel-viewername">
          {shot?.name ?? storyName(board, current) ?? 'Hover a shot to preview'}
        </span>
      )}
    </MonitorFoot>
  );
};

/**
 * Kept apart from MonitorWindow so that a tick of the playback redraws this share, not the whole
 * window.
 */
const Played = (props: RoundProps) => <PlayedShare {...useTimes(props)} />;

/** The board's viewer: the round that is shown, or the shot under the pointer. */
export const MonitorWindow = () => {
  const { preview, monitorPlace } = useBoard();
  const path = useBoardView((view) => view.dockRound);
  // Undefined when no draft has the docked path; the window then shows StoryPlayer and offers no
  // export.
  const round = useFilm(({ drafts }) => drafts.find(({ moviePath }) => moviePath === path));
  const isPreview = useStore(preview.state, ({ shot }) => shot !== null);
  return (
    <Monitor
      place={monitorPlace}
      title={round && !isPreview ? 'MONITOR · ROUND' : 'MONITOR · PREVIEW'}
      played={<Played round={round} />}
      foot={<Foot round={round} />}
      actions={round && <ExportRow round={round} />}
    >
      {round ? <RoundPlayer key={round.moviePath} round={round} /> : <StoryPlayer />}
      <canvas ref={preview.attach} className="vel-viewercanvas" hidden={!isPreview} />
    </Monitor>
  );
};
