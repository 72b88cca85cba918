import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../common/films/flow.ts';
import type { FilmMembers } from '../../common/projects/disk-store.ts';
import { restoreFilm } from './record.ts';
import { createSaving } from './saving.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A store that may forget, refuse, or take its time. */
const open = () => {
  const film = createStore<FlowState>(() => restoreFilm({ projectId: 'proj_1' }));
  const told: string[][] = [];
  let stored: FilmMembers | null = null;
  const place = {
    answer: (): Promise<void> | undefined => undefined,
    forget: () => {
      stored = null;
    },
  };
  const saving = createSaving(film, {
    change: async ({ members, isWhole }) => {
      told.push(isWhole ? ['all'] : Object.keys(members));
      await place.answer();
      if (!isWhole && !stored) return false;
      stored = { ...(isWhole ? {} : stored), ...members };
      return true;
    },
    writeNow: (json) => {
      told.push(['now']);
      stored = Object.fromEntries(
        Object.entries(JSON.parse(json)).map(([name, value]) => [name, JSON.stringify(value)]),
      );
    },
  });
  const change = async (weddingDate: string) => {
    film.setState({ weddingDate });
    await vi.advanceTimersByTimeAsync(1000);
  };
  return { film, saving, place, change, told, date: () => stored?.weddingDate };
};

test('what changed is told alone, and the whole film to a store that lost the rest', async () => {
  const { change, place, told, date } = open();
  await change('2026-06-20');
  await change('2026-06-21');
  place.forget();
  await change('2026-06-22');
  expect(told).toEqual([['all'], ['weddingDate'], ['weddingDate'], ['all']]);
  expect(date()).toBe('"2026-06-22"');
  place.answer = () => Promise.reject(new Error('The disk is full.'));
  await change('2026-06-23');
  place.answer = () => undefined;
  await change('2026-06-24');
  expect(told.slice(4)).toEqual([['weddingDate'], ['all']]);
});

test('a page that is left has everything stored, also what is still on its way', async () => {
  const { film, saving, place, change, told, date } = open();
  await change('2026-06-20');
  film.setState({ weddingDate: '2026-06-21' });
  film.setState({ weddingDate: '2026-06-22' });
  saving.flush();
  expect(date()).toBe('"2026-06-22"');
  place.answer = () => new Promise(() => {});
  await change('2026-06-23');
  saving.flush();
  expect(date()).toBe('"2026-06-23"');
  saving.flush();
  expect(told).toEqual([['all'], ['now'], ['all'], ['now']]);
});
