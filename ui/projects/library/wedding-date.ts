/*
 * Reads, guesses and writes wedding dates, and finds the date of a job that may not carry one.
 * Whatever is typed, stored or found in a folder's name goes through parseWeddingDate, so the rest
 * compares dates as plain YYYY-MM-DD texts. Guesses go from the surest source to the weakest and
 * end in null, not in a made-up day.
 */
import type { CloudJob } from '../../service/jobs.ts';
import { baseName } from '../../shared/base-name.ts';
import { calendarDay } from '../../shared/calendar-day.ts';

/** Wedding dates are texts YYYY-MM-DD; the editor reads and writes them day first. */

/** Cameras set to another time zone are a day ahead at most. */
const HORIZON = 2 * 24 * 60 * 60 * 1000;

const dateText = (year: number, month: number, day: number): string =>
  [String(year), ...[month, day].map((part) => String(part).padStart(2, '0'))].join('-');

export const parseWeddingDate = (text: unknown): string | null => {
  const typed = String(text ?? '').trim();
  const stored = /^(\d{4})-(\d{2})-(\d{2})$/.exec(typed);
  // A year has four digits or two, nothing between; text after the date makes the whole
  // unreadable.
  const dayFirst = /^(\d{1,2})[./-](\d{1,2})[./-](\d{4}|\d{2})$/.exec(typed);
  // Both forms end up as year, month, day: 3/12/2023 is reversed to 2023, 12, 3.
  const parts = stored ? stored.slice(1) : dayFirst?.slice(1).reverse();
  if (!parts) return null;
  const [written = 0, month = 0, day = 0] = parts.map(Number);
  const year = parts[0]?.length === 2 ? 2000 + written : written;
  const date = new Date(Date.UTC(year, month - 1, day));
  // Date.UTC rolls impossible days over instead of refusing them: 31.02.2024 becomes 2 March,
  // whose month no longer matches.
  const isReal = date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  return isReal && year >= 2000 && year <= 2100 ? dateText(year, month, day) : null;
};

export const mostFrequent = (dates: string[]): string | null => {
  const counts = new Map<string, number>();
  for (const date of dates) counts.set(date, (counts.get(date) ?? 0) + 1);
  // On equal counts the earlier day wins; as texts of this form sort by time, comparing them is
  // enough.
  const [first] = [...counts].sort(
    ([dateA, countA], [dateB, countB]) => countB - countA || (dateA < dateB ? -1 : 1),
  );
  return first?.[0] ?? null;
};

const dateOfFolders = (path: string): string | null => {
  // Drops the file's own name and starts from the innermost folder, so the date nearest to the
  // file counts.
  const folders = path.split(/[/\\]/).slice(0, -1).reverse();
  return folders.map(parseWeddingDate).find((date) => date !== null) ?? null;
};

export const guessWeddingDate = (
  paths: (string | null | undefined)[],
  times: Record<string, number | null | undefined> = {},
): string | null => {
  // A path listed twice must not vote twice for its day.
  const footage = [...new Set(paths.filter((path): path is string => Boolean(path)))];
  const latest = Date.now() + HORIZON;
  // Missing times become 0 or NaN, and neither passes the comparison.
  const captured = footage
    .map((path) => Number(times[path]))
    .filter((time) => time > 0 && time <= latest);
  return (
    mostFrequent(captured.map(calendarDay)) ??
    mostFrequent(footage.map(dateOfFolders).filter((date) => date !== null))
  );
};

/** What a project is called: its day with dots, today's with slashes while it has none. */
export const weddingDateText = (date: string | null | undefined): string => {
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date ?? '');
  if (parts) return parts.slice(1).reverse().join('.');
  return new Date().toLocaleDateString('en-GB', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
  });
};

export const datedProjectName = (date: unknown, label: string): string => {
  const parsed = parseWeddingDate(date);
  return parsed ? `${parsed.split('-').reverse().join('.')} — ${label}` : label;
};

const DATE_FIRST = /^([\d./-]+)(?:\s*[—·]\s*(.+))?$/s;
const LABEL_FIRST = /^(Full movie|Ceremony|Party|Wedding)\s*·\s*([\d./-]+)$/i;

/** Names were once made with the day of their creation: those get the wedding's. */
export const normalizeDatedProjectName = (
  name: string,
  weddingDate: unknown,
  createdAt: number | string,
): string => {
  const clean = String(name ?? '').replace(/\s*· Veloran$/, '');
  const [, firstDate, label] = DATE_FIRST.exec(clean) ?? [];
  // If the label does not come first, `date` falls back to the one found at the front.
  const [, firstLabel, date = firstDate] = LABEL_FIRST.exec(clean) ?? [];
  const named = parseWeddingDate(date);
  const created = new Date(createdAt).getTime();
  // Any other day in the name is left alone, as is a name whose creation time cannot be read; just
  // the ending is gone.
  if (!named || !Number.isFinite(created) || named !== calendarDay(created)) return clean;
  // Without a readable wedding date the old day still goes: '12.08.2023 — Ceremony' becomes
  // 'Ceremony'.
  return datedProjectName(weddingDate, label ?? firstLabel ?? 'Wedding');
};

export interface DatedJob {
  projectId?: string;
  jobId?: string | null;
  date?: string | null;
  /** Footage of the project. */
  paths?: string[];
  /** The names its camera files went up with. */
  aliases?: string[];
}

/**
 * A key for a set of files, whatever their order or upload prefix: zaze-c0-f1-B.mp4 and
 * zaze-c5-f0-A.mp4 give A.mp4 and B.mp4, one per line.
 */
const sameFootage = (names: string[]): string =>
  names
    .map((name) => baseName(name).replace(/^zaze-c\d+-f\d+-/, ''))
    .sort()
    .join('\n');

const cameraFiles = ({ settings }: Pick<CloudJob, 'settings'>): string[] => {
  const { zazeCameras, zazeMain, zazeBackup } = settings ?? {};
  // A list of cameras, even an empty one, takes precedence over the main and backup files.
  return zazeCameras
    ? zazeCameras.flatMap(({ files }) => files ?? [])
    : [...(zazeMain ?? []), ...(zazeBackup ?? [])];
};

export const jobWeddingDate = (
  job: Pick<CloudJob, 'jobId' | 'settings'>,
  datedJobs: DatedJob[],
): string | null => {
  const own =
    parseWeddingDate(job.settings?.weddingDate) ??
    datedJobs.find(({ jobId, date }) => jobId === job.jobId && date)?.date;
  if (own) return own;
  const files = cameraFiles(job);
  // Without this, a job that has no files would match any dated entry whose aliases are empty.
  if (files.length === 0) return null;
  const footage = sameFootage(files);
  const dates = new Set(
    datedJobs
      .filter(({ date, aliases }) => date && aliases && sameFootage(aliases) === footage)
      .map(({ date }) => date as string),
  );
  const [date] = dates;
  // Several projects may share the footage if they agree on the day; two different days leave the
  // job undated.
  return dates.size === 1 && date ? date : null;
};
