import { availableParallelism } from 'node:os';
import react from '@vitejs/plugin-react';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';

const PAGES = '{common,studio,ui}/**/*.test.{ts,tsx}';
const APPLICATION = 'tests/{app,roaming}/**/*.test.ts';
const SPEED = 'tests/speed/**/*.test.ts';
const SET_UP = 'tests/support/set-up.ts';

/** Where a test lies tells of which kind it is. */
const KINDS: TestProjectInlineConfiguration['test'][] = [
  // The real application, driven through its window.
  { name: 'application', include: [APPLICATION] },
  // Rules and stores.
  { name: 'pages', include: [PAGES], setupFiles: [SET_UP, 'tests/support/end-waits.ts'] },
  // All others start programs and servers.
  {
    name: 'programs',
    include: ['**/*.test.{ts,tsx}'],
    exclude: ['{node_modules,dist,out}/**', PAGES, APPLICATION, SPEED],
  },
  // How long the page is held up: measured last, when nothing else is at work.
  { name: 'speed', include: [SPEED], sequence: { groupOrder: 1 }, maxWorkers: '50%' },
];

export default defineConfig({
  plugins: [react()],
  test: {
    globalSetup: 'tests/support/light-ffmpeg.ts',
    setupFiles: SET_UP,
    // More of them only take the processors from each other's programs.
    maxWorkers: availableParallelism(),
    // To start one and load its packages takes longer than many a file's tests: files share them.
    isolate: false,
    projects: KINDS.map((test) => ({ extends: true, test })),
  },
});
