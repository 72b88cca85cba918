import type { UserPromise } from './engine.ts';

/** What every product promises, after everything that is done. */
export const promisesOfAll: UserPromise[] = [
  {
    promise: 'Nothing goes wrong',
    check: async ({ desk }) => {
      const errors = desk.errors();
      if (errors.length > 0) throw new Error(errors.join('\n'));
      if (await desk.page.getByText('Something went wrong').first().isVisible())
        throw new Error('The window says: Something went wrong');
    },
  },
];
