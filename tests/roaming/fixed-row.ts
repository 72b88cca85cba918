import { expect } from 'vitest';
import { type Player, type RoamOptions, roam } from './engine.ts';

/** Goes one row for `npm test`. It ends by its actions, not by the clock: each machine does the same. */
export const expectNothingFound = async <Known extends object>(
  player: Player<Known>,
  row: Pick<RoamOptions, 'seed' | 'actions' | 'row'>,
): Promise<void> => {
  const said: string[] = [];
  const { finding } = await roam(player, { ...row, say: (line) => said.push(line) });
  expect(finding, said.join('\n')).toBeNull();
};
