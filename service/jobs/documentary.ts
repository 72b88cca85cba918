/*
 * Answers that documentaries are not enabled, yet stores posted preferences, each set as a JSON
 * file in the folder of its account, and gives back the id that names the file.
 */
import { fieldsOf } from '../ground/fields.ts';
import type { Files } from '../ground/files.ts';
import type { Route } from '../ground/router.ts';
import { newId } from '../ground/store.ts';

export const documentaryRoutes = (files: Files): Route[] => [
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
