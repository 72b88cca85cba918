import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

// Only a hang fails by time: a busy machine may take long over FFmpeg or a browser.
const HANGS_MS = 300_000;

/** The tests on the real application wait a lot, the others compute: they share the processors. */
export default defineConfig({
  plugins: [react()],
  test: {
    include: ['**/*.test.{ts,tsx}'],
    exclude: ['node_modules', 'dist', 'out'],
    setupFiles: 'tests/support/patience.ts',
    testTimeout: HANGS_MS,
    hookTimeout: HANGS_MS,
    expect: { poll: { timeout: 60_000 } },
  },
});
