import { expect, test } from 'vitest';
import { createWorkingFilms } from '../../backend/projects/working-films.ts';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import { restoreFilm } from './record.ts';
import { createFilmChanges, filmToJson } from './saved-film.ts';

test('told by its changes, a film is stored as it is, and one clip of many is told alone', () => {
  const changes = createFilmChanges();
  const films = createWorkingFilms();
  const clips = Array.from({ length: 200 }, (_, start_in_file) => ({
    ...{ file: '/day/long.mp4', name: 'long.mp4', start_in_file, duration: 2 },
  }));
  const session = { batch: clips, picked: [], offered: [], sourcePaths: [] };
  const film = restoreFilm({ boardEdits: { brollSession: session, shotSpeeds: { a: 1 } } });
  const steps: BoardEdits[] = [
    film.boardEdits,
    { ...film.boardEdits, brollSession: { ...session, picked: clips.slice(5, 6) } },
    { brollSession: { ...session, batch: clips.slice(1) }, shotSpeeds: { b: 0.5 } },
    { order: ['a'], shotSpeeds: undefined },
    {},
  ];
  const sizes = steps.map((boardEdits, step) => {
    const now = { ...film, boardEdits };
    const told = changes.take(now);
    films.change('film', told, step === 0);
    expect(JSON.parse(films.read('film') ?? '')).toEqual(JSON.parse(filmToJson(now)));
    return JSON.stringify(told).length;
  });
  expect(sizes[1]).toBeLessThan(300);
});
