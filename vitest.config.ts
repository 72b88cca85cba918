import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react()],
  test: {
    include: ['**/*.test.{ts,tsx}'],
    exclude: ['node_modules', 'dist', 'out', 'tests/app'],
    // Only a hang fails by time: a busy machine may take long over FFmpeg.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
