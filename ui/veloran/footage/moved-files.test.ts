/*
 * Checks that a file found at another path is followed wherever a film names it, and that the
 * search for such files starts by itself. The first three tests call the model directly, or
 * through a board whose undo steps have to be rewritten as well. The last two start `follow()` on
 * a film store, with the file checks of the cloud page replaced by ones that decide by path which
 * files exist, and then wait for the store to change. They call `stop` at the end, which ends the
 * following.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { scanOf } from '../../../tests/support/film.ts';
import { openBoard } from '../../../tests/support/open-board.ts';
import { haveTagsChanged } from '../../film/model/file-tags.ts';
import { filesBesideFootage, followFiles } from '../../film/model/moved-files.ts';
import { isDupScanComplete } from '../../film/model/scan-records.ts';
import { restoreFilm } from '../../film/record.ts';
import { noteFound } from '../../media/found-folders.ts';
import { createFootage } from './footage.ts';

test('a film whose clips were found elsewhere needs neither a new scan nor a new round', () => {
  const clips = ['/card 1/C1.MP4', '/card 2/C1.MP4', '/card 2/C2.MP4'];
  // All three clips share name and tag, so the path is the one thing that tells them apart here.
  const files = clips.map((path) => ({ path, name: 'C.MP4', tag: 'party' }));
  const sections = [{ id: 'party' }];
  const film = restoreFilm({
    files,
    dupScan: scanOf(files),
    made: { ...{ songs: [], sections, speech: null }, files },
    sections,
    boardEdits: {
      brollSession: {
        ...{ batch: [], picked: [], offered: [], sourcePaths: clips },
        returnOrder: { party: clips.map((path) => `${path}@0.500`) },
      },
    },
    drafts: [{ picks: clips.map((file) => ({ file, start: 0, dur: 1 })) }],
  });
  // The second card lies where the first one was.
  const places = ['/day/C1.MP4', '/card 1/C1.MP4', '/card 1/C2.MP4'];
  // `/card 1/C1.MP4` is an old place and a new one at once: the first clip leaves it for
  // `/day/C1.MP4` and the second arrives there. Each path may be looked up only once; replacing
  // one pair after the other could carry the second clip on to `/day` as well.
  const moved = followFiles(new Map(clips.map((path, index) => [path, places[index] ?? ''])))(film);
  expect(moved.files.map(({ path }) => path)).toEqual(places);
  expect(moved.drafts[0]?.picks.map(({ file }) => file)).toEqual(places);
  expect(moved.boardEdits.brollSession?.returnOrder?.party).toEqual(
    places.map((path) => `${path}@0.500`),
  );
  expect(isDupScanComplete(moved.dupScan, moved.files)).toBe(true);
  expect(haveTagsChanged(moved)).toBe(false);
});

test('what is taken back on the board after clips were found elsewhere has them there', () => {
  const picks = (folder: string) => [{ file: `${folder}/A1.mp4`, start: 0, dur: 1 }];
  const round = {
    round: 1,
    createdAt: '',
    total: 1,
    moviePath: '/round.mp4',
    picks: picks('/old'),
  };
  const { board, film } = openBoard({ drafts: [round] });
  const footage = createFootage(
    film,
    async () => [],
    (moved) => board.amend(followFiles(moved)),
  );
  // Emptying the rounds makes a step to take back. The round then exists only in the history,
  // still with its `/old` pick, when the file moves.
  board.changeRounds(() => []);
  footage.changeFiles(film.getState().files, new Map([['/old/A1.mp4', '/new/A1.mp4']]));
  board.undo();
  expect(film.getState().drafts).toEqual([{ ...round, picks: picks('/new') }]);
});

test('where a clip lay before it was found is no file to look for', () => {
  const file = { path: '/new/A1.mp4', name: 'A1.mp4', earlierPaths: ['/old/A1.mp4'] };
  const film = restoreFilm({ files: [file], submittedFiles: [file] });
  // The file is both in the footage and among the submitted files, so its earlier path could slip
  // in through either.
  expect(filesBesideFootage(film)).not.toContain('/old/A1.mp4');
});

test('clips beside those that another film has found are found by themselves', async () => {
  openCloudPage({
    getCaptureTimes: async () => ({}),
    checkFilesExist: async (paths) => paths.map((path) => path.startsWith('/new/')),
    resolveMediaPaths: async (paths) =>
      paths.map((path) => ({ path, exists: path.startsWith('/new/') })),
    probeDurations: async (paths) => ({
      ok: true,
      durationsByPath: Object.fromEntries(paths.map((path) => [path, 3])),
    }),
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const files = [{ path: '/old/A1.mp4', name: 'A1.mp4', duration: 3 }];
  const film = createStore<FlowState>(() => restoreFilm({ files }));
  const stop = createFootage(film, async () => []).follow();
  // The film has no B1. That a neighbour went from `/old` to `/new` has to be enough to try the
  // same folder for A1.
  noteFound(new Map([['/old/B1.mp4', '/new/B1.mp4']]));
  await vi.waitFor(() => expect(film.getState().files[0]?.path).toBe('/new/A1.mp4'));
  stop();
});

test('a song that was away while the clips were found elsewhere is found once it is back', async () => {
  vi.useFakeTimers();
  // The file checks read this list at each call, so a path pushed later exists from the next check
  // on.
  const there = ['/new/A1.mp4'];
  openCloudPage({
    getCaptureTimes: async () => ({}),
    checkFilesExist: async (paths) => paths.map((path) => there.includes(path)),
    resolveMediaPaths: async (paths) =>
      paths.map((path) => ({ path, exists: there.includes(path) })),
  });
  Object.assign(window, { addEventListener() {}, removeEventListener() {} });
  const files = [{ path: '/new/A1.mp4', name: 'A1.mp4', earlierPaths: ['/old/A1.mp4'] }];
  const songs = [{ path: '/old/waltz.mp3', name: 'waltz' }];
  const film = createStore<FlowState>(() => restoreFilm({ files, songs }));
  const stop = createFootage(film, async () => []).follow();
  await vi.advanceTimersByTimeAsync(5000);
  // The clip's move already hints at `/new/waltz.mp3`, but the song keeps its old path as long as
  // no file is there.
  expect(film.getState().songs[0]?.path).toBe('/old/waltz.mp3');
  there.push('/new/waltz.mp3');
  await vi.advanceTimersByTimeAsync(5000);
  expect(film.getState().songs[0]?.path).toBe('/new/waltz.mp3');
  stop();
  vi.useRealTimers();
});
