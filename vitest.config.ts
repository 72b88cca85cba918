import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const tests = (folders: string) => `${folders}/**/*.test.{ts,tsx}`;

const PAGES = tests('{common,studio,ui}');
const APPLICATION = tests('tests/app');
const SPEED = tests('tests/speed');

/** What a test is like is told by where it lies. */
export default defineConfig({
  plugins: [react()],
  test: {
    setupFiles: 'tests/support/set-up.ts',
    projects: [
      // The real application in its window: these wait a lot, and share the processors with the others.
      { extends: true, test: { name: 'application', include: [APPLICATION] } },
      // Rules and stores: a start of a worker would take longer than what they compute.
      { extends: true, test: { name: 'pages', include: [PAGES], isolate: false } },
      // All others start programs and servers, each file in a worker of its own.
      {
        extends: true,
        test: {
          name: 'programs',
          include: [tests('.')],
          exclude: ['{node_modules,dist,out}/**', PAGES, APPLICATION, SPEED],
        },
      },
      // How long the page is held up: after all others, since their work would be measured as well.
      {
        extends: true,
        test: { name: 'speed', include: [SPEED], maxWorkers: 2, sequence: { groupOrder: 1 } },
      },
    ],
  },
});
