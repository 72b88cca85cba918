/*
 * Leads one film through upload, analysis, a failed and then a successful first round, and another
 * round. The stores are real and are changed in the order of a run, while a subscription collects
 * what the derived store says after each change. Each step builds on the state that the last one
 * left.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import { smallReview } from '../../tests/support/board.ts';
import { createFirstRound } from './first-round.ts';
import { createMaking, isGenerating, NOTHING_SENT, type RunProgress } from './making.ts';
import { restoreFilm } from './record.ts';

test('a film on its way says at each turn what is made of it, and how far that is', () => {
  const film = createStore<FlowState>(() => restoreFilm({}));
  const run = createStore<RunProgress>(() => ({
    ...{ requested: false, phase: 'upload', stage: '', pct: 1, ...NOTHING_SENT, error: '' },
  }));
  const firstRound = createFirstRound(film);
  const build = createStore<{ status: string | null }>(() => ({ status: null }));
  const making = createMaking({ film, run, firstRound: firstRound.state, build });
  const told: unknown[] = [];
  // Asks for the generating flag as well, since it differs from having something in the making:
  // another round leaves it false.
  const tell = () => {
    const { what, stage, uploadProgress } = making.getState();
    return [what, isGenerating(making.getState()), stage, uploadProgress];
  };
  making.subscribe(() => told.push(tell()));

  expect(tell()).toEqual([null, false, '', null]);
  run.setState({ requested: true, stage: 'Uploading' });
  // With bytes to send and less than 100 percent, the upload gets a number, and 41.6 is rounded to
  // 42. Before, the total was 0 and there was none.
  run.setState({ pct: 41.6, totalBytes: 10 });
  run.setState({ requested: false, phase: 'analysis', stage: 'Analyzing', pct: 100 });
  // Taking the entries out empties the list, so the next check sees later changes only.
  expect(told.splice(0)).toEqual([
    ['review', true, 'Uploading', null],
    ['review', true, 'Uploading', 42],
    [null, false, 'Analyzing', null],
  ]);
  film.setState({ cloudJobId: 'job_1', generateState: 'running' });
  // With a job, a review and no drafts the first round is pending, which goes before the run's
  // progress. It has no stage yet, hence the default text.
  film.setState({ review: smallReview() });
  firstRound.progress({ stage: 'Rendering shots', pct: 30 });
  firstRound.settled({ boardIdentity: 'job_1', ok: false, error: 'The disk is full.' });
  expect(told.splice(0)).toEqual([
    ['review', true, 'Analyzing', null],
    ['first round', true, 'Preparing the film', null],
    ['first round', true, 'Rendering shots', null],
    // Whoever has to change something for another try gets to it.
    [null, false, 'Rendering shots', null],
  ]);
  expect(making.getState().error).toBe('The disk is full.');
  // Success ends the pending state, so the status of the build is looked at next.
  firstRound.settled({ boardIdentity: 'job_1', ok: true });
  build.setState({ status: 'Rendering shots… 42%' });
  expect(tell()).toEqual(['round', false, 'Rendering shots… 42%', null]);
});
