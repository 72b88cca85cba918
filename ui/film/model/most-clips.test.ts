/*
 * Runs bestClips on 1600 clips, 60 of one section and 1540 of another, where every second clip is
 * recommended and so worth 2 instead of 1. Ranks are dealt section by section, so the small one
 * keeps its 60 and the large one fills the other 440 places.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import { bestClips, MOST_CLIPS } from './most-clips.ts';

/** By its user, though the scan does not recommend the clip. */
const MARKED = 1001;

test('the best clips of a large wedding are from all its sections and hours', () => {
  const files = Array.from({ length: 1600 }, (_, place): FootageFile => {
    const tag = place < 60 ? 'ceremony' : 'party';
    const moments = place === MARKED ? [10] : undefined;
    return { path: `/${place}.mp4`, name: `${place}.mp4`, duration: 5, tag, moments };
  });
  const units = files.map(({ path }, place) => ({
    ...{ id: place + 1, file: path, start: 0, end: 5, whole_file: true, section: '' },
    ...{ potential: 1, recommend: place % 2 === 0 },
  }));
  const best = bestClips(files, { version: 1, units, groups: [] });
  expect(best.size).toBe(MOST_CLIPS);
  const places = [...files.keys()].filter((place) => best.has(files[place] as FootageFile));
  // The small section keeps all it has.
  expect(places.filter((place) => place < 60)).toHaveLength(60);
  const party = places.filter((place) => place >= 60);
  // 770 recommended party clips compete for 440 places, so an odd place gets in only by its marked
  // moments.
  expect(party.filter((place) => place % 2 === 1)).toEqual([MARKED]);
  const gaps = party.map((place, index) => place - (party[index - 1] ?? 60));
  expect(Math.max(...gaps)).toBeLessThan(20);
});
