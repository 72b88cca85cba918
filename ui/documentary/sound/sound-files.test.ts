/*
 * Checks how chosen recordings and songs are kept and removed, with a store in memory and a queue
 * of prepared answers in place of the file dialog.
 */
import { expect, test, vi } from 'vitest';
import { mapStorage } from '../../../tests/support/map-storage.ts';

// An empty object replaces the project storage before the modules under test are imported.
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({ tovixProjectStorage: {} }));

const { createDocumentaryStateStore } = await import('../project-state.ts');
const { createSoundFiles } = await import('./sound-files.ts');

/** Each choice of files is what the dialog answers next. */
const open = (...choices: string[][]) => {
  const store = createDocumentaryStateStore(null, mapStorage(new Map()));
  const choose = async () => choices.shift() ?? [];
  const told: string[][] = [];
  const onRecorders = (paths: string[]) => told.push(paths);
  return { store, told, files: createSoundFiles('film', { store, choose, onRecorders }) };
};

// The second choice repeats '3', adds '5' as the fifth and leaves no room for '6'. The empty third
// choice is not told to the listener, so the removal is the next entry after the five.
test('five recordings are kept, each once, in the order they came', async () => {
  const { store, told, files } = open(['1', '2', '3', '4'], ['3', '5', '6'], []);
  await files.addRecorders();
  await files.addRecorders();
  const five = ['1', '2', '3', '4', '5'];
  expect(files.state.getState().recorders).toEqual(five);
  await files.addRecorders();
  files.removeRecorder('2');
  const reopened = createSoundFiles('film', { store });
  expect(reopened.state.getState().recorders).toEqual(['1', '3', '4', '5']);
  expect(told.slice(1)).toEqual([five, ['1', '3', '4', '5']]);
});

// The second choice is empty, as when the user gives up, and must leave '/a.mp3' in place.
test('the first of several songs is taken, until it is removed', async () => {
  const { store, files } = open(['/a.mp3', '/b.mp3'], []);
  await files.chooseMusic();
  await files.chooseMusic();
  expect(store.getItem('film:music')).toBe('/a.mp3');
  files.removeMusic();
  expect(store.getItem('film:music')).toBeNull();
  expect(files.state.getState().music).toBe('');
});
