/*
 * Checks the rules of the CRM's model on plain records and projects, without drawing anything:
 * days, statuses, film lengths, initials, order, search, totals, notes and the CSV file. Two
 * helpers serve single tests: inZones repeats a check under two time zones, and readCsv reads the
 * exported file back, so that cells are compared and not their quoting. Records belong to projects
 * by id, so the keys in one must match the ids in the other.
 */
import { expect, test } from 'vitest';
import { avatarColor, coupleInitials } from './avatar.ts';
import { formatLongDate, formatShortDate } from './calendar.ts';
import { deliveriesCsv } from './deliveries-csv.ts';
import { sortJobs } from './job-order.ts';
import {
  type CrmRecord,
  type CrmRecords,
  crmStatusOf,
  filmLengthOf,
  formatFilmLength,
  nextCrmStatus,
  noteIn,
} from './records.ts';
import { findCouples, seasonTotals, sortCouples } from './season.ts';

/**
 * The zones lie 24 hours apart, at UTC−10 and UTC+14, so a day that is read in one zone and
 * written in another shifts in at least one of them.
 */
const inZones = (check: () => void) => {
  const before = process.env.TZ;
  for (const zone of ['Pacific/Honolulu', 'Pacific/Kiritimati']) {
    process.env.TZ = zone;
    check();
  }
  process.env.TZ = before;
};

test('a wedding’s day is the same in every time zone, a delivery’s is the user’s own', () => {
  inZones(() => {
    expect(formatShortDate('2025-06-07')).toBe('Jun 7');
    expect(formatLongDate('2025-06-07')).toBe('June 7, 2025');
    // Built from local parts: in Honolulu this minute is already January 1 in UTC, and a day taken
    // from UTC would be 2026-01-01.
    const lastMinute = new Date(2025, 11, 31, 23, 59);
    const delivered = nextCrmStatus({ status: 'revisions' }, lastMinute);
    expect(delivered).toEqual({ status: 'delivered', deliveredAt: '2025-12-31' });
  });
  expect(formatShortDate('soon')).toBe('');
});

test('a status goes round, and leaves no delivery behind', () => {
  // A status that is not in the list counts as editing, so the first step leads to revisions.
  let record: CrmRecord = { status: 'lost' as never };
  const seen = ['', '', ''].map(() => {
    record = { ...record, ...nextCrmStatus(record) };
    return crmStatusOf(record);
  });
  expect(seen).toEqual(['revisions', 'delivered', 'editing']);
  // Null and not a missing key: the spread above would keep the old day if the change did not name
  // it.
  expect(record.deliveredAt).toBeNull();
});

test('a length belongs to the film that was measured', () => {
  const record = { filmLengthFrom: '/a.mp4', filmLengthSec: 119.6 };
  // Rounded before it is split into minutes: 119.6 becomes 120, and so 2:00.
  expect(formatFilmLength(filmLengthOf({ outputPath: '/a.mp4' }, record))).toBe('2:00');
  expect(filmLengthOf({ outputPath: '/b.mp4' }, record)).toBeNull();
  // 3725 seconds stay in minutes, 62 × 60 + 5, as no hours are split off.
  expect([95.4, 3725, 0, Number.NaN, null].map(formatFilmLength)).toEqual([
    '1:35',
    '62:05',
    '',
    '',
    '',
  ]);
});

// Both words of Roland Sandberg contain “and” with a letter beside it, which separates nothing; a
// single word gives its first two characters.
test.each([
  ['maya & tom', 'M·T'],
  ['Noa and Daniel', 'N·D'],
  ['Roland Sandberg', 'R·S'],
  ['נועה ו-דניאל', 'נ·ד'],
  ['abc', 'AB'],
])('the initials of %s', (name, initials) => {
  expect(coupleInitials(name)).toBe(initials);
});

test('a name keeps its colour', () => {
  expect(avatarColor('abc')).toBe('#ec4899');
});

test('couples stand by their wedding, those without a date below them', () => {
  const projects = [
    { id: 'old', savedAt: 1_700_000_000_000 },
    { id: 'june', name: 'Garden' },
    { id: 'new', savedAt: 1_800_000_000_000 },
    { id: 'july', savedAt: 1_900_000_000_000 },
  ];
  const records = {
    june: { weddingDate: '2026-06-01', coupleName: 'Noä & Daniel' },
    july: { weddingDate: '2026-07-01', status: 'delivered' as const },
  };
  const ids = (found: readonly { id: string }[]) => found.map(({ id }) => id);
  // The savedAt of july is the highest but plays no part, as its wedding date goes before it.
  expect(ids(sortCouples(projects, records))).toEqual(['july', 'june', 'new', 'old']);
  // “noa” matches Noä without its mark, and “june” the month in the long date: the id is no part
  // of the row.
  expect(ids(findCouples(projects, records, ' NOA june '))).toEqual(['june']);
  expect(ids(findCouples(projects, records, 'delivered'))).toEqual(['july']);
});

