import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import { flowShape } from '../../common/films/flow-shape.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { pause } from '../shared/pause.ts';
import { restoreFilm } from './record.ts';
import { restoreRounds } from './stored-rounds.ts';

/**
 * Restores a film before it is opened: with its many rounds that would hold up the page in one task.
 * Null: its opening tells what is wrong with it.
 */
export const restoreInSteps = async (stored: StoredFlow): Promise<FlowState | null> => {
  if (!flowShape(stored)) return null;
  const rounds: Partial<DraftRound>[] = [];
  for (const round of restoreRounds(stored.drafts ?? [])) {
    rounds.push(round);
    await pause(0);
  }
  return restoreFilm(stored, rounds);
};
