/*
 * Drives the saving with a fake clock against stores that can forget the film, refuse a change or
 * answer late, and looks at what they end up with. A change of the film starts the save timer,
 * moving the clock on lets the writer get the parts, and its answer decides whether a part or the
 * whole film comes next. The last test mixes all of this at random, but repeatably.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { createWorkingFilms } from '../../backend/projects/working-films.ts';
import type { FlowState } from '../../common/films/flow.ts';
import type { FilmMembers } from '../../common/projects/disk-store.ts';
import { pause } from '../shared/pause.ts';
import { restoreFilm } from './record.ts';
import { filmToJson } from './saved-film.ts';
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
  // Tests swap `answer` while the saving runs: a rejection is a refused write, a promise that
  // never settles is a change that stays on its way.
  const place = {
    answer: (): Promise<void> | undefined => undefined,
    forget: () => {
      stored = null;
    },
  };
  const saving = createSaving(film, {
    change: async ({ members, isWhole }) => {
      // Noted before the answer, so refused and pending changes are listed as well.
      told.push(isWhole ? ['all'] : Object.keys(members));
      await place.answer();
      // Without the film a part has nothing to add to; false makes the saving start over with the
      // whole.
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
  // A rejected change makes the saving forget what it told, so the next one is whole although the
  // store still has the film.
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
  // Nothing waits and all has arrived, so this one writes nothing.
  saving.flush();
  expect(told).toEqual([['all'], ['now'], ['all'], ['now']]);
});

/** Numbers below 1 that are the same in each run. */
const numbersFrom = (seed: number) => () => {
  // The product stays below 2 ** 53 and so is exact. Seed 1 gives 48,271 first, about 0.00002 once
  // divided.
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
};

/**
 * Parts can bring the members in another order than the film has them, so the outermost ones are
 * sorted by name.
 */
const sorted = (json: string): string =>
  JSON.stringify(Object.entries(JSON.parse(json)).sort(([a], [b]) => (a < b ? -1 : 1)));

test('whatever is undone, refused or forgotten meanwhile, the store has a film that was, and the last one in the end', async () => {
  // Every look at the clock is later than a part may take: each member is a part of its own.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  for (let seed = 1; seed <= 60; seed++) {
    const random = numbersFrom(seed);
    const film = createStore<FlowState>(() => restoreFilm({ projectId: 'proj_1' }));
    const films = createWorkingFilms();
    const written: string[] = [];
    let fails = 0.1;
    const saving = createSaving(film, {
      change: async (part) => {
        await pause(random() * 400);
        if (random() < fails) throw new Error('The disk is full.');
        if (random() < fails) films.forget('film');
        const isKnown = films.change('film', part);
        // Before its last part is in, the store may hold a mix of two films, which does not count
        // as written.
        if (isKnown && !part.hasMore) written.push(films.read('film')?.pieces.join('') ?? '');
        return isKnown;
      },
      writeNow: (json) => {
        films.forget('film');
        written.push(json);
      },
    });
    const states = [film.getState()];
    film.subscribe((state) => states.push(state));
    for (let step = 0; step < 40; step++) {
      const earlier = states[Math.floor(random() * states.length)] as FlowState;
      // Brings back the very objects of an earlier state, perhaps while newer ones are still being
      // told.
      if (random() < 0.3) film.setState(earlier, true);
      else film.setState({ weddingDate: `${step}`, projectId: `proj_${random() < 0.5}` });
      if (random() < 0.05) saving.flush();
      // Not awaited: the clock it may wait for moves only below.
      if (random() < 0.1) void saving.begin();
      await vi.advanceTimersByTimeAsync(random() * 900);
    }
    // No number is below 0, so from here on nothing is refused or forgotten.
    fails = 0;
    film.setState({ weddingDate: 'last' });
    await vi.advanceTimersByTimeAsync(60_000);
    const known = new Set(states.map((state) => sorted(filmToJson(state))));
    expect(written.map(sorted).filter((json) => !known.has(json))).toEqual([]);
    expect(sorted(written.at(-1) ?? '')).toBe(sorted(filmToJson(film.getState())));
  }
});
