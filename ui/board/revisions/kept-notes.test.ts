/*
 * Checks how the notes of a film are split into records: one for the words, one for each picture.
 * A watched keeper notes the key of each record that is set through it, which shows what a change
 * costs, while the same storage can be read and filled directly without being noted.
 */
import { expect, test } from 'vitest';
import { memoryKeeper } from '../../../tests/support/open-board.ts';
import type { NotePicture } from '../../kit/notes/model/notes.ts';
import { arePending, sentNotes } from '../model/revisions.ts';
import { keepNotes } from './kept-notes.ts';

const KEY = 'tovix.corrections.v1:job_1';

const pictureOf = (name: string): NotePicture => ({
  name,
  data: `data:image/png,${name.repeat(1000)}`,
});
const [a, b, c] = [pictureOf('a.png'), pictureOf('b.png'), pictureOf('c.png')];

/** Tells which records are written. */
const openNotes = () => {
  const { keep } = memoryKeeper();
  const written: string[] = [];
  // Only `set` is wrapped. The plain `keep` is handed out as well, so a test can prepare records
  // without adding to `written`.
  const watched: typeof keep = <Value>(key: string) => {
    const kept = keep<Value>(key);
    const set = (value: Value) => {
      written.push(key.slice(KEY.length));
      kept.set(value);
    };
    return { ...kept, set };
  };
  return { keep, written, notes: keepNotes({ keep: watched }, 'job_1') };
};

test('typing writes no picture again, and pictures of an earlier version stay', () => {
  const { keep, notes, written } = openNotes();
  const refused = { text: 'As', images: [a, b] };
  // Once all of it was one record; then the pictures were, with what was refused.
  const applied = JSON.stringify(Object.values(refused));
  // Picture c must not come back: the record of pictures is spread over this one and wins with a
  // and b.
  keep(KEY).set({ text: 'As', images: [c] });
  keep(`${KEY}:pictures`).set({ images: [a, b], applied });
  expect(notes.get()).toMatchObject(refused);
  expect(arePending(notes.get())).toBe(false);

  notes.set({ ...notes.get(), text: 'As here' });
  expect(arePending(notes.get())).toBe(true);
  written.length = 0;
  notes.set({ ...notes.get(), text: 'As' });
  // The empty string is the record of words itself, since the whole key is cut off.
  expect(written).toEqual(['']);
  expect(JSON.stringify([keep(KEY).get(), keep(`${KEY}:pictures`).get()])).not.toContain(a.data);
  expect(notes.get()).toMatchObject(refused);
  expect(arePending(notes.get())).toBe(false);
});

test('of many pictures only those that changed are written, and all keep their order', async () => {
  const { keep, notes, written } = openNotes();
  notes.set({ text: '', images: [a, b] });
  written.length = 0;
  notes.set({ text: '', images: [a, b, c] });
  expect(written).toEqual([':picture:2', '']);

  // With a, b, c at places 0, 1, 2, c stays at 2 and both b share 1. The new d takes the free
  // place 0, so the places become 2, 0, 1, 1.
  const others = [c, pictureOf('d.png'), b, b];
  notes.set({ text: '', images: others });
  expect(await keepNotes({ keep }, 'job_1').load()).toEqual({ text: '', images: others });
  notes.set({ text: '', images: [] });
  expect([0, 1, 2, 3].map((place) => keep(`${KEY}:picture:${place}`).get())).toEqual(
    Array(4).fill(null),
  );
  expect(sentNotes({ text: '', images: [a] })).not.toBe(sentNotes({ text: '', images: [b] }));
});
