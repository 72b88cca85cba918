import { createStore, type StoreApi } from 'zustand/vanilla';
import { savedAfter } from '../../../common/projects/times.ts';
import { isRecord } from '../../../common/record.ts';
import { number, type Shape, text } from '../../../common/shape.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { createSaveTimer } from '../../shared/save-timer.ts';
import { readStored } from '../../shared/stored-json.ts';
import type { CrmRecord, CrmRecords } from './model/records.ts';

/** On this computer alone, for whoever signs in there. */
const KEY = 'tovix-crm';
const SAVED_AT_KEY = 'tovix-crm-saved-at';

/** The browser writes its storage to the disk late: a kill would take minutes of notes with it. */
const COPY_KEY = 'tovix.veloran.crm';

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

interface Copy {
  records: CrmRecords;
  /** Milliseconds since 1970. */
  savedAt: number;
}

/** Where the records lie. */
export interface CrmPlaces {
  page: Pick<Storage, 'getItem' | 'setItem'> | null;
  disk: Pick<ProjectStorage, 'getItem' | 'writeItem'>;
}

const readNewest = ({ page, disk }: CrmPlaces): Copy => {
  const stored = page && readStored<unknown>(page, KEY);
  const savedAt = (page && readStored<number>(page, SAVED_AT_KEY)) ?? 0;
  const copy = readStored<Copy>(disk, COPY_KEY);
  const newest = copy && copy.savedAt > savedAt ? copy : { records: stored, savedAt };
  const records = Object.entries(isRecord(newest.records) ? newest.records : {});
  return {
    records: Object.fromEntries(records.map(([key, record]) => [key, readable(record)])),
    savedAt: newest.savedAt,
  };
};

export interface CrmBook {
  records: StoreApi<CrmRecords>;
  patch(key: string, changes: CrmRecord): void;
  setFilmLength(key: string, path: string, seconds: number): void;
}

/** The couples' records as one showing of the view reads and changes them. */
export const openCrmBook = (places: CrmPlaces): CrmBook => {
  const { page, disk } = places;
  const newest = readNewest(places);
  const records = createStore<CrmRecords>(() => newest.records);
  let { savedAt } = newest;
  const copies = createSaveTimer(() => {
    copies.noteWrite();
    const copy: Copy = { records: records.getState(), savedAt };
    // The storage tells the user when it fails; there may be room again before the next note.
    disk.writeItem(COPY_KEY, JSON.stringify(copy)).catch(copies.retry);
  });

  const save = (): void => {
    savedAt = savedAfter(savedAt);
    copies.change();
    try {
      page?.setItem(KEY, JSON.stringify(records.getState()));
      page?.setItem(SAVED_AT_KEY, String(savedAt));
    } catch {
      // They stay as edited until the view is left.
    }
  };
  const patch = (key: string, changes: CrmRecord): void => {
    records.setState((all) => ({ [key]: { ...all[key], ...changes } }));
    save();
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
