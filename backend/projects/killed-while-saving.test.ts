/*
 * Starts a process that saves numbered revisions, kills it at a random moment, and checks what a
 * store opened on the same folder finds; then the next process goes on from there. A revision
 * belongs to the place that is its remainder by 5: place 0 is read by a key, the others are
 * projects. Between rounds, contents holds what each place must show, saves what the history must
 * still have, and finished the stamps of files that must not change.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { statesBackwards } from './kept-states.ts';
import { createProjectDiskStore, ownerFolder } from './project-disk-store.ts';

const KILLS = Number(process.env.TOVIX_TEST_KILLS ?? 4);
const PLACES = [0, 1, 2, 3, 4];

/** Answers every revision that the process called saved before it was killed. */
const saveUntilKilled = async (folder: string, first: number): Promise<number[]> => {
  const program = join(import.meta.dirname, '../../tests/support/saving-process.ts');
  const child = spawn(process.execPath, ['--import', 'tsx', program, folder, String(first)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  child.stdout.on('data', (chunk) => {
    // The clock starts with the first output, so starting up takes nothing from it and at least
    // something was reported. SIGKILL can't be caught: the process gets no chance to tidy up.
    if (output === '') setTimeout(() => child.kill('SIGKILL'), Math.random() * 400);
    output += chunk;
  });
  // Unlike exit, close waits for the output to end, so no reported revision is missed.
  await new Promise((resolve) => child.on('close', resolve));
  // What follows the last line end is empty or a number cut short: "7\n8\n1" gives 7 and 8.
  return output.split('\n').slice(0, -1).map(Number);
};

/** What the process has no reason to write to any more, with what any write changes. */
const finishedFiles = (folder: string): [name: string, stamp: string][] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /untouched.*\.json$|\.br$/.test(name))
    .map((name) => {
      // The inode shows a file that was replaced by one of equal size and time.
      const { size, mtimeMs, ino } = statSync(join(folder, name));
      return [name, [size, mtimeMs, ino].join()];
    });

const revisionsOf = (folder: string, place: number): number[] => {
  const revisions: number[] = [];
  const states = join(ownerFolder(join(folder, 'store'), 'usr_a'), 'project-history');
  for (const state of statesBackwards(join(states, `proj_${place}`))) {
    const { savedAt, flow } = JSON.parse(state);
    // Each text repeats its own revision, so a mix of two states can't pass.
    expect(flow.weddingDate === `${savedAt} `.repeat(20_000)).toBe(true);
    revisions.push(savedAt);
  }
  return revisions;
};

test('a process killed while it saves leaves every project whole, with all that it ever held', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-kill-'));
  // With many kills one that reads would live long enough to pack older states: while they are read here.
  const open = () => {
    // A timer set while the store opens lands on the fake clock, and never fires once the real one
    // is back.
    vi.useFakeTimers();
    try {
      const store = createProjectDiskStore(join(folder, 'store'), 'usr_a', join(folder, 'legacy'));
      store.run({ op: 'list' });
      return store;
    } finally {
      vi.useRealTimers();
    }
  };
  open().run({ op: 'save', project: { id: 'untouched', flow: {} } });
  const contents = new Map<number, number>();
  const finished = new Map(finishedFiles(folder));
  let next = 0;
  const saves: number[] = [];
  try {
    for (let kill = 0; kill < KILLS; kill++) {
      const saved = await saveUntilKilled(folder, next);
      expect(saved.length).toBeGreaterThan(0);
      saves.push(...saved);
      for (const revision of saved) contents.set(revision % 5, revision);
      // The kill may have come after this save reached the disk but before it was reported. With
      // 12 reported last, place 3 may hold 13 or still 8; every other place must hold its last
      // one.
      const unfinished = (saved.at(-1) ?? 0) + 1;

      const store = open();
      const savedAt = new Map(store.run({ op: 'list' }).map((entry) => [entry.id, entry.savedAt]));
      expect(savedAt.has('untouched')).toBe(true);
      for (const place of PLACES) {
        const text =
          place === 0
            ? store.run({ op: 'read', key: 'tovix.veloran.flow.v2' })
            : store.run({ op: 'load', id: `proj_${place}` })?.flow.weddingDate;
        const last = contents.get(place);
        // Nothing was reported for this place and nothing is there.
        if (last === undefined && !text) continue;
        const revision = Number.parseInt(String(text), 10);
        expect([last, place === unfinished % 5 ? unfinished : last]).toContain(revision);
        expect(text === `${revision} `.repeat(20_000)).toBe(true);
        if (place > 0) expect(savedAt.get(`proj_${place}`)).toBe(revision);
        // If the unfinished save did land, the next round must not find the older one again.
        contents.set(place, revision);
      }
      for (const place of PLACES.slice(1)) {
        const expected = saves.filter((revision) => revision % 5 === place);
        // Others may be there too: copies, and a save that was never reported.
        expect(revisionsOf(folder, place)).toEqual(expect.arrayContaining(expected));
      }
      const files = new Map(finishedFiles(folder));
      for (const [name, stamp] of finished) expect([name, files.get(name)]).toEqual([name, stamp]);
      // Packs of the process just killed are watched from the next round on, as a later one begins
      // its own.
      for (const [name, stamp] of files) finished.set(name, stamp);
      // Skips the unfinished number, so that no revision is saved twice.
      next = unfinished + 1;
    }
    if (process.env.TOVIX_TEST_KILLS) console.log(`${saves.length} saves, ${KILLS} kills`);
  } finally {
    removeFolder(folder);
  }
});
