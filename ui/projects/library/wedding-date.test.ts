/*
 * Checks how wedding dates are read, guessed from footage, put into project names and found for a
 * job. Times are built in local time, as the days compared are those of the local calendar.
 */
import { expect, test } from 'vitest';
import {
  guessWeddingDate,
  jobWeddingDate,
  normalizeDatedProjectName,
  parseWeddingDate,
} from './wedding-date.ts';

test.each([
  ['01.06.24', '2024-06-01'],
  [' 2024-06-01 ', '2024-06-01'],
  ['3/12/2023', '2023-12-03'],
  ['31.02.2024', null],
  ['29-02-2024', '2024-02-29'],
  ['01.06.1999', null],
  ['0024-06-01', null],
  ['01.06.2024 Dana', null],
  [null, null],
])('the date %j is %s', (text, date) => expect(parseWeddingDate(text)).toBe(date));

test('the wedding was on the day most footage is from, else on the day its folders name', () => {
  const at = (day: number, hour = 12) => new Date(2023, 7, day, hour).getTime();
  const future = Date.now() + 3 * 24 * 60 * 60 * 1000;
  // The three future times would win if they counted. Without them the 12th and the 13th have two
  // each, and the earlier day wins.
  const times = {
    a: at(13),
    b: at(12, 0),
    c: at(12, 23),
    d: at(13),
    e: future,
    f: future,
    g: future,
  };
  expect(guessWeddingDate(Object.keys(times), times)).toBe('2023-08-12');
  const paths = ['/w/12.08.2023/Camera 1/a.mp4', '/w/2023-08-12/b.mp4', 'D:\\1.1.2022\\c.mp4'];
  // The one time given lies too far ahead, so the folders decide: two name 12 August 2023, one
  // names 1 January 2022.
  expect(guessWeddingDate(paths, { [paths[0] ?? '']: future })).toBe('2023-08-12');
  expect(guessWeddingDate(['/w/Dana/a.mp4', '', null])).toBeNull();
});

test.each([
  ['12.08.2023 — Ceremony', '01.06.2024 — Ceremony'],
  ['Full movie · 12.08.2023 · Veloran', '01.06.2024 — Full movie'],
  ['12.08.2023', '01.06.2024 — Wedding'],
  ['13.08.2023 — Ceremony', '13.08.2023 — Ceremony'],
  ['Dana & Omer · Veloran', 'Dana & Omer'],
])('a project named %j on 12 August becomes %j', (name, expected) => {
  // Names that bear this day get the wedding's date; the one of 13 August keeps its own.
  const createdAt = new Date(2023, 7, 12, 20).getTime();
  expect(normalizeDatedProjectName(name, '2024-06-01', createdAt)).toBe(expected);
});

test('a job’s date is its own, its project’s, or that of the one day with the same camera files', () => {
  const zazeCameras = ['zaze-c0-f1-B.mp4', 'zaze-c1-f0-A.mp4'].map((file, index) => ({
    id: `${index}`,
    name: '',
    role: 'angle' as const,
    files: [file],
  }));
  const job = { jobId: 'job_1', settings: { zazeCameras } };
  // Same files as the job's in another order and with other numbers in their prefixes: both come
  // down to A.mp4 and B.mp4.
  const same = { date: '2024-06-01', aliases: ['zaze-c5-f0-A.mp4', 'B.mp4'] };
  expect(jobWeddingDate({ ...job, settings: { weddingDate: '2.6.2024' } }, [])).toBe('2024-06-02');
  expect(jobWeddingDate(job, [{ jobId: 'job_1', date: '2024-06-03' }, same])).toBe('2024-06-03');
  expect(jobWeddingDate(job, [same, same, { date: '2024-01-01', aliases: ['A.mp4'] }])).toBe(
    '2024-06-01',
  );
  // Two days fit the same files, so neither is taken.
  expect(jobWeddingDate(job, [same, { ...same, date: '2024-06-02' }])).toBeNull();
  expect(jobWeddingDate({ jobId: 'job_2', settings: {} }, [{ date: '2024-06-01' }])).toBeNull();
});
