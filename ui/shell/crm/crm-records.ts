import { createStore, type StoreApi } from 'zustand/vanilla';
import { savedAfter, timeOf } from '../../../common/projects/times.ts';
import { isRecord } from '../../../common/record.ts';
import { either, number, type Shape, text } from '../../../common/shape.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { createSaveTimer } from '../../shared/save-timer.ts';
import { parseStored, readStored } from '../../shared/stored-json.ts';
import type { CrmRecord, CrmRecords } from './model/records.ts';

/** On this computer alone, for whoever signs in there. */
const KEY = 'tovix-crm';
/** When and by whom each was changed last; earlier versions had one time for all of them. */
const SAVES_KEY = 'tovix-crm-saved-at';

/**
 * Each account's own records, beside its projects: the browser writes its storage to the disk late, and a
 * kill would take minutes of notes with it.
 */
const COPY_KEY = 'tovix.veloran.crm';

/** An emptied date is one, too: it hides the one before it. */
const date = either(text, (value) => value === null);

const SHAPES: Record<keyof CrmRecord, Shape> = {
  coupleName: text,
  weddingDate: date,
  status: text,
  deliveredAt: date,
  revisions: number,
  note: text,
  filmLengthFrom: text,
  filmLengthSec: number,
  savedAt: number,
  savedBy: text,
};

/** What cannot be shown of a record hides nothing else of it. */
const readable = (record: unknown): CrmRecord =>
  Object.fromEntries(
    Object.entries(isRecord(record) ? record : {}).filter(
      ([name, value]) => SHAPES[name as keyof CrmRecord]?.(value) !== false,
    ),
  );

const readRecords = (stored: unknown, saves: unknown): CrmRecords => {
  const savedAt = timeOf(saves);
  const saveOf = (key: string) => readable(isRecord(saves) ? saves[key] : null);
  return Object.fromEntries(
    Object.entries(isRecord(stored) ? stored : {}).map(([key, record]) => [
      key,
      { savedAt, ...saveOf(key), ...readable(record) },
    ]),
  );
};

/** Where the records lie. */
export interface CrmPlaces {
  page: Pick<Storage, 'getItem' | 'setItem'> | null;
  disk: Pick<ProjectStorage, 'getItem' | 'readItem' | 'writesOf'>;
  /** Who is signed in. */
  owner: () => string | null;
}

const readPage = ({ page }: CrmPlaces): CrmRecords =>
  page ? readRecords(readStored(page, KEY), readStored(page, SAVES_KEY)) : {};

const writePage = ({ page }: CrmPlaces, all: CrmRecords): void => {
  const records: CrmRecords = {};
  const saves: CrmRecords = {};
  for (const [key, { savedAt, savedBy, ...record } = {}] of Object.entries(all)) {
    records[key] = record;
    saves[key] = { savedAt, savedBy };
  }
  try {
    page?.setItem(KEY, JSON.stringify(records));
    page?.setItem(SAVES_KEY, JSON.stringify(saves));
  } catch {
    // They stay as edited until the view is left.
  }
};

const readCopy = (json: string | null): CrmRecords => {
  const copy = parseStored<{ records?: unknown; savedAt?: unknown }>(json);
  return readRecords(copy?.records, copy?.savedAt);
};

const isNewer = (record: CrmRecord | undefined, than: CrmRecord | undefined): boolean =>
  record !== undefined && (than === undefined || timeOf(record.savedAt) > timeOf(than.savedAt));

/** Nothing is ever taken out of a record: what only the older one tells is true still. */
const mergeRecord = (record: CrmRecord | undefined, other: CrmRecord | undefined) => {
  if (isNewer(other, record)) return { ...record, ...other };
  return isNewer(record, other) ? { ...other, ...record } : record;
};

const merge = (records: CrmRecords, others: CrmRecords): CrmRecords => {
  const merged = Object.keys(others).map((key) => [key, mergeRecord(records[key], others[key])]);
  return { ...records, ...Object.fromEntries(merged) };
};

export interface CrmBook {
  records: StoreApi<CrmRecords>;
  patch(key: string, changes: CrmRecord): void;
  setFilmLength(key: string, path: string, seconds: number): void;
}

/** The couples' records as one showing of the view reads and changes them. */
export const openCrmBook = (places: CrmPlaces): CrmBook => {
  const { disk } = places;
  const owner = places.owner();
  const writes = disk.writesOf(owner);
  const records = createStore<CrmRecords>(() => readPage(places));
  let isCopyRead = false;
  const takeCopy = (copy: CrmRecords): void => {
    isCopyRead = true;
    records.setState((all) => merge(all, copy));
  };

  /** Another account's records stay with it; those of earlier versions, which tell no account, go to all. */
  const ownRecords = (all: CrmRecords): [string, CrmRecord | undefined][] =>
    Object.entries(all).filter(([, record]) => !record?.savedBy || record.savedBy === owner);

  const writeCopy = async (): Promise<void> => {
    copies.noteWrite();
    try {
      const copy = readCopy(await disk.readItem(COPY_KEY));
      // The copy gets the rest when the account's records are opened again.
      if (places.owner() !== owner) return;
      if (!isCopyRead) takeCopy(copy);
      // Another showing of the view may have begun since, and have written already.
      const all = merge(merge(records.getState(), readPage(places)), copy);
      const json = JSON.stringify({ records: Object.fromEntries(ownRecords(all)) });
      await writes.writeItem(COPY_KEY, json);
    } catch {
      // The storage tells the user; there may be room again before the next note.
      copies.retry();
    }
  };
  const copies = createSaveTimer(writeCopy);

  try {
    const copy = readCopy(disk.getItem(COPY_KEY));
    takeCopy(copy);
    if (ownRecords(records.getState()).some(([key, record]) => isNewer(record, copy[key])))
      copies.change();
  } catch {
    // What cannot be read now is not gone: it is read again before anything is written over it.
    copies.retry();
  }

  const patch = (key: string, changes: CrmRecord): void => {
    records.setState((all) => {
      const savedAt = savedAfter(all[key]?.savedAt);
      return { [key]: { ...all[key], ...changes, savedAt, ...(owner && { savedBy: owner }) } };
    });
    copies.change();
    writePage(places, records.getState());
  };
  return {
    records,
    patch,
    setFilmLength: (key, path, seconds) => {
      const { filmLengthFrom, filmLengthSec } = records.getState()[key] ?? {};
      if (filmLengthFrom === path && filmLengthSec === seconds) return;
      patch(key, { filmLengthFrom: path, filmLengthSec: seconds });
    },
  };
};
