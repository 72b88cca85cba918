/*
 * Checks which of the files that are away missedFiles reports, before and after the film's file
 * list is emptied on one open board.
 */
import { expect, test } from 'vitest';
import { openBoard } from '../../../tests/support/open-board.ts';
import { missedFiles } from './missed-files.ts';

test('clips that were taken out of the footage are missed only where the film shows them', () => {
  const { board, film } = openBoard();
  const { files, made } = film.getState();
  const bad = { path: '/day/bad.mp4', name: 'bad.mp4' };
  film.setState({ files: [bad], made: made && { ...made, files: [...files, bad] } });
  const away = new Set(['/day/A1.mp4', '/day/bad.mp4', '/recorder.wav']);
  const missed = () => missedFiles(away, film.getState(), board.shown.getState());
  expect(missed()).toEqual([...away]);
  // bad.mp4 is now known only from the made film's files, so it drops out.
  film.setState({ files: [] });
  expect(missed()).toEqual(['/day/A1.mp4', '/recorder.wav']);
});