test('the films of a wedding share its couple, also when the one is deleted that it began with', () => {
  // A measured length is no note, so “before” takes the record of “day”, while “noted” has a
  // couple name and keeps its own.
  const records: CrmRecords = {
    day: { coupleName: 'Maya & Tom', status: 'delivered' },
    noted: { coupleName: 'Noa & Dan' },
    before: { filmLengthFrom: '/film.mp4', filmLengthSec: 12 },
  };
  const films = ['before', 'noted'].map((id) => ({ id, weddingId: 'day' }));
  expect(findCouples(films, records, 'maya')).toEqual([films[0]]);
  expect(findCouples(films, records, 'noa')).toEqual([films[1]]);
  const all = [{ id: 'day' }, ...films];
  // “day” and “before” count as one wedding, “noted” as the other.
  expect(seasonTotals(all, records)).toMatchObject({ weddings: 2, delivered: 1 });
});

test('what the service works on comes before what is done', () => {
  const job = (status: string, createdAt?: string) => ({ status, createdAt });
  const [done, none, queued, running] = [
    job('done', '2026-03'),
    job('cancelled'),
    job('queued', '2026-01'),
    job('processing', '2026-02'),
  ];
  // Running stands before queued by its later date, not by its status; a job without a date
  // compares as an empty text and comes last in its part.
  expect(sortJobs([none, queued, done, running])).toEqual([running, queued, done, none]);
});

/** Reads a CSV file as RFC 4180 has it, line breaks inside of quotes included. */
const readCsv = (text: string): string[][] => {
  const rows: string[][] = [[]];
  // Each match is one field together with what ends it: a comma, a line break or the end of the
  // text.
  for (const [, quoted, plain, end] of text.matchAll(
    /(?:"((?:[^"]|"")*)"|([^",\r\n]*))(,|\r?\n|$)/g,
  )) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain ?? '');
    // At the end the pattern would match once more, as an empty field, and add a cell to the last
    // row.
    if (end === '') break;
    if (end !== ',') rows.push([]);
  }
  return rows;
};

test('a spreadsheet reads every name as it was typed, and calculates none', () => {
  const names = ['Lee, Ann & "Bo"', 'נועה & דניאל', 'Two\nlines', '=HYPERLINK("x")', '007'];
  const projects = names.map((_, index) => ({
    id: `p${index}`,
    name: `Project ${index}`,
    outputPath: '/film.mp4',
  }));
  const records = Object.fromEntries(
    names.map((coupleName, index) => [`p${index}`, { coupleName } as CrmRecord]),
  );
  records.p0 = {
    ...records.p0,
    weddingDate: '2026-06-07',
    status: 'delivered',
    deliveredAt: '2026-07-01',
    revisions: 2,
    filmLengthFrom: '/film.mp4',
    filmLengthSec: 248,
  };
  const csv = deliveriesCsv(projects, records);
  // The byte order mark, by which a spreadsheet can tell that the file is UTF-8.
  expect(csv.charCodeAt(0)).toBe(0xfeff);
  const [header, first, ...others] = readCsv(csv.slice(1));
  expect(header).toEqual(['Couple', 'Wedding', 'Film', 'Status', 'Revisions', 'Delivered']);
  expect(first).toEqual([names[0], '2026-06-07', '4:08', 'Delivered', '2', '2026-07-01']);
  // The formula gets an apostrophe in front, and “007” has no letter, so the project's name stands
  // in for it.
  expect(others.map(([couple]) => couple)).toEqual([
    names[1],
    names[2],
    `'${names[3]}`,
    'Project 4',
  ]);
  expect(deliveriesCsv([], {})).toBe(
    '\uFEFF"Couple","Wedding","Film","Status","Revisions","Delivered"',
  );
});

test('a wedding’s note goes with it from its draft to the job that makes its film', () => {
  const records = {
    day: { note: 'No drone' },
    'cloud:job_2': { note: 'Older' },
    gone: { note: '' },
  };
  expect(noteIn(records, ['day', 'cloud:job_1'])).toBe('No drone');
  expect(noteIn(records, ['new', 'cloud:job_2'])).toBe('Older');
  // An empty note is an answer and ends the search; only a missing one passes on to the next key.
  expect(noteIn(records, ['gone', 'cloud:job_2'])).toBe('');
});
