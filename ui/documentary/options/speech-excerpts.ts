import { createStore } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { createMemory } from '../../../common/memory.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../../service/session.ts';
import { parseStored } from '../../shared/stored-json.ts';
import { toggled } from '../../shared/toggled.ts';
import { type Excerpt, excerptClipsFromResult } from '../model/excerpts.ts';
import { requestDocumentary } from '../requests/request-documentary.ts';
import { readFile } from './corrected-map.ts';

/** What the service proposes of a film's speech. */

export interface SpeechExcerpts {
  options: Excerpt[];
  /** All that may be used. */
  eligible: Excerpt[];
  /** Proposed earlier. */
  history?: Excerpt[];
}

/** As it is kept from one start to the next. */
interface SpeechOptionsRecord extends SpeechExcerpts {
  /** Of the sound map. */
  signature: string;
  types: SoundType[];
  /** Written by earlier versions. */
  previousOptions?: Excerpt[];
}

const RECORD_PREFIX = 'tovix.veloran.documentary.options.';

const recordKey = (map: SpokenMap, types: SoundType[]): string => {
  const { signature, partial, _documentaryTiming, _documentaryWords } = map;
  const { _documentaryReplacement } = map;
  const recorders = _documentaryReplacement?._transcript?.signature;
  return `${RECORD_PREFIX}${JSON.stringify([
    ...[getUserId(), signature, types, _documentaryTiming, _documentaryWords, recorders],
    ...(partial ? ['partial'] : []),
  ])}`;
};

/** The storage tells the user when it fails; the answer serves all the same. */
const keepRecord = (map: SpokenMap, record: SpeechOptionsRecord): Promise<void> =>
  tovixProjectStorage
    .writeItem(recordKey(map, record.types), JSON.stringify(record))
    .catch(() => {});

const readRecord = async (
  map: SpokenMap,
  types: SoundType[],
): Promise<SpeechOptionsRecord | null> => {
  const kept = await tovixProjectStorage.readItem(recordKey(map, types)).catch(() => null);
  const record = parseStored<SpeechOptionsRecord>(kept);
  const { _mapPath, movedFrom, signature } = map;
  if (record || !_mapPath) return record;
  if (!movedFrom) return readFile(`${_mapPath}.documentary-options.json`);
  const before = await readRecord({ ...map, ...movedFrom, movedFrom: undefined }, types);
  const moved = followFiles(new Map([...movedFrom.paths, [movedFrom.signature, signature]]))(
    before,
  );
  if (moved) await keepRecord(map, moved);
  return moved;
};

const isSameChoice = (one: SoundType[], other: SoundType[]): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/** Whose question is with the service. */
const asking = createStore<ReadonlySet<string>>(() => new Set());

interface Question {
  key: string;
  map: SpokenMap;
  types: SoundType[];
  /** The user asks again, however lately the service has failed. */
  again: boolean;
}

const askService = async ({ key, map, types, again }: Question) => {
  const sources = map.files.map(({ utterances = [] }) => ({ utterances }));
  asking.setState((keys) => toggled(keys, key), true);
  try {
    const result = await requestDocumentary('speech', { types, sources }, { again });
    return excerptClipsFromResult(result, map);
  } finally {
    asking.setState((keys) => toggled(keys, key), true);
  }
};

const find = async (question: Question): Promise<SpeechExcerpts> => {
  const { map, types } = question;
  const record = await readRecord(map, types);
  const known = record?.signature === map.signature && Array.isArray(record.options) && record;
  if (known && isSameChoice(known.types, types) && Array.isArray(known.eligible)) return known;
  const answer = await askService(question);
  // The editor has seen what was proposed before: that stays.
  const excerpts: SpeechExcerpts = known
    ? { ...answer, options: known.options, history: known.previousOptions ?? [] }
    : answer;
  await keepRecord(map, { ...excerpts, signature: map.signature, types });
  return excerpts;
};

const answers = createMemory<SpeechExcerpts>();

export const findSpeechExcerpts = (map: SpokenMap, types: SoundType[], again = false) => {
  const spoken = map.files.map(({ path, utterances }) => [path, utterances]);
  const key = JSON.stringify([getUserId(), map.signature, types, spoken]);
  return {
    answer: answers(key, () => find({ key, map, types, again })),
    isAsking: () => asking.getState().has(key),
    /** Hears when the question goes to the service, and when it is back. */
    follow: (listener: () => void) => asking.subscribe(listener),
  };
};
