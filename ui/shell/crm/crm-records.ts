import { createStore, type StoreApi } from 'zustand/vanilla';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { readStored } from '../../shared/stored-json.ts';
import type { CrmRecord, CrmRecords } from './model/records.ts';

/** On this computer alone, for whoever signs in there. */
const KEY = 'tovix-crm';

export const readCrmRecords = (): CrmRecords => {
  const stored = safeLocalStorage && readStored<unknown>(safeLocalStorage, KEY);
  return stored && typeof stored === 'object' ? (stored as CrmRecords) : {};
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
