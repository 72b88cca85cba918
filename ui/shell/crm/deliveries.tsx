/*
 * Draws the table of deliveries, one row for each couple, with a search, an export and a line of
 * totals. The useCouples hook turns the projects and the book into the rows and totals, and each
 * row gets its own couple from useCouple. An edit in a cell goes through that couple's change
 * function. Without any couples an empty state takes the table's place; a search that finds nobody
 * keeps the table and says so in a row.
 */
import { memo } from 'react';
import { Button } from '../../kit/controls.tsx';
import { moveRowsInUse } from '../../kit/moving-rows.ts';
import { type SavedProject, useCouple } from './couple.ts';
import { CoupleNameEditor } from './couple-name-editor.tsx';
import { CrmEmptyState } from './crm-empty-state.tsx';
import type { CrmBook } from './crm-records.ts';
import { DateEditor } from './date-editor.tsx';
import { exportDeliveriesCsv } from './export-deliveries.ts';
import { FindCouple, nobodyFound } from './find-couple.tsx';
import { formatShortDate } from './model/calendar.ts';
import { countWeddings } from './model/season.ts';
import { Revisions } from './revisions.tsx';
import { StatusButton } from './status-button.tsx';
import { useCouples } from './use-couples.ts';

/**
 * In the order of the cells in DeliveryRow and in the footer, which both have to be changed along
 * with it. Its length is also the width of the row that says nobody was found.
 */
const COLUMNS = ['Couple', 'Wedding', 'Film', 'Status', 'Revisions', 'Delivered'];

interface RowProps {
  project: SavedProject;
  /** Which one it is, where others are called the same. */
  film?: string;
  book: CrmBook;
}

/**
 * Drawn again only when its props or its own couple change, so typing in the search leaves the
 * other rows alone. That works as long as the caller hands over the same project objects and the
 * same book.
 */
const DeliveryRow = memo(({ project, film, book }: RowProps) => {
  const couple = useCouple(project, book);
  // Each cell passes change just the one field it edits, such as { revisions: 3 }, so two cells
  // cannot overwrite each other.
  const { name, weddingDate, status, revisions, change } = couple;
  return (
    <tr title={project.name}>
      <td>
        <CoupleNameEditor
          name={name}
          projectName={project.name}
          film={film}
          onChange={(coupleName) => change({ coupleName })}
        />
      </td>
      <td>
        <DateEditor date={weddingDate} onChange={(date) => change({ weddingDate: date })}>
          {formatShortDate(weddingDate) || 'Set date'}
        </DateEditor>
      </td>
      <td title={couple.filmTitle}>{couple.filmLength}</td>
      <td>
        <StatusButton status={status} onClick={couple.changeStatus} />
      </td>
      <td>
        <Revisions count={revisions} onChange={(count) => change({ revisions: count })} />
      </td>
      <td>{formatShortDate(couple.deliveredDay) || '—'}</td>
    </tr>
  );
});

interface Props {
  /**
   * Should keep its identity between renders, as the rows are compared by their project objects.
   */
  projects: readonly SavedProject[];
  book: CrmBook;
}

/** The table that every filmmaker keeps beside the films. */
export const Deliveries = ({ projects, book }: Props) => {
  // The search narrows shown, not the list that is exported: Export gets couples, whatever is
  // typed. The search field, too, depends on couples, so it stays when nobody is found and the
  // text can be changed.
  const { couples, films, records, totals, shown, search, setSearch } = useCouples(projects, book);
  // The computer's current year, for the heading and the footer alone; no row is filtered by it
  // here.
  const year = new Date().getFullYear();
  return (
    <>
      <header>
        <h2>Deliveries — {year} season</h2>
        {couples.length > 0 && <FindCouple search={search} onSearch={setSearch} />}
        <Button kind="quiet" size="small" onClick={() => exportDeliveriesCsv(couples, records)}>
          Export
        </Button>
      </header>
      {couples.length === 0 ? (
        <CrmEmptyState
          text="No couples yet"
          hint="Every saved project shows up here as a delivery to track"
        />
      ) : (
        <div className="crm-scroll">
          <table className="crm-deliveries">
            <thead>
              <tr>
                {COLUMNS.map((column) => (
                  <th key={column}>{column}</th>
                ))}
              </tr>
            </thead>
            <tbody ref={moveRowsInUse}>
              {shown.map((project) => (
                <DeliveryRow
                  key={project.id}
                  project={project}
                  film={films.get(project.id)}
                  book={book}
                />
              ))}
              {shown.length === 0 && (
                <tr className="crm-nobody">
                  <td colSpan={COLUMNS.length}>{nobodyFound(search)}</td>
                </tr>
              )}
            </tbody>
            <tfoot>
              <tr>
                <td>{year} so far</td>
                <td>{countWeddings(totals.weddings)}</td>
                <td />
                <td>{totals.delivered} delivered</td>
                <td>{totals.averageRevisions} avg</td>
                <td />
              </tr>
            </tfoot>
          </table>
        </div>
      )}
    </>
  );
};
