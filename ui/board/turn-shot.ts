import type { BoardRow } from '../../common/films/review.ts';
import { fileTurn } from '../media/file-turn.ts';
import { inTime } from '../shared/in-time.ts';
import type { Board } from './board.ts';
import { rotateShot } from './edits/rotate-shot.ts';
import { shotRotation } from './model/rotation.ts';
import { sourceOfRow } from './model/shot-picture.ts';
import { shotSettingsKey } from './model/shot-settings.ts';

/** A drive that went away may never answer. */
const LONGEST_LOOK_MS = 2000;

/** Turns a shot by a quarter from how it is seen now; while nobody turned it, only its file knows that. */
export const turnShot = async (
  { edit, shown }: Pick<Board, 'edit' | 'shown'>,
  row: BoardRow,
): Promise<void> => {
  const { source, rotations } = shown.getState();
  const file = sourceOfRow(source, row);
  const known = shotRotation(source.edits, rotations, file, row);
  const from = known ?? (await inTime(fileTurn(file.path), LONGEST_LOOK_MS));
  edit(rotateShot(shotSettingsKey(file, row), from));
};
