import { defineConfig } from 'vitest/config';

/** Tests on the real, built application: few at a time, since each starts a browser. */
export default defineConfig({
  test: {
    include: ['tests/app/**/*.test.ts'],
    testTimeout: 180_000,
    hookTimeout: 120_000,
    maxWorkers: 3,
  },
});
