import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import type { FilmMembers, ListChange, RecordChange } from '../../common/projects/disk-store.ts';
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

/** A film as it is stored; what did not change since the last call is the very same object. */
const createStoredForm = (): ((film: FlowState) => StoredFlow) => {
  const scanOf = memoLast(storedScan);
  const roundsOf = createRoundsToStore();
  const workspacesOf = memoLast(changedWorkspaces);
  const editsOf = memoLast(storedEdits);
  return (film) => ({
    ...film,
    audioScan: scanOf(film.audioScan),
    drafts: roundsOf(film.drafts),
    boardEdits: editsOf(
      film.boardEdits,
      workspacesOf(film.boardEdits.roundWorkspaces, film.drafts),
    ),
  });
};

export const storedFilm = (film: FlowState): StoredFlow => createStoredForm()(film);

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

/** What changed of a record; members down to so many levels are told by theirs. */
export const changedMembers = (
  before: Record<string, unknown>,
  now: Record<string, unknown>,
  levelsOf: (name: string) => number,
): FilmMembers => {
  const changes: FilmMembers = {};
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)]))
    if (before[name] !== now[name])
      changes[name] = memberChange(before[name], now[name], levelsOf(name));
  return changes;
};

/** Every edit makes them anew, with thousands of clips in them that stay the same. */
const levelsOf = (name: string): number => (name === 'boardEdits' ? 3 : 0);

/** Tells what changed of a film: members, and items of lists, that are the same objects did not. */
export const createFilmChanges = () => {
  let formOf = createStoredForm();
  let taken: StoredFlow = {};
  return {
    take: (film: FlowState): FilmMembers => {
      const now = formOf(film);
      const changes = changedMembers({ ...taken }, { ...now }, levelsOf);
      taken = now;
      return changes;
    },
    /** The next changes are the whole film. */
    startOver: (): void => {
      formOf = createStoredForm();
      taken = {};
    },
  };
};
