/*
 * Orders, searches and counts the couples of a season. All three find a project's record by the
 * same key, so the films of a wedding share its date, name and status here too. Sorting and
 * searching keep an entry for each project, while the totals count a wedding once.
 */
import { counted } from '../../../shared/format.ts';
import { formatLongDate, formatShortDate } from './calendar.ts';
import {
  type CoupleProject,
  CRM_STATUS_LABELS,
  type CrmRecords,
  coupleKeyOf,
  coupleNameOf,
  coupleOf,
  crmStatusOf,
  revisionsOf,
} from './records.ts';

/** The latest wedding first; those without a date follow, the last saved one first. */
export const sortCouples = <Project extends CoupleProject>(
  projects: readonly Project[],
  records: CrmRecords,
): Project[] => {
  // Compared as text: days YYYY-MM-DD sort by themselves, and a time in milliseconds such as
  // 1800000000000 begins with 1, below a date such as 2026-06-01.
  const keyOf = (project: Project) =>
    String(coupleOf(records, project)?.weddingDate || project.savedAt || '');
  return projects
    .map((project) => ({ project, key: keyOf(project) }))
    .sort((a, b) => b.key.localeCompare(a.key))
    .map(({ project }) => project);
};

/** Zoë is found by those who have no ë on their keyboard. */
const plain = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

/** The couples whose row has all the words that were typed. */
export const findCouples = <Project extends CoupleProject>(
  projects: readonly Project[],
  records: CrmRecords,
  typed: string,
): readonly Project[] => {
  const words = plain(typed).split(/\s+/).filter(Boolean);
  // Nothing typed gives back the same list, not a copy.
  if (words.length === 0) return projects;
  return projects.filter((project) => {
    const record = coupleOf(records, project);
    const wedding = record?.weddingDate;
    const status = CRM_STATUS_LABELS[crmStatusOf(record)];
    const row = [
      coupleNameOf(record),
      project.name,
      formatShortDate(wedding),
      formatLongDate(wedding),
    ];
    // Both sides are made plain, and a word may be part of a longer one: “jun” finds June 7.
    const text = plain([...row, status].join(' '));
    return words.every((word) => text.includes(word));
  });
};

export interface SeasonTotals {
  weddings: number;
  delivered: number;
  /** With one decimal. */
  averageRevisions: string;
}

export const seasonTotals = (
  projects: readonly CoupleProject[],
  records: CrmRecords,
): SeasonTotals => {
  // Films under one key add their revisions once: weddings with 2 and 1 give “1.5”. Without
  // weddings the sum is divided by 1 and gives “0.0”.
  const weddings = new Set(projects.map((project) => coupleKeyOf(records, project)));
  const own = [...weddings].map((key) => records[key]);
  const revisions = own.reduce((sum, record) => sum + revisionsOf(record), 0);
  return {
    weddings: own.length,
    delivered: own.filter((record) => crmStatusOf(record) === 'delivered').length,
    averageRevisions: (revisions / (own.length || 1)).toFixed(1),
  };
};

export const countWeddings = (count: number): string => counted(count, 'wedding');
