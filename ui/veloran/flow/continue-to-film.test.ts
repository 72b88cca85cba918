/*
 * Checks where pressing on from the tagged clips leads: back to the board, on to a new film, or
 * nowhere. Each case runs the real way to the film on a real store, with the first round and the
 * making store real too, while music, cuts, speech and the run are faked. The outcome is boiled
 * down to three flags that the table compares; a last test looks at the film's state itself.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { MadeOf } from '../../../common/films/made-of.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { smallContract } from '../../../tests/support/film.ts';
import { createFirstRound } from '../../film/first-round.ts';
import { withLastFilm } from '../../film/last-film.ts';
import { createMaking, NOTHING_SENT, type RunProgress } from '../../film/making.ts';
import { planInputSignature, wantsFitting } from '../../film/model/plan-signature.ts';
import { restoreFilm } from '../../film/record.ts';
import type { CutMap } from '../sections/cut-map.ts';
import { createWayToFilm } from './continue-to-film.ts';
import type { Steps } from './steps.ts';

const CLIPS = [{ path: '/a.mp4', name: 'a.mp4', tag: 'party' }];

/**
 * Together with no build this has to count as nothing being made, or the way to the film would
 * show the grid at once and no case could generate.
 */
const NOT_RUNNING: RunProgress = {
  ...NOTHING_SENT,
  ...{ requested: false, phase: 'upload', stage: '', pct: 1, error: '' },
};

/**
 * Only the files vary, so a case can tell the clips its board was made of from those it has now.
 */
const madeOf = (files: FootageFile[]): MadeOf => ({
  ...{ songs: [], sections: [{ id: 'party' }], speech: null },
  files,
});

/** A film with a board, of which one round was made. */
const withBoard = (changes: Partial<FlowState> = {}): Partial<FlowState> => ({
  files: CLIPS,
  review: smallReview(),
  preflightContract: smallContract(),
  cloudJobId: 'job_1',
  generateState: 'done',
  made: madeOf(CLIPS),
  initialRoundPreparedJobId: 'job_1',
  drafts: [{ round: 1, moviePath: '/1.mp4', picks: [], total: 4, createdAt: '' }],
  ...changes,
});

/**
 * By default nothing stands in the way: the cuts fit, no wish has changed and nothing is being
 * built. `leavesAt` names the stage, 'speech' or 'cuts', during which the user goes to another
 * step.
 */
const pressOn = async (
  stored: Partial<FlowState>,
  { isInStep = true, newWishes = false, speech = 'same', isBuilding = false, leavesAt = '' } = {},
) => {
  const film = createStore<FlowState>(() => ({ ...restoreFilm({}), ...stored }));
  const firstRound = createFirstRound(film);
  const generate = vi.fn(async () => {});
  const show = vi.fn();
  const pass = (stage: string) => {
    // The way remembers the step it was pressed on and stops once that differs. A case that leaves
    // must therefore start elsewhere: 3 becomes 0 here, but a film already on 0 would seem not to
    // have moved.
    if (stage === leavesAt) film.setState({ stepIndex: 0 });
  };
  await createWayToFilm({
    film,
    preferences: { haveChanged: () => newWishes },
    documentary: {
      // 'unready' counts as changed too; otherwise an unchanged film would go back to its board
      // before its speech is ever prepared.
      hasChanged: () => speech !== 'same',
      prepare: async () => {
        pass('speech');
        if (speech === 'unready') throw new Error('Preparing sound');
        return null;
      },
    },
    music: { takeRewritten: async () => {} },
    cutMap: {
      syncSectionsToContract: async () => {
        pass('cuts');
        film.setState(({ songs, sections }) => ({
          boardPlanInput: planInputSignature(songs, sections),
        }));
        return isInStep;
      },
      // A stored null comes back as null, which is how a case says that there are no cuts to be
      // had.
      ensureContract: async () => film.getState().preflightContract,
    } as unknown as CutMap,
    run: { generate },
    making: createMaking({
      film,
      run: createStore(() => NOT_RUNNING),
      firstRound: firstRound.state,
      build: createStore(() => ({ status: isBuilding ? 'Building' : null })),
    }),
    firstRound,
    steps: { show } as unknown as Steps,
  })();
  return { film: film.getState(), show, generate };
};

