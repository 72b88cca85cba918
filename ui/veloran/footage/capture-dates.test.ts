/*
 * Checks the order that capture times give to files, the day they give to the wedding, and how
 * `followCaptureDates` brings both into a film. The tests with a film answer for the desktop
 * bridge with stubs and wait with `settle` before they read the result, because the lookups are
 * asynchronous.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { settle } from '../../../tests/support/open-board.ts';
import { restoreFilm } from '../../film/record.ts';
import { sortByCapture } from '../../projects/library/capture-order.ts';
import { followCaptureDates, mostFrequentCaptureDate } from './capture-dates.ts';

const file = (path: string) => ({ path, name: path });
/**
 * Without an offset the string is read as local time, and noon lies well away from the change of
 * day.
 */
const at = (day: string) => new Date(`${day}T12:00:00`).getTime();

test('files lie in the order in which they were shot, those without a time by name', () => {
  const files = ['C10', 'c9', 'A2', 'A1'].map(file);
  // A2 at 5 comes before A1 at 9 although both lie behind in the list; the 0 of C10 counts as no
  // time, just as the missing one of c9.
  const sorted = sortByCapture(files, { A2: 5, A1: 9, C10: 0 });
  expect(sorted.map(({ path }) => path)).toEqual(['A2', 'A1', 'c9', 'C10']);
  // The very same array has to come back when nothing moves, not an equal copy.
  expect(sortByCapture(sorted, { A2: 5, A1: 9 })).toBe(sorted);
});

test.each([
  ['the earlier of two days with as many files', ['2026-06-02', '2026-06-01'], '2026-06-01'],
  ['the day with most files', ['2026-06-01', '2026-06-02', '2026-06-02'], '2026-06-02'],
  ['no day of a camera whose clock was never set', ['1999-01-01'], null],
])('the wedding was on %s', (_case, days, expected) => {
  // The index serves as path, so that two files of one day stay two files and both count.
  const files = days.map((_day, index) => file(`${index}`));
  const times = Object.fromEntries(days.map((day, index) => [`${index}`, at(day)]));
  expect(mostFrequentCaptureDate(files, times)).toBe(expected);
});

test('while a drive is away its clips stay where they were', async () => {
  const times: Record<string, number | null> = { late: 9, early: null, middle: 5 };
  const getCaptureTimes = async () => times;
  // A time of null stands for a file whose drive is away.
  const checkFilesExist = async (paths: string[]) => paths.map((path) => times[path] !== null);
  vi.stubGlobal('window', { desktopBridge: { getCaptureTimes, checkFilesExist } });
  const film = createStore<FlowState>(() =>
    restoreFilm({ files: ['early', 'middle', 'late'].map(file) }),
  );
  const order = () => film.getState().files.map(({ path }) => path);
  const stop = followCaptureDates(film);
  await settle();
  // Sorting by the times known so far would have put 'early' behind the other two.
  expect(order()).toEqual(['early', 'middle', 'late']);

  times.early = 1;
  // A changed order of paths is what makes the film look again; now the times 1, 5 and 9 are all
  // known.
  film.setState({ files: ['middle', 'late', 'early'].map(file) });
  await settle();
  expect(order()).toEqual(['early', 'middle', 'late']);
  stop();
  vi.unstubAllGlobals();
});

test('another wedding’s clips in the places of a film’s own change neither its order nor its day', async () => {
  // These times would turn the order round and move the wedding to September, if they were taken
  // for the film's own files.
  const getCaptureTimes = async () => ({ first: at('2026-09-05'), last: at('2026-09-04') });
  let answer = () => {};
  const drive = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const checkFilesExist = async (paths: string[], marks: { bytes: number }[]) => {
    await drive;
    // Files recorded with 7 bytes are reported as not there, although something at their paths has
    // a capture time.
    return paths.map((_path, index) => marks[index]?.bytes !== 7);
  };
  vi.stubGlobal('window', { desktopBridge: { getCaptureTimes, checkFilesExist } });
  const files = ['first', 'last'].map((path) => ({ ...file(path), bytes: 7 }));
  const film = createStore<FlowState>(() => restoreFilm({ files, weddingDate: '2026-06-20' }));
  const stop = followCaptureDates(film);
  await settle();
  // Others may ask before the drive has answered.
  film.setState({ files: files.toReversed() });
  // Both changes of order start a further look while the first still waits for the drive.
  film.setState({ files });
  await settle();
  answer();
  await settle();
  expect(film.getState()).toMatchObject({ files, weddingDate: '2026-06-20' });
  stop();
  vi.unstubAllGlobals();
});
