/*
 * Checks how failing work ends once its drive has stopped answering.
 */
import { stat } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import { inTime } from '../../tests/support/endless-file.ts';
import { whileUnchanged } from './sources.ts';

vi.mock('node:fs', { spy: true });

test('work that was ended does not wait for a drive that never answers', async () => {
  const work = async () => {
    vi.mocked(stat).mockImplementation(() => {});
    // The closing look at the files rejects as well, and its error takes the place of this one.
    throw new Error('Cancelled');
  };
  await expect(inTime(() => whileUnchanged([__filename], work))).rejects.toThrow(SOURCES_AWAY);
});
