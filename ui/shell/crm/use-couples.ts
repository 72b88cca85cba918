import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { SavedProject } from './couple.ts';
import type { CrmBook } from './crm-records.ts';
import { followFilmLengths } from './film-lengths.ts';
import { useFirstRows } from './first-rows.ts';
import { findCouples, seasonTotals, sortCouples } from './model/season.ts';
import { filmsOfNamesakes } from './namesakes.ts';

/** The season's couples in their order, and those of them that are searched for. */
export const useCouples = (projects: readonly SavedProject[], book: CrmBook) => {
  const records = useStore(book.records);
  const [search, setSearch] = useState('');
  // What is typed shows at once, whatever it finds.
  const wanted = useDeferredValue(search);
  const couples = useMemo(() => sortCouples(projects, records), [projects, records]);
  // A couple that is changed keeps its row, also where the search would not find it any more: the next
  // click would change another one.
  const found = useMemo(
    () => new Set(findCouples(projects, book.records.getState(), wanted)),
    [projects, book, wanted],
  );
  useEffect(() => followFilmLengths(projects, book), [projects, book]);
  return {
    couples,
    records,
    films: useMemo(() => filmsOfNamesakes(couples, records), [couples, records]),
    totals: seasonTotals(couples, records),
    shown: useFirstRows(couples.filter((couple) => found.has(couple))),
    search,
    setSearch,
  };
};
