/*
 * Checks that writing a snapshot first removes the old one, so that a failed write leaves none
 * instead of an outdated one. The storage is a Map whose `room` limits the length of a text.
 */
import { expect, test } from 'vitest';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { readProjectsSnapshot, writeProjectsSnapshot } from './projects-snapshot.ts';

test('lists that no longer fit leave no older ones behind', () => {
  const stored = new Map<string, string>();
  let room = Infinity;
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => {
      if (text.length > room) throw new Error('QuotaExceededError');
      stored.set(key, text);
    },
    removeItem: (key: string) => void stored.delete(key),
  };
  const read = () => readProjectsSnapshot(storage, 'usr_a');
  const first: LegacyProject[] = [{ id: 'a', name: '"דנה"' }, { id: 'b' }];
  const write = (projects: LegacyProject[]) =>
    writeProjectsSnapshot(storage, 'usr_a', projects, []);

  write(first);
  expect(read()).toEqual({ owner: 'usr_a', projects: first, jobs: [] });
  room = 10;
  write(first);
  expect(read()).toBeNull();

  room = Infinity;
  write(first);
  // Here there is room, but the movie's 6,000,000 characters exceed the writer's own limit of
  // 5,000,000, so `setItem` is not even called.
  write([...first, { id: 'movie', name: 'x'.repeat(6_000_000) }]);
  expect(read()).toBeNull();
});
