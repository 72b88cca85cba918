import type { BoardRow } from '../../../common/films/review.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import { MIN_SLOW_MOTION_FPS } from '../../film/model/frame-rate-gate.ts';
import { reviewSelections } from './board-rows.ts';
import type { BoardSource } from './board-source.ts';

const SLOW = 0.5;
/** The film's longer shots are slowed down by themselves. */
const LONG_SHOT_SECONDS = 2;

export interface ShotSpeed {
  fps: number;
  inCameraSlow: boolean;
  detail?: boolean;
  contract: SongContract | null | undefined;
  /** Seconds of the film. */
  duration: number;
  /** The user's own. */
  requestedSpeed?: number | null;
  editorialSpeed?: number | null;
}

export const clipSpeed = (shot: ShotSpeed): number => {
  if (!(shot.fps >= MIN_SLOW_MOTION_FPS) || shot.inCameraSlow) return 1;
  if (shot.requestedSpeed) return shot.requestedSpeed;
  if (shot.contract?.auto_slow !== false && shot.duration > LONG_SHOT_SECONDS) return SLOW;
  return shot.editorialSpeed || (shot.detail ? SLOW : 1);
};

interface Shot {
  duration: number;
  /** Of the source, where it is known. */
  path?: string;
  row: BoardRow;
  requestedSpeed?: number | null;
}

const toldRates = new WeakMap<BoardRow[], Map<string | undefined, BoardRow>>();

/** The shots of a revision do not tell the rate of their file: others of it do, until it is read. */
const rowOfSource = (review: BoardSource['review'], row: BoardRow): BoardRow => {
  if (row.source_fps) return row;
  const rows = reviewSelections(review);
  const known =
    toldRates.get(rows) ??
    new Map(rows.filter(({ source_fps }) => source_fps).map((told) => [told.file, told]));
  toldRates.set(rows, known);
  return known.get(row.file) ?? row;
};

/** The speed at which a shot plays in the film, by what is known of its source. */
export const speedForShot = (
  { review, rates }: Pick<BoardSource, 'review' | 'rates'>,
  { duration, path = '', row, requestedSpeed }: Shot,
): number => {
  const { source_fps = 0, in_camera_slow } = rowOfSource(review, row);
  return clipSpeed({
    fps: rates.fpsByPath[path] || source_fps,
    inCameraSlow: in_camera_slow === true || rates.inCameraSlowByPath[path] === true,
    detail: row.is_detail,
    contract: review?.song_contract,
    duration,
    requestedSpeed,
    editorialSpeed: row.edit_window?.speed,
  });
};
