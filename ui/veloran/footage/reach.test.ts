/*
 * Checks that confirming the footage copes with a list of files that changes while the disk is
 * being asked. The stubbed lookup swaps the list itself, so the change falls between question and
 * answer.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { restoreFilm } from '../../film/record.ts';
import { createFootage } from './footage.ts';

afterEach(() => vi.unstubAllGlobals());

const clips = (...names: string[]) => names.map((name) => ({ path: `/${name}`, name }));

test.each([
  ['put in their order', true, clips('a', 'b')],
  ['left without a damaged one', true, clips('a')],
  ['joined by another that is not there', false, clips('b', 'a', 'gone')],
])(
  'clips that are %s while they are looked for: ready for work is %s',
  async (_case, ready, now) => {
    const film = createStore<FlowState>(() => restoreFilm({ files: clips('b', 'a') }));
    openCloudPage({
      checkFilesExist: async (paths) => {
        // Each lookup sets the same paths again, so where the first round finds them changed, the
        // second finds them settled and the loop in `confirm` ends.
        film.setState({ files: now });
        return paths.map((path) => path !== '/gone');
      },
    });
    expect(await createFootage(film, async () => []).confirm()).toBe(ready);
  },
);
