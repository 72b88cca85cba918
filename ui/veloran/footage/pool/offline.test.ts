/*
 * Plays drives that go away and come back, and checks which clips are offline and which paths they
 * have. The drives are a table of lengths by path, which the stubbed bridge reads at each call;
 * plug and relink replace it and then have the pool look again. The files share one name, so
 * length, disk and folder have to tell them apart.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isSource } from '../../../../common/media/source.ts';
import { openCloudPage } from '../../../../tests/support/cloud-page.ts';
import { foundFolders } from '../../../media/found-folders.ts';
import { createPool } from './pool.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  // This store outlives a test: a move noted in one could lead the clips of the next to other
  // files.
  foundFolders.setState({ moves: [] });
});

/** Lengths of the files that are on the drives now, by their paths. */
type Drives = Record<string, number>;

/** As macOS does: a disk whose name is taken gets a number, and is looked for under its others. */
const resolve = (drives: Drives, path: string): string => {
  // Compares the names without their disk numbers: with only CARD 2 plugged in, a path on CARD
  // leads to the file on CARD 2. If none or several fit, the path stays as it was asked.
  const others = Object.keys(drives).filter(
    (known) => known.replace(/^(\/Volumes\/\w+)( \d)?/, '$1') === path.replace(/ \d\//, '/'),
  );
  return path in drives || others.length !== 1 ? path : (others[0] as string);
};

const openPool = (clips: Drives, drives: Drives = clips) => {
  const plugged = { drives, folder: null as string | null };
  openCloudPage({
    resolveMediaPaths: async (paths, marks = []) =>
      paths.map((asked, place) => {
        const path = resolve(plugged.drives, asked);
        // Only a plain false makes it another file; any other answer lets it stand.
        const isOther = isSource(marks[place] ?? {}, { duration: plugged.drives[path] }) === false;
        return { path, exists: path in plugged.drives && !isOther };
      }),
    // A path counts as there when a file's path begins with it, so folders can be asked for as
    // well as files.
    checkFilesExist: async (paths) =>
      paths.map((path) => Object.keys(plugged.drives).some((file) => file.startsWith(path))),
    probeDurations: async () => ({ ok: true, durationsByPath: plugged.drives }),
    selectFolder: async () => plugged.folder,
  });
  const files = Object.entries(clips).map(([path, duration]) => ({ path, name: path, duration }));
  const pool = createPool({ files }, { read: () => [], write: () => {} });
  return {
    pool,
    paths: () => pool.clips.getState().map(({ path }) => path),
    offline: () => {
      const { offline } = pool.state.getState();
      return pool.clips.getState().flatMap(({ id, path }) => (offline.has(id) ? path : []));
    },
    /** What the pool finds once these files are there. */
    plug: async (now: Drives) => {
      plugged.drives = now;
      await pool.checkOfflineClips();
    },
    relink: async (folder: string, now: Drives) => {
      // The folder is what the dialog will answer with, so it must be set before the pool asks.
      Object.assign(plugged, { folder, drives: now });
      await pool.relinkOfflineClips();
    },
  };
};

const ONE = '/Volumes/CARD/C1.MP4';
const TWO = '/Volumes/CARD 1/C1.MP4';
const BOTH = { [ONE]: 10, [TWO]: 25 };

test('a drive that comes back under another name is followed, without a step to take back', async () => {
  const { pool, paths, offline, plug } = openPool({ [ONE]: 10 });
  await plug({});
  expect(offline()).toEqual([ONE]);
  await plug({ '/Volumes/CARD 2/C1.MP4': 10 });
  expect(offline()).toEqual([]);
  expect(paths()).toEqual(['/Volumes/CARD 2/C1.MP4']);
  // The path was changed without recording history, so there is nothing to undo.
  expect(pool.step('undo')).toBe(false);
});

// In the second case a file of 25 seconds lies under the first name. It is not the first clip's,
// which lasts 10, and the second clip does not get a path that the first one still has, so both
// stay missing.
test.each<[string, Drives, string[]]>([
  ['the first card alone', { [ONE]: 10 }, [TWO]],
  ['the second card under the name of the first', { [ONE]: 25 }, [ONE, TWO]],
  ['both', BOTH, []],
])(
  'two cards that name their clips alike are not mixed up: %s comes back',
  async (_case, now, missing) => {
    const { paths, offline, plug } = openPool(BOTH);
    await plug({});
    expect(offline()).toEqual([ONE, TWO]);
    await plug(now);
    expect(offline()).toEqual(missing);
    expect(paths()).toEqual([ONE, TWO]);
  },
);

test('a film that was saved with one card does not take another one in its place', async () => {
  const { offline, paths, plug, relink } = openPool({ [ONE]: 10 });
  // The path is the same, but the file lasts 25 seconds instead of 10, so the clip counts as
  // missing.
  await plug({ [ONE]: 25 });
  expect(offline()).toEqual([ONE]);
  await relink('/archive', { [ONE]: 25, '/archive/C1.MP4': 10 });
  expect([offline(), paths()]).toEqual([[], ['/archive/C1.MP4']]);
});

// The clips last 10 and 25 seconds: 25.02 is near enough to the second, 25.4 is not, and with 0
// nothing can be decided.
test.each<[string, Drives, string[]]>([
  ['the clip of that length takes it', { '/new/C1.MP4': 25.02 }, [ONE, '/new/C1.MP4']],
  ['a file of another length is nobody’s', { '/new/C1.MP4': 25.4 }, [ONE, TWO]],
  ['without its length it stays open whose it is', { '/new/C1.MP4': 0 }, [ONE, TWO]],
])('one file in the chosen folder for two missing clips: %s', async (_case, now, expected) => {
  const { pool, paths, plug, relink } = openPool(BOTH);
  await plug({});
  await relink('/new/', now);
  expect(paths()).toEqual(expected);
  // Unlike a drive that comes back, a relink that moved a clip is a step in the history; where
  // nothing moved there is none to take back.
  if (expected[1] !== TWO) pool.step('undo');
  expect(paths()).toEqual([ONE, TWO]);
});

// All lengths are 10 here, so only the folders A and B tell the cards apart. In the second case B
// is part of the chosen path itself, and the clip from A stays where it was.
test.each([
  ['/new', ['/new/A/DCIM/C1.MP4', '/new/B/DCIM/C1.MP4']],
  ['/new/B/DCIM', ['/day/A/DCIM/C1.MP4', '/new/B/DCIM/C1.MP4']],
])(
  'clips alike of two cards are told apart by their folders, looked for in %s',
  async (folder, expected) => {
    const { paths, relink, plug } = openPool({
      '/day/A/DCIM/C1.MP4': 10,
      '/day/B/DCIM/C1.MP4': 10,
    });
    await plug({});
    await relink(folder, { '/new/A/DCIM/C1.MP4': 10, '/new/B/DCIM/C1.MP4': 10 });
    expect(paths()).toEqual(expected);
  },
);
