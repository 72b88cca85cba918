/*
 * Gathers reports on the same wish from several lists and lets one report speak for each. Ids are
 * given last, so they count from 0 without gaps, in the order in which wishes first appear.
 */
import type { PreferenceReport } from '../../../common/films/documentary.ts';

export type ListedReport = PreferenceReport & { id: number };

const STATUSES: PreferenceReport['status'][] = ['applied', 'unavailable', 'not_applicable'];

/**
 * The kind of the first report decides for its whole group. A group with nothing but
 * 'not_applicable' gives undefined and drops out.
 */
const decisive = (reports: PreferenceReport[]): PreferenceReport | undefined => {
  const withStatus = (wanted: PreferenceReport['status']) =>
    reports.find(({ status }) => status === wanted);
  // Something to be seen is there once any part of the film shows it.
  return reports[0]?.kind === 'include'
    ? (withStatus('applied') ?? withStatus('unavailable'))
    : (withStatus('unavailable') ?? withStatus('applied'));
};

/** What became of each wish, whoever reports it. */
export const dedupePreferenceResults = (lists: PreferenceReport[][]): ListedReport[] => {
  const groups = new Map<string, PreferenceReport[]>();
  for (const report of lists.flat()) {
    if (!report.request || !STATUSES.includes(report.status)) continue;
    // Spacing does not tell wishes apart, but the kind does.
    const key = JSON.stringify([report.request.trim().replace(/\s+/g, ' '), report.kind]);
    groups.set(key, [...(groups.get(key) ?? []), report]);
  }
  return [...groups.values()]
    .flatMap((reports) => decisive(reports) ?? [])
    .map((report, id) => ({ ...report, id }));
};
