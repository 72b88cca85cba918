import { expect, test } from 'vitest';
import { scanOf } from '../../../tests/support/film.ts';
import { openBoard } from '../../../tests/support/open-board.ts';
import { fileTagMap, tagsChangedSince } from '../../film/model/file-tags.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import { isDupScanComplete } from '../../film/model/scan-records.ts';
import { restoreFilm } from '../../film/record.ts';
import { createFootage } from './footage.ts';

test('a film whose clips were found elsewhere needs neither a new scan nor a new round', () => {
  const clips = ['/card 1/C1.MP4', '/card 2/C1.MP4', '/card 2/C2.MP4'];
  const files = clips.map((path) => ({ path, name: 'C.MP4', tag: 'party' }));
  const film = restoreFilm({
    files,
    dupScan: scanOf(files),
    boardAssignmentSnapshot: fileTagMap(files),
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
  const moved = followFiles(new Map(clips.map((path, index) => [path, places[index] ?? ''])))(film);
  expect(moved.files.map(({ path }) => path)).toEqual(places);
  expect(moved.drafts[0]?.picks.map(({ file }) => file)).toEqual(places);
  expect(moved.boardEdits.brollSession?.returnOrder?.party).toEqual(
    places.map((path) => `${path}@0.500`),
  );
  expect(isDupScanComplete(moved.dupScan, moved.files)).toBe(true);
  expect(tagsChangedSince(moved, moved.boardAssignmentSnapshot)).toBe(false);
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
  board.changeRounds(() => []);
  footage.changeFiles(film.getState().files, new Map([['/old/A1.mp4', '/new/A1.mp4']]));
  board.undo();
  expect(film.getState().drafts).toEqual([{ ...round, picks: picks('/new') }]);
});
