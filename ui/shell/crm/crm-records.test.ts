import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mapStorage } from '../../../tests/support/map-storage.ts';
import { openCrmBook } from './crm-records.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('notes that the browser did not write down before it was killed are there all the same', async () => {
  const kept = new Map<string, string>();
  const disk = mapStorage(new Map());
  const places = {
    page: mapStorage(kept),
    disk: {
      getItem: disk.getItem,
      writeItem: async (key: string, value: string) => disk.setItem(key, value),
    },
  };
  const noteSteadily = async (book: ReturnType<typeof openCrmBook>, notes: number[]) => {
    for (const note of notes) {
      book.patch('p', { note: `${note}` });
      await vi.advanceTimersByTimeAsync(250);
    }
  };
  const book = openCrmBook(places);
  await noteSteadily(book, [1]);
  const written = new Map(kept);
  await noteSteadily(book, [2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20]);

  const kill = () => {
    vi.clearAllTimers();
    for (const [key, value] of written) kept.set(key, value);
  };
  kill();
  const found = openCrmBook(places);
  // The last two seconds may be missing.
  expect(Number(found.records.getState().p?.note)).toBeGreaterThanOrEqual(12);

  // The clock was an hour fast.
  vi.setSystemTime(Date.now() - 3_600_000);
  await noteSteadily(found, [21]);
  kill();
  expect(openCrmBook(places).records.getState()).toEqual({ p: { note: '21' } });
});
