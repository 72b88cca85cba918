/*
 * Builds two HTML pages as separate entries, with React.
 */
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/**
 * A page left out of `input` is not built.
 */
export default defineConfig({
  plugins: [react()],
  build: {
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    rolldownOptions: { input: { index: 'index.html', studio: 'studio.html' } },
  },
});
