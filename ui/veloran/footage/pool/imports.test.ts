/*
 * Runs imports on a real pool over a stubbed bridge: folders come from a fixed table, files last 7
 * seconds, and posters are answered with a fallback. The cases cover which files are kept and in
 * what order, how tags come along, and when progress is shown. The last one runs on fake timers
 * and swaps the bridge for a slow one midway.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../../../tests/support/cloud-page.ts';
import { pause } from '../../../shared/pause.ts';
import { createPool } from './pool.ts';
import type { FootagePoolProps } from './props.ts';

afterEach(() => vi.unstubAllGlobals());

/** Folders with what is in them; a name without an ending is a folder. */
const FOLDERS: Record<string, string[]> = {
  '/day': ['card', 'C10.MP4', 'C2.MP4', '._C2.MP4'],
  '/day/card': ['C1.MP4', '00001.MTS', 'notes.txt'],
};

const openPool = (props: Partial<FootagePoolProps> = {}) => {
  openCloudPage({
    listDirectory: async (folder) =>
      (FOLDERS[folder] ?? []).map((name) => {
        const path = `${folder}/${name}`;
        // A path that is itself a key of the table is a folder, so /day/card is searched and
        // /day/C2.MP4 is a file.
        return { name, path, isDirectory: path in FOLDERS };
      }),
    probeDurations: async (paths) => ({
      ok: true,
      durationsByPath: Object.fromEntries(paths.map((path) => [path, 7])),
    }),
    generatePostersBatch: async () => ({ useFallback: true }),
  });
  const pool = createPool({ files: [], ...props }, { read: () => [], write: () => {} });
  return { pool, names: () => pool.clips.getState().map(({ name }) => name) };
};

test('a folder brings its visible videos in one step', async () => {
  const onFilesImported = vi.fn();
  const { pool, names } = openPool({ onFilesImported });
  // C2 comes both from the folder and by itself, and must end up in the pool once; the song is no
  // video and is dropped.
  await pool.importFoldersAndFiles(['/day'], ['/day/C2.MP4', '/song.mp3']);
  expect(names()).toEqual(['00001.MTS', 'C1.MP4', 'C2.MP4', 'C10.MP4']);
  expect(pool.clips.getState().every(({ duration }) => duration === 7)).toBe(true);
  // All of these are known by now, so the host hears nothing more and a single undo still empties
  // the pool.
  await pool.importFoldersAndFiles(['/day'], []);
  expect(onFilesImported).toHaveBeenCalledTimes(1);
  expect(pool.step('undo')).toBe(true);
  expect(names()).toEqual([]);
});

test('new clips leave an order that was made by hand alone, and bring remembered tags', async () => {
  const { pool, names } = openPool({
    files: ['C9', 'C3'].map((name) => ({ path: `/${name}`, name })),
    transformImportedFiles: (files) => files.map((file) => ({ ...file, tag: 'party' })),
  });
  await pool.importFoldersAndFiles([], ['/day/C10.MP4', '/day/C2.MP4']);
  // C9 before C3 is not sorted by name, so the new ones go to the end, sorted among themselves
  // with 2 before 10.
  expect(names()).toEqual(['C9', 'C3', 'C2.MP4', 'C10.MP4']);
  expect(pool.clips.getState()[2]).toMatchObject({ tag: 'party' });
  expect(pool.clips.getState()[2]).not.toHaveProperty('tagTouched');
});

test('only an import that takes a while shows how far it is', async () => {
  vi.useFakeTimers();
  const onLoadingChange = vi.fn();
  const { pool } = openPool({ onLoadingChange });
  await pool.importFoldersAndFiles([], ['/a.mp4']);
  // No time passes on the fake clock, so the import ends before its 400 ms are up and its timer is
  // cleared.
  expect(onLoadingChange).not.toHaveBeenCalled();

  openCloudPage({
    probeDurations: async () => {
      await pause(1000);
      return { ok: true, durationsByPath: {} };
    },
    generatePostersBatch: async () => ({ useFallback: true }),
  });
  const importing = pool.importFoldersAndFiles([], ['/b.mp4', '/c.mp4']);
  await vi.advanceTimersByTimeAsync(450);
  // 450 ms is past the delay of 400, but the lengths come only at 1000.
  expect(pool.state.getState().progress).toEqual({ total: 2, loaded: 0 });
  await vi.advanceTimersByTimeAsync(600);
  await importing;
  expect(pool.state.getState().progress).toBeNull();
  expect(onLoadingChange.mock.calls).toEqual([[true], [false]]);

  const first = pool.importFoldersAndFiles([], ['/d.mp4']);
  await vi.advanceTimersByTimeAsync(500);
  const second = pool.importFoldersAndFiles([], ['/e.mp4']);
  await vi.advanceTimersByTimeAsync(500);
  await first;
  // At 1000 ms the first is through, while the second, begun at 500, has been shown since 900. Its
  // one file is what is left, and the host is not told yet that loading is over.
  expect(pool.state.getState().progress).toEqual({ total: 1, loaded: 0 });
  expect(onLoadingChange).toHaveBeenLastCalledWith(true);
  await vi.advanceTimersByTimeAsync(500);
  await second;
  expect(onLoadingChange).toHaveBeenLastCalledWith(false);
  vi.useRealTimers();
});
