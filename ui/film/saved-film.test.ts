/*
 * Sends films through the change generator into the back-end's working films, reads them back and
 * compares them with the JSON of the whole film. Generator and working films live through all
 * steps of a test, since each step is told against the one before. The later tests turn to rounds:
 * how little room they take once packed, and which edits are left after storing and restoring.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createWorkingFilms } from '../../backend/projects/working-films.ts';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import { flowShape } from '../../common/films/flow-shape.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { restoreFilm } from './record.ts';
import { type ChangedPart, createFilmChanges, filmToJson } from './saved-film.ts';

const clipOf = (start_in_file: number) => ({
  ...{ file: '/day/long.mp4', name: 'long.mp4', start_in_file, duration: 2 },
});

/** Passes on all parts of a change, and answers what was told. */
const tell = (
  parts: Iterable<ChangedPart>,
  films: ReturnType<typeof createWorkingFilms>,
  isWhole: boolean,
): ChangedPart[] =>
  [...parts].map((part, place) => {
    // Only the very first part may replace the film; those after it add to what is there.
    films.change('film', { ...part, isWhole: isWhole && place === 0 });
    return part;
  });

afterEach(() => vi.restoreAllMocks());

test.each([
  ['at once', 0],
  ['in many parts', 4],
])(
  'told by its changes %s, a film is stored as it is, and one clip of many is told alone',
  (_how, msForEach) => {
    let clock = 0;
    // With 0 the clock stands still and no part is ever due; with 4 each look is past the 3 ms a
    // part may take.
    vi.spyOn(performance, 'now').mockImplementation(() => {
      clock += msForEach;
      return clock;
    });
    const changes = createFilmChanges();
    const films = createWorkingFilms();
    const clips = Array.from({ length: 200 }, (_, clip) => clipOf(clip));
    const session = { batch: clips, picked: [], offered: [], sourcePaths: [] };
    const film = restoreFilm({ boardEdits: { brollSession: session, shotSpeeds: { a: 1 } } });
    // From the third step on: a batch without its first clip has another clip at each place,
    // members that are gone or undefined are told as null, lists grow and shrink, and the last
    // step empties the edits.
    const steps: BoardEdits[] = [
      film.boardEdits,
      { ...film.boardEdits, brollSession: { ...session, picked: clips.slice(5, 6) } },
      { brollSession: { ...session, batch: clips.slice(1) }, shotSpeeds: { b: 0.5 } },
      { order: ['a'], shotSpeeds: undefined, roundWorkspaces: { '/1.mp4': { order: ['b', 'c'] } } },
      { order: ['b', 'a', 'c'], roundWorkspaces: { '/1.mp4': { order: ['c'] }, '/2.mp4': {} } },
      {},
    ];
    const sizes = steps.map((boardEdits, step) => {
      const now = { ...film, boardEdits };
      const told = tell(changes.take(now), films, step === 0);
      expect(JSON.parse(films.read('film')?.pieces.join('') ?? '')).toEqual(
        JSON.parse(filmToJson(now)),
      );
      return JSON.stringify(told).length;
    });
    // The batch is the same array as in the step before, so just the picked clip is told. All 200
    // would take more than 14,000 characters.
    expect(sizes[1]).toBeLessThan(500);
  },
);

/** One more of 300 clips is out of the film in each. */
const makeRounds = (count: number): DraftRound[] => {
  // The rounds share these clip objects, but their picks are built anew: equal parts must be found
  // by their text too.
  const clips = Array.from({ length: 300 }, (_, clip) => clipOf(clip));
  return Array.from({ length: count }, (_, place) => ({
    ...{ round: place + 1, createdAt: '', total: 1, moviePath: `/${place}.mp4` },
    picks: clips.slice(0, 50).map(({ file }, cut) => ({ file, start: cut, dur: 1 })),
    boardWorkspace: {
      order: [`a@${place}`],
      brollSession: { batch: clips.slice(place), picked: [], offered: [], sourcePaths: [] },
    },
  }));
};

const withRounds = (drafts: DraftRound[], boardEdits: BoardEdits = {}) => ({
  ...restoreFilm({}),
  drafts,
  boardEdits,
});

test('what the edits of its rounds have in common is stored once, whatever becomes of a round', () => {
  const rounds = makeRounds(30);
  const [first, second, ...others] = rounds as [DraftRound, DraftRound, ...DraftRound[]];
  const marked = { ...second, flags: [1] };
  const changes = createFilmChanges();
  const films = createWorkingFilms();
  // The drafts grow from 1 to 29 to 30, then lose the first and have the second replaced, which
  // makes the packer start afresh.
  const sizes = [[first], rounds.slice(0, 29), rounds, [marked, ...others], []].map(
    (drafts, step) => {
      const told = tell(changes.take(withRounds(drafts)), films, step === 0);
      const stored = JSON.parse(films.read('film')?.pieces.join('') ?? '');
      expect(flowShape(stored)).toBe(true);
      expect(restoreFilm(stored).drafts).toEqual(drafts);
      return JSON.stringify(told).length;
    },
  );
  // Only the thirtieth round is told, its 271 clips as pointers to parts stored with earlier
  // rounds.
  expect(sizes[2]).toBeLessThan(10_000);
  const [one, all] = [[first], rounds].map((drafts) => filmToJson(withRounds(drafts)).length);
  // In full, the rounds would hold 8,565 clips against 300 in the first, over 28 times as many.
  expect((all ?? 0) / (one ?? 1)).toBeLessThan(6);
});

test('edits of a round that were changed since stay beside those that made it', () => {
  const [first, second] = makeRounds(2) as [DraftRound, DraftRound];
  const changed = { ...second.boardWorkspace, order: ['b'] };
  // The first is a copy, another object with equal content, and is still left out: its round has
  // these edits itself.
  const roundWorkspaces = { '/0.mp4': { ...first.boardWorkspace }, '/1.mp4': changed };
  const json = filmToJson(withRounds([first, second], { roundWorkspaces }));
  expect(restoreFilm(JSON.parse(json)).boardEdits.roundWorkspaces).toEqual({ '/1.mp4': changed });
});

test('a film of an earlier version loses the edits of other rounds within those of each, and nothing else', () => {
  const [first, second] = makeRounds(2) as [DraftRound, DraftRound];
  const others = { activeRoundPath: '/0.mp4', roundWorkspaces: { '/0.mp4': { order: ['x'] } } };
  const nested = { ...second.boardWorkspace, ...others };
  const roundWorkspaces = { '/1.mp4': nested };
  const film = restoreFilm({
    drafts: [first, { ...second, boardWorkspace: nested }],
    boardEdits: { ...nested, roundWorkspaces },
  });
  expect(film.drafts).toEqual([first, second]);
  // The film's own edits keep both members; the entry of '/1.mp4' loses them.
  expect(film.boardEdits).toEqual({
    ...nested,
    roundWorkspaces: { '/1.mp4': second.boardWorkspace },
  });
});
