/*
 * Answers the routes of the documentary films: whether they can be made on this machine, and where
 * a set of preferences is stored. `open` joins these with the routes of the choices and of the
 * finished films, and passes on the `close` of the choices. No `jobs` are given here, so
 * createFilmMaker takes no maker from this kind.
 */
import { fieldsOf } from '../../requests/fields.ts';
import type { Route } from '../../requests/router.ts';
import { hasRecogniser } from '../../scans/recogniser.ts';
import type { Files } from '../../storage/files.ts';
import { newId } from '../../storage/records.ts';
import type { FilmKind } from '../film-kind.ts';
import { preferencesKey } from '../highlights/film-wishes.ts';
import { openChoices } from './choices.ts';
import { finishedFilmRoutes } from './finished-films.ts';
import { SOUND_TYPES } from './sound-types.ts';

const routesOf = (files: Files): Route[] => [
  {
    // Without words there is nothing to make such a film of.
    method: 'GET',
    path: '/documentary/availability',
    answer: async () => {
      const enabled = await hasRecogniser();
      return { enabled, types: enabled ? SOUND_TYPES : [] };
    },
  },
  {
    method: 'POST',
    path: '/documentary/preferences',
    answer: async ({ account, body }) => {
      const id = newId('preferences');
      // The id goes out only after the write has succeeded; a failed write rejects the request
      // instead.
      await files.write(preferencesKey(account, id), JSON.stringify(fieldsOf(body)));
      return { id };
    },
  },
];

export const documentary: FilmKind = {
  open: async (house) => {
    const choices = await openChoices(house);
    return {
      routes: [...routesOf(house.files), ...choices.routes, ...finishedFilmRoutes(house)],
      close: choices.close,
    };
  },
};
