/*
 * Gathers the values of an earlier script by their keys and folds them into a partial script of
 * the present form. All keys are read together into one map of texts, and small helpers then parse
 * each part as a list or a record. Most of the order matters only there: reading comes first, and
 * nothing is parsed as a part before the map is filled.
 */
import type { DocumentaryPlan } from '../../common/films/documentary.ts';
import type { ScriptState } from '../../common/films/script.ts';
import { isRecord } from '../../common/record.ts';
import { parseStored } from '../shared/stored-json.ts';
import { singleSoundType } from './model/sound-types.ts';
import { recorderList } from './recorders/audio-files.ts';
import { EMPTY_SCRIPT, type StoredScript } from './stored-script.ts';

/** Earlier versions kept a project's script in many values. */

const STATE = 'tovix.veloran.documentary.state.';
/**
 * Read through readItem alone, and its text is the plan itself, not a record with a value inside.
 */
const SNAPSHOT = 'tovix.veloran.documentary.snapshot.';

/**
 * The selection has no ending, so its key is the base itself. These spellings must match what is
 * already stored.
 */
const ENDINGS = {
  selected: '',
  returned: ':returned',
  edits: ':edits',
  dismissed: ':dismissed',
  order: ':order',
  transcriptOrder: ':transcript-order',
  transcriptPositions: ':transcript-positions',
  seen: ':seen-options',
  music: ':music',
  recorders: ':recorders',
  plan: ':plan',
};

interface Parts {
  readItem(key: string): Promise<string | null>;
  /** Where the first versions kept all of it. */
  page: Pick<Storage, 'getItem'> | null;
  /** What the names of its values begin with, and the names of the two others. */
  base: string;
  typesKey: string;
  recordersKey: string;
}

/** What had been decided in it: no members for a project without speech. */
export const readEarlierScript = async (parts: Parts): Promise<Partial<StoredScript>> => {
  const { readItem, page, base, typesKey, recordersKey } = parts;

  // A record from readItem settles the matter even without a value: going on to the page would
  // bring back what was removed.
  const readText = async (key: string): Promise<string | null> => {
    const record = await readItem(STATE + key);
    // A value that was removed is one without a text.
    if (record !== null) return parseStored<{ value?: string }>(record)?.value ?? null;
    return page?.getItem(key) ?? null;
  };
  const keys = [...Object.values(ENDINGS).map((ending) => base + ending), typesKey, recordersKey];
  const [snapshot, ...found] = await Promise.all([
    readItem(SNAPSHOT + base),
    ...keys.map(readText),
  ]);
  // Pairs by position, which holds because the snapshot was split off and the rest came back in
  // the order of the keys.
  const texts = new Map(keys.map((key, index) => [key, found[index] ?? null]));

  const list = <Item>(key: string): Item[] | null => {
    const items = parseStored<Item[]>(texts.get(key) ?? null);
    return Array.isArray(items) ? items : null;
  };
  const own = <Item>(part: keyof typeof ENDINGS) => list<Item>(base + ENDINGS[part]);
  const members = <Value>(part: keyof typeof ENDINGS) => {
    const record = parseStored(texts.get(base + ENDINGS[part]) ?? null);
    return isRecord(record) ? (record as Record<string, Value>) : {};
  };

  const [selected, types, seen] = [own<string>('selected'), list(typesKey), own<string>('seen')];
  const music = texts.get(base + ENDINGS.music);
  // An empty list of its own still wins, since only null falls through to the other key.
  const recorders = own<string>('recorders') ?? list<string>(recordersKey);
  const plan = parseStored<DocumentaryPlan>(texts.get(base + ENDINGS.plan) ?? snapshot);
  // Without a stored selection the returned, edited and ordered parts are left out too; an empty
  // selection still counts as one.
  const script = selected && {
    ...EMPTY_SCRIPT,
    selected,
    returned: own<ScriptState['returned'][number]>('returned') ?? [],
    edits: members<ScriptState['edits'][string]>('edits'),
    dismissed: own<string>('dismissed') ?? [],
    order: own<string>('order') ?? [],
    transcriptOrder: own<string>('transcriptOrder') ?? [],
    transcriptPositions: members<ScriptState['transcriptPositions'][string]>('transcriptPositions'),
  };
  return {
    ...(types && { types: singleSoundType(types) }),
    ...(typeof music === 'string' && { music }),
    ...(recorders && { recorders: recorderList(recorders) }),
    ...(seen && { seen }),
    ...(Array.isArray(plan?.clips) && { plan }),
    ...(script && { script }),
  };
};
