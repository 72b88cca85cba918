/*
 * Turns the couples and their records into a CSV file and has the browser download it, through a
 * link that is clicked without being put into the page.
 */
import { deliveriesCsv } from './model/deliveries-csv.ts';
import type { CoupleProject, CrmRecords } from './model/records.ts';

/** The page's file must be there until the download has begun. */
const KEPT_MS = 2000;

export const exportDeliveriesCsv = (
  couples: readonly CoupleProject[],
  records: CrmRecords,
): void => {
  const type = 'text/csv;charset=utf-8';
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([deliveriesCsv(couples, records)], { type }));
  link.download = `deliveries-${new Date().getFullYear()}.csv`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_MS);
};
