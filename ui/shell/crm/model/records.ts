import { calendarDay } from '../../../shared/calendar-day.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { isLocalFilm } from '../../../shared/local-film.ts';

/** What a studio notes about a couple by hand, beside the saved project of their film. */

export const CRM_STATUSES = ['editing', 'revisions', 'delivered'] as const;

export type CrmStatus = (typeof CRM_STATUSES)[number];

export const CRM_STATUS_LABELS: Record<CrmStatus, string> = {
  editing: 'Editing',
  revisions: 'In revisions',
  delivered: 'Delivered',
};

/** Days are texts YYYY-MM-DD: a wedding's day is the same in every time zone. */
export interface CrmRecord {
  coupleName?: string;
  weddingDate?: string | null;
  status?: CrmStatus;
  deliveredAt?: string | null;
  revisions?: number;
  note?: string;
  /** The rendered film whose length was measured. */
  filmLengthFrom?: string;
  filmLengthSec?: number;
  /** When it was changed last: milliseconds since 1970. */
  savedAt?: number;
  /** Whose it is; unknown of those that earlier versions wrote. */
  savedBy?: string;
}

/** By project, or by "cloud:" and the job. */
export type CrmRecords = Record<string, CrmRecord | undefined>;

/** Of a project, as it is stored. */
export interface CoupleProject {
  id: string;
  /** The project that its wedding began in, where that is another one. */
  weddingId?: string;
  name?: string;
  savedAt?: number | string;
  outputPath?: string | null;
  cloudJobId?: string | null;
}

const isNoted = (record: CrmRecord = {}): boolean => {
  const { filmLengthFrom, filmLengthSec, savedAt, savedBy, ...notes } = record;
  return Object.keys(notes).length > 0;
};

type Known = Pick<CoupleProject, 'id' | 'weddingId'>;

/**
 * The films of one wedding share what is noted about their couple, also once the project is gone that it
 * began in. One with notes of its own keeps them.
 */
export const coupleKeyOf = (records: CrmRecords, { id, weddingId }: Known): string =>
  weddingId && !isNoted(records[id]) ? weddingId : id;

export const coupleOf = (records: CrmRecords, project: Known): CrmRecord | undefined =>
  records[coupleKeyOf(records, project)];

export const hasLetter = (value: unknown): boolean => /\p{L}/u.test(String(value ?? ''));

/** Empty for a couple that has no name yet. */
export const coupleNameOf = (record: CrmRecord | undefined): string =>
  hasLetter(record?.coupleName) ? String(record?.coupleName) : '';

export const crmStatusOf = (record: CrmRecord | undefined): CrmStatus =>
  CRM_STATUSES.find((status) => status === record?.status) ?? 'editing';

export const revisionsOf = (record: CrmRecord | undefined): number =>
  Number.isFinite(record?.revisions) ? Number(record?.revisions) : 0;

/** A note that was emptied is none, whatever an older record says. */
export const noteIn = (records: CrmRecords, keys: readonly string[]): string =>
  keys.map((key) => records[key]?.note).find((note) => note !== undefined) ?? '';

/** Null until it was delivered. */
export const deliveredDayOf = (record: CrmRecord | undefined): string | null =>
  (crmStatusOf(record) === 'delivered' && record?.deliveredAt) || null;

/** The changes that bring a couple to its next status, round at the end. */
export const nextCrmStatus = (record: CrmRecord | undefined, now = new Date()): CrmRecord => {
  const at = CRM_STATUSES.indexOf(crmStatusOf(record));
  const status = CRM_STATUSES[(at + 1) % CRM_STATUSES.length] ?? 'editing';
  if (status !== 'delivered') return { status, deliveredAt: null };
  return record?.deliveredAt ? { status } : { status, deliveredAt: calendarDay(now) };
};

/** Null until the film that the project has now was measured. */
export const filmLengthOf = (
  { outputPath }: Pick<CoupleProject, 'outputPath'>,
  record: CrmRecord | undefined,
): number | null =>
  isLocalFilm(outputPath) && record?.filmLengthFrom === outputPath
    ? (record.filmLengthSec ?? null)
    : null;

/** Empty for what has no length. */
export const formatFilmLength = (seconds: number | null): string =>
  seconds !== null && Number.isFinite(seconds) && seconds > 0
    ? formatMinutesSeconds(Math.round(seconds))
    : '';
