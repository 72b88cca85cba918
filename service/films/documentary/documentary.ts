import { fieldsOf } from '../../requests/fields.ts';
import type { Route } from '../../requests/router.ts';
import type { Files } from '../../storage/files.ts';
import { newId } from '../../storage/records.ts';
import type { FilmKind } from '../film-kind.ts';

const routesOf = (files: Files): Route[] => [
  {
    method: 'GET',
    path: '/documentary/availability',
    answer: () => ({ enabled: false, types: [] }),
  },
  {
    method: 'POST',
    path: '/documentary/preferences',
    answer: async ({ account, body }) => {
      const id = newId('preferences');
      await files.write(`preferences/${account}/${id}.json`, JSON.stringify(fieldsOf(body)));
      return { id };
    },
  },
];

export const documentary: FilmKind = { open: ({ files }) => ({ routes: routesOf(files) }) };
