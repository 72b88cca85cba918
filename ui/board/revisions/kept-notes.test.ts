import { expect, test } from 'vitest';
import { memoryKeeper } from '../../../tests/support/open-board.ts';
import { keepNotes } from './kept-notes.ts';

test('typing writes no picture again, and pictures of an earlier version stay', () => {
  const keeper = memoryKeeper();
  const images = [{ name: 'a.png', data: 'data:image/png,a' }];
  keeper.keep('tovix.corrections.v1:job_1').set({ text: 'As', images, applied: 'before' });
  const notes = keepNotes(keeper, 'job_1');
  notes.set({ ...notes.get(), text: 'As here' });

  const pictures = keeper.keep('tovix.corrections.v1:job_1:pictures');
  const written = pictures.get();
  notes.set({ ...notes.get(), text: 'As here, but slower' });
  expect(pictures.get()).toBe(written);
  expect(JSON.stringify(keeper.keep('tovix.corrections.v1:job_1').get())).not.toContain('a.png');
  expect(notes.get()).toEqual({ text: 'As here, but slower', images, applied: 'before' });

  notes.set({ text: '', images: [] });
  expect(notes.get()).toEqual({ text: '', images: [] });
});
