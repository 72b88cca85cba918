import type { DraftRound, StoredRound } from '../../common/films/rounds.ts';
import { workspaceSnapshot } from '../../common/films/workspace-snapshot.ts';
import { memoLast } from '../shared/memo-last.ts';

/**
 * The cuts of a film's rounds, the speech before them and the edits that made them are alike in nearly all
 * that they hold.
 * Stored, each of their parts stands once, with the first round that has it; all others point to it.
 */
interface Pointer {
  /** The part's place among those of all rounds. */
  part: number;
}

/** A pointer to something shorter would save nothing. */
const SHORTEST_PART = 30;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const isPointer = (value: object): value is Pointer =>
  'part' in value && Object.keys(value).length === 1;

const mapMembers = (value: object, change: (member: unknown) => unknown): unknown =>
  Array.isArray(value)
    ? value.map(change)
    : Object.fromEntries(Object.entries(value).map(([name, member]) => [name, change(member)]));

const createPacker = () => {
  const parts: unknown[] = [];
  const pointers = new Map<string, Pointer>();
  const packed = new WeakMap<object, unknown>();

  const pointTo = (part: unknown, key: string): unknown => {
    if (key.length < SHORTEST_PART) return part;
    let pointer = pointers.get(key);
    if (!pointer) {
      pointer = { part: parts.push(part) - 1 };
      pointers.set(key, pointer);
    }
    return pointer;
  };

  const packObject = (value: object): unknown => {
    const part = mapMembers(value, pack);
    // A text is its own key; none begins like this one.
    return pointTo(part, `\0${JSON.stringify(part)}`);
  };

  const pack = (value: unknown): unknown => {
    if (typeof value === 'string') return pointTo(value, value);
    if (!isObject(value)) return value;
    let found = packed.get(value);
    if (found === undefined) {
      found = packObject(value);
      packed.set(value, found);
    }
    return found;
  };

  return { pack, parts };
};

/** Those that were there before come back as the very same objects when rounds are only added. */
export const createRoundsToStore = (): ((rounds: DraftRound[]) => StoredRound[]) => {
  let packer = createPacker();
  let known: DraftRound[] = [];
  let stored: StoredRound[] = [];

  const storeRound = ({
    picks,
    boardWorkspace,
    documentary,
    ...round
  }: DraftRound): StoredRound => {
    const { pack, parts } = packer;
    const from = parts.length;
    const packed = {
      ...{ picks: pack(picks), boardWorkspace: pack(boardWorkspace) },
      documentary: pack(documentary),
    };
    return { ...round, ...packed, parts: parts.slice(from) } as StoredRound;
  };

  return memoLast((rounds) => {
    if (known.some((round, place) => round !== rounds[place])) {
      packer = createPacker();
      known = [];
      stored = [];
    }
    stored = [...stored, ...rounds.slice(known.length).map(storeRound)];
    known = rounds;
    return stored;
  });
};

/** Parts that rounds have in common are the same objects again. */
export function* restoreRounds(rounds: StoredRound[]): Generator<Partial<DraftRound>> {
  const parts: unknown[] = [];
  const unpacked: unknown[] = [];
  const unpack = (value: unknown): unknown => {
    if (!isObject(value)) return value;
    if (!isPointer(value)) return mapMembers(value, unpack);
    unpacked[value.part] ??= unpack(parts[value.part]);
    return unpacked[value.part];
  };
  for (const { parts: own, picks, boardWorkspace, documentary, ...round } of rounds) {
    parts.push(...(own ?? []));
    // Earlier versions kept the edits of all other rounds within those of each.
    const edits = boardWorkspace && workspaceSnapshot(boardWorkspace);
    yield {
      ...{ ...round, picks: unpack(picks), boardWorkspace: unpack(edits) },
      documentary: unpack(documentary),
    } as Partial<DraftRound>;
  }
}

export const restoreRoundParts = (rounds: StoredRound[]): Partial<DraftRound>[] => [
  ...restoreRounds(rounds),
];
