import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import { flowShape } from '../../common/films/flow-shape.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { pause } from '../shared/pause.ts';
import { restoreFilm } from './record.ts';
import { restoreRounds } from './stored-rounds.ts';

/** The film that opens next, as its text has it. */
let next: { text: string; film: FlowState } | null = null;

/**
 * Restores a film before it is opened, in steps: with its many rounds it would hold up the page.
 * What cannot be restored is told by its opening.
 */
export const restoreAhead = async (text: string, stored: StoredFlow): Promise<void> => {
  next = null;
  if (!flowShape(stored)) return;
  const rounds: Partial<DraftRound>[] = [];
  for (const round of restoreRounds(stored.drafts ?? [])) {
    rounds.push(round);
    await pause(0);
  }
  next = { text, film: restoreFilm(stored, rounds) };
};

/** The film of a text, if it was restored ahead; only once: whoever has it changes it. */
export const takeFilmAhead = (text: string | null): FlowState | null => {
  const film = next?.text === text ? next.film : null;
  next = null;
  return film;
};
