import { createStore, type StoreApi } from 'zustand/vanilla';
import { isRecord } from '../../../common/record.ts';
import { number, type Shape, text } from '../../../common/shape.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { readStored } from '../../shared/stored-json.ts';
import type { CrmRecord, CrmRecords } from './model/records.ts';

/** On this computer alone, for whoever signs in there. */
const KEY = 'tovix-crm';

const SHAPES: Record<keyof CrmRecord, Shape> = {
  coupleName: text,
  weddingDate: text,
  status: text,
  deliveredAt: text,
  revisions: number,
  note: text,
  filmLengthFrom: text,
  filmLengthSec: number,
};

/** What cannot be shown of a record hides nothing else of it. */
const readable = (record: unknown): CrmRecord =>
  Object.fromEntries(
    Object.entries(isRecord(record) ? record : {}).filter(
      ([name, value]) => SHAPES[name as keyof CrmRecord]?.(value) !== false,
    ),
  );

export const readCrmRecords = (): CrmRecords => {
  const stored = safeLocalStorage && readStored<unknown>(safeLocalStorage, KEY);
  const records = Object.entries(isRecord(stored) ? stored : {});
  return Object.fromEntries(records.map(([key, record]) => [key, readable(record)]));
};

export const writeCrmRecords = (records: CrmRecords): void => {
  try {
    safeLocalStorage?.setItem(KEY, JSON.stringify(records));
  } catch {
    // They stay as edited until the view is left.
  }
};

export interface CrmBook {
  records: StoreApi<CrmRecords>;
  patch(key: string, changes: CrmRecord): void;
  setFilmLength(key: string, path: string, seconds: number): void;
}

/** The couples' records as one showing of the view reads and changes them. */
export const openCrmBook = (): CrmBook => {
  const records = createStore<CrmRecords>(readCrmRecords);
  const patch = (key: string, changes: CrmRecord): void => {
    records.setState((all) => ({ [key]: { ...all[key], ...changes } }));
    writeCrmRecords(records.getState());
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
