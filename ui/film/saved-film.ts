import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import type {
  FilmChange,
  FilmMembers,
  ListChange,
  RecordChange,
} from '../../common/projects/disk-store.ts';
import { deepEqual } from '../shared/deep-equal.ts';
import { memoLast } from '../shared/memo-last.ts';
import { createRoundsToStore } from './stored-rounds.ts';

/** The back-end keeps the map itself; the film only says where. */
const storedScan = ({ map, ...scan }: FlowState['audioScan']): FlowState['audioScan'] => ({
  ...scan,
  map: null,
  mapPath: map?._mapPath ?? scan.mapPath ?? '',
});

/** A round of which nothing was changed since has its edits itself. */
const changedWorkspaces = (
  workspaces: BoardEdits['roundWorkspaces'],
  rounds: DraftRound[],
): BoardEdits['roundWorkspaces'] => {
  if (!workspaces) return workspaces;
  const made = new Map(rounds.map(({ moviePath, boardWorkspace }) => [moviePath, boardWorkspace]));
  const changed = Object.entries(workspaces).filter(
    ([path, edits]) => !deepEqual(edits, made.get(path)),
  );
  return Object.fromEntries(changed);
};

const storedEdits = (edits: BoardEdits, changed: BoardEdits['roundWorkspaces']): BoardEdits =>
  changed ? { ...edits, roundWorkspaces: changed } : edits;

/**
 * Makes a film as it is stored; what did not change since the last call is the very same object.
 * `prepare` does the longest part of it in steps.
 */
const createStoredForm = () => {
  const scanOf = memoLast(storedScan);
  const roundsOf = createRoundsToStore();
  const workspacesOf = memoLast(changedWorkspaces);
  const editsOf = memoLast(storedEdits);
  let prepared = 0;
  return {
    *prepare({ drafts }: FlowState): Generator<void> {
      for (; prepared < drafts.length - 1; prepared++) {
        roundsOf(drafts.slice(0, prepared + 1));
        yield;
      }
    },
    make: (film: FlowState): StoredFlow => ({
      ...film,
      audioScan: scanOf(film.audioScan),
      drafts: roundsOf(film.drafts),
      boardEdits: editsOf(
        film.boardEdits,
        workspacesOf(film.boardEdits.roundWorkspaces, film.drafts),
      ),
    }),
  };
};

export const storedFilm = (film: FlowState): StoredFlow => createStoredForm().make(film);

export const filmToJson = (film: FlowState): string => JSON.stringify(storedFilm(film));

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** What is told so far is handed on as a part: it took long enough. */
type IsDue = () => boolean;

const changedNames = (before: Record<string, unknown>, now: Record<string, unknown>): string[] =>
  Object.keys({ ...before, ...now }).filter((name) => before[name] !== now[name]);

/** Records down to so many levels, lists among them, are told by what changed of them. */
function* valueParts(
  before: unknown,
  now: unknown,
  levels: number,
  isDue: IsDue,
): Generator<string | RecordChange> {
  if (levels <= 0 || !isRecord(now)) yield JSON.stringify(now) ?? 'null';
  else {
    const known = isRecord(before) ? before : {};
    for (const members of memberParts(known, now, () => levels - 1, isDue)) yield { members };
  }
}

function* listParts(
  before: unknown,
  now: unknown[],
  levels: number,
  isDue: IsDue,
): Generator<ListChange> {
  const known: unknown[] = Array.isArray(before) ? before : [];
  let items: ListChange['items'] = {};
  for (const [place, item] of now.entries()) {
    if (place < known.length && item === known[place]) continue;
    for (const part of valueParts(known[place], item, levels - 1, isDue)) {
      items[place] = part;
      if (!isDue()) continue;
      // What comes after it is still to be told, or stays.
      yield { length: Math.max(place + 1, known.length), items };
      items = {};
    }
  }
  yield { length: now.length, items };
}

/** What changed of a record; members down to so many levels are told by theirs. */
function* memberParts(
  before: Record<string, unknown>,
  now: Record<string, unknown>,
  levelsOf: (name: string) => number,
  isDue: IsDue,
): Generator<FilmMembers> {
  let members: FilmMembers = {};
  for (const name of changedNames(before, now)) {
    const [was, is, levels] = [before[name], now[name], levelsOf(name)];
    // There is none any more.
    if (is === undefined) members[name] = null;
    else {
      const parts = Array.isArray(is)
        ? listParts(was, is, levels, isDue)
        : valueParts(was, is, levels, isDue);
      for (const part of parts) {
        members[name] = part;
        if (!isDue()) continue;
        yield members;
        members = {};
      }
    }
  }
  yield members;
}

/** All at once. */
export const changedMembers = (
  before: Record<string, unknown>,
  now: Record<string, unknown>,
  levelsOf: (name: string) => number,
): FilmMembers => {
  const [members = {}] = memberParts(before, now, levelsOf, () => false);
  return members;
};

/** Every edit makes them anew, with thousands of clips in them that stay the same. */
const levelsOf = (name: string): number => (name === 'boardEdits' ? 3 : 0);

/** What changed of a film, in part; without members only time has passed. */
export type ChangedPart = Omit<FilmChange, 'isWhole'>;

/** To tell a whole film in one task would hold up the page. */
const PART_MS = 3;

/**
 * Tells what changed of a film, in parts: members, and items of lists, that are the same objects did
 * not. Whoever does not pass on all parts starts over.
 */
export const createFilmChanges = () => {
  let form = createStoredForm();
  let told: Record<string, unknown> = {};
  return {
    *take(film: FlowState): Generator<ChangedPart> {
      for (const _step of form.prepare(film)) yield { members: {}, hasMore: true };
      const before = told;
      const now: Record<string, unknown> = { ...form.make(film) };
      told = now;
      let start = performance.now();
      const isDue = () => performance.now() - start > PART_MS;
      /** The last one says that there is no more: until the next is there, nobody knows. */
      let last: FilmMembers | null = null;
      for (const members of memberParts(before, now, levelsOf, isDue)) {
        if (Object.keys(members).length === 0) continue;
        if (last) yield { members: last, hasMore: true };
        last = members;
        start = performance.now();
      }
      if (last) yield { members: last, hasMore: false };
    },
    /** The next changes are the whole film. */
    startOver: (): void => {
      form = createStoredForm();
      told = {};
    },
  };
};
