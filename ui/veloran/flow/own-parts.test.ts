/*
 * Checks the notice on what a round brought, as the list of toasts shows it: parts added together
 * share one, the next round's replaces it, and takeBack leaves none.
 */
import { expect, test } from 'vitest';
import { useToastList } from '../../kit/toasts.tsx';
import { createOwnParts } from './own-parts.ts';

const keepOther = () => {};

test('only the round on screen tells what it brought', async () => {
  const parts = createOwnParts();
  // The first add queues the notice as a microtask, so the list is read only after an await.
  const told = async (...brought: Parameters<typeof parts.add>[0][]) => {
    for (const part of brought) parts.add(part);
    await Promise.resolve();
    return useToastList.getState().map(({ message, action }) => [message, action?.label]);
  };
  const songs = { name: 'songs', keepOther } as const;
  const speech = { name: 'speech', keepOther } as const;

  expect(await told(songs, speech)).toEqual([
    ['This round brought its own songs and speech.', 'Keep the other songs and speech'],
  ]);
  expect(await told({ ...speech, isNone: true })).toEqual([
    ['This round brought no speech.', 'Keep the speech'],
  ]);
  parts.takeBack();
  expect(await told()).toEqual([]);
});
