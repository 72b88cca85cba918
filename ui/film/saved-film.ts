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

/** Records down to so many levels, lists among them, are told by what changed of them. */
const valueChange = (before: unknown, now: unknown, levels: number): string | RecordChange => {
  if (levels <= 0 || !isRecord(now)) return JSON.stringify(now) ?? 'null';
  const known = isRecord(before) ? before : {};
  return { members: changedMembers(known, now, () => levels - 1) };
};

const listChange = (before: unknown, now: unknown[], levels: number): ListChange => {
  const known: unknown[] = Array.isArray(before) ? before : [];
  const items: ListChange['items'] = {};
  now.forEach((item, place) => {
    if (place >= known.length || item !== known[place])
      items[place] = valueChange(known[place], item, levels - 1);
  });
  return { length: now.length, items };
};

/** Null: there is none any more. */
const memberChange = (before: unknown, now: unknown, levels: number): FilmMembers[string] => {
  if (now === undefined) return null;
  return Array.isArray(now) ? listChange(before, now, levels) : valueChange(before, now, levels);
};

const changedNames = (before: Record<string, unknown>, now: Record<string, unknown>): string[] =>
  Object.keys({ ...before, ...now }).filter((name) => before[name] !== now[name]);

/** What changed of a record; members down to so many levels are told by theirs. */
export const changedMembers = (
  before: Record<string, unknown>,
  now: Record<string, unknown>,
  levelsOf: (name: string) => number,
): FilmMembers => {
  const changes: FilmMembers = {};
  for (const name of changedNames(before, now))
    changes[name] = memberChange(before[name], now[name], levelsOf(name));
  return changes;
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
      let members: FilmMembers = {};
      let start = performance.now();
      for (const name of changedNames(before, now)) {
        if (performance.now() - start > PART_MS) {
          yield { members, hasMore: true };
          members = {};
          start = performance.now();
        }
        members[name] = memberChange(before[name], now[name], levelsOf(name));
      }
      if (Object.keys(members).length > 0) yield { members, hasMore: false };
    },
    /** The next changes are the whole film. */
    startOver: (): void => {
      form = createStoredForm();
      told = {};
    },
  };
};