const goOn = async (...film: Parameters<typeof pressOn>) => {
  const { show, generate, film: after } = await pressOn(...film);
  const { review, drafts, files } = after;
  // Compared by identity: whatever becomes of the board, the film must keep the very same array of
  // clips.
  expect(files).toBe(film[0].files);
  return {
    shown: show.mock.calls.length > 0,
    generated: generate.mock.calls.length > 0,
    keepsBoard: review !== null && drafts.length > 0,
  };
};

const retagged = [{ ...CLIPS[0], path: '/a.mp4', name: 'a.mp4', tag: 'outdoor' }];
const retaggedBoard = (changes: Partial<FlowState> = {}) =>
  withBoard({ files: retagged, ...changes });
const marked = CLIPS.map((clip) => ({ ...clip, moments: [30] }));
/**
 * It brings no review, so the questions of what has changed, of fitting and of speech are passed
 * over and only the contract decides.
 */
const ready = {
  files: CLIPS,
  sections: [{ id: 'party', start: 0, end: 4 }],
  preflightContract: smallContract(),
};
/**
 * A new film loses its board because the state is cleared before `generate`, which is a fake and
 * brings none back.
 */
const NEW_FILM = { shown: true, generated: true, keepsBoard: false };
const BACK = { shown: true, generated: false, keepsBoard: true };
const STAYS = { shown: false, generated: false, keepsBoard: true };

// A retagged clip, for example, is 'outdoor' now but 'party' in `made`: a new film is required,
// the cuts fit, the contract is there, so the board is cleared and `generate` runs. Other sections
// alone lead back to the board, and only with a `chapterStorageId` do they ask for a new film.
test.each<[string, Partial<FlowState>, Parameters<typeof pressOn>[1], object]>([
  ['a film without a board is made', ready, {}, NEW_FILM],
  ['nothing changed: back to the board', withBoard(), {}, BACK],
  ['a clip has another section', retaggedBoard(), {}, NEW_FILM],
  ['a moment was marked', withBoard({ files: marked, made: madeOf(CLIPS) }), {}, NEW_FILM],
  ['it was marked before', withBoard({ files: marked, made: madeOf(marked) }), {}, BACK],
  ['the editor has other wishes', withBoard(), { newWishes: true }, NEW_FILM],
  ['it is to open with other speech', withBoard(), { speech: 'other' }, NEW_FILM],
  ['its sections are others', withBoard({ sections: ready.sections }), {}, BACK],
  [
    'the sections of a chapter are others',
    withBoard({ sections: ready.sections, chapterStorageId: 'outro_1' }),
    {},
    NEW_FILM,
  ],
  ['the sound of that is not there yet', withBoard(), { speech: 'unready' }, STAYS],
  ['its cuts cannot follow the music', retaggedBoard(), { isInStep: false }, STAYS],
  ['there are no cuts for a new one', retaggedBoard({ preflightContract: null }), {}, STAYS],
  [
    'the editor went elsewhere while its cuts were made',
    retaggedBoard({ stepIndex: 3 }),
    { leavesAt: 'cuts' },
    STAYS,
  ],
  [
    'the editor went elsewhere while its speech was prepared',
    retaggedBoard({ stepIndex: 3 }),
    { leavesAt: 'speech' },
    STAYS,
  ],
  ['a round is being rendered', retaggedBoard(), { isBuilding: true }, BACK],
  [
    'its first review is on its way',
    withBoard({ files: retagged, review: null, generateState: 'running' }),
    {},
    { ...BACK, keepsBoard: false },
  ],
  [
    'the sections have no cuts yet',
    { ...ready, preflightContract: null },
    {},
    { ...STAYS, keepsBoard: false },
  ],
])('from the tagged clips on: %s', async (_case, film, changes, expected) => {
  expect(await goOn(film, changes)).toEqual(expected);
});

test('a chapter whose new film came to nothing is still to be made of what was changed', async () => {
  const changed = { sections: ready.sections, chapterStorageId: 'outro_1' };
  const { film } = await pressOn(withBoard(changed));
  // Putting the last film back must leave it wanting a fit, or the next press would lead to the
  // old board as if nothing had changed.
  expect(wantsFitting({ ...film, ...withLastFilm(film) })).toBe(true);
});
