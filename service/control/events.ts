import type { Route } from '../requests/router.ts';

const MOST_KEPT = 500;

/** What the application tells of its own use, kept to be looked at, the newest first. */
export const createEvents = () => {
  const kept: unknown[] = [];
  const routes: Route[] = [
    {
      method: 'POST',
      path: '/events',
      open: true,
      answer: ({ body }) => {
        kept.unshift(body);
        kept.length = Math.min(kept.length, MOST_KEPT);
        return { ok: true };
      },
    },
  ];
  return { routes, all: () => kept };
};
