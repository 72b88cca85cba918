import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import type { Board } from '../board.ts';
import { roundProject } from '../exports/round-exports.ts';
import { roundEditorClips, roundEditorSongs } from '../model/editor-requests.ts';
import { roundOnBoard } from './prepare-movie.ts';

/** The round on the board, as the longer film takes it that this one is a chapter of. */
export interface BoardTimeline {
  clips: EditorClip[];
  songs: EditorSongLane[];
  songEnding: DraftRound['songEnding'];
  /** Null while there is no film file. */
  moviePath: string | null;
  /** Seconds. */
  duration: number;
  round: number | null;
}

type Parts = Pick<Board, 'title' | 'film' | 'view' | 'shown' | 'notice'>;

const timelineOf = (board: Parts): BoardTimeline | null => {
  const { round } = roundOnBoard(board);
  if (!round) return null;
  const project = roundProject(board);
  return {
    clips: roundEditorClips(round, project.rotationOf),
    songs: roundEditorSongs(round, project),
    songEnding: round.songEnding ?? null,
    moviePath: round.movieAvailable === false ? null : round.moviePath || null,
    duration: Number.isFinite(round.total) ? round.total : 0,
    round: round.round ?? null,
  };
};

/** Tells the round, and each change of it, until the returned function is called. */
export const followTimeline = (
  board: Parts,
  onTimelineChange: (timeline: BoardTimeline | null) => void,
): (() => void) => {
  let told = timelineOf(board);
  onTimelineChange(told);
  const look = () => {
    const timeline = timelineOf(board);
    if (deepEqual(timeline, told)) return;
    told = timeline;
    onTimelineChange(timeline);
  };
  const stops = [board.shown.subscribe(look), board.view.subscribe(look)];
  return () => {
    for (const stop of stops) stop();
  };
};
