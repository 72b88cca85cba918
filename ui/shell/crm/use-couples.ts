import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { SavedProject } from './couple.ts';
import type { CrmBook } from './crm-records.ts';
import { followFilmLengths } from './film-lengths.ts';
import { findCouples, seasonTotals, sortCouples } from './model/season.ts';

/** More than a window shows: the others follow without holding it up. */
const FIRST_ROWS = 16;

/** The season's couples in their order, and those of them that are searched for. */
export const useCouples = (projects: readonly SavedProject[], book: CrmBook) => {
  const records = useStore(book.records);
  const [search, setSearch] = useState('');
  const rowCount = useDeferredValue(Number.POSITIVE_INFINITY, FIRST_ROWS);
  const couples = useMemo(() => sortCouples(projects, records), [projects, records]);
  useEffect(() => followFilmLengths(projects, book), [projects, book]);
  return {
    couples,
    records,
    totals: seasonTotals(couples, records),
    shown: findCouples(couples, records, search).slice(0, rowCount),
    search,
    setSearch,
  };
};
