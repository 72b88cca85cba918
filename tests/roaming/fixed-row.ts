import { expect } from 'vitest';
import { type Player, type RoamingWorld, roam } from './engine.ts';

/** Goes one row for `npm test`. It ends by its actions, not by the clock: each machine does the same. */
export const expectNothingFound = async <World extends RoamingWorld>(
  player: Player<World>,
  row: { seed: number; actions: number },
): Promise<void> => {
  const said: string[] = [];
  const { finding } = await roam(player, { ...row, say: (line) => said.push(line) });
  expect(finding, said.join('\n')).toBeNull();
};
