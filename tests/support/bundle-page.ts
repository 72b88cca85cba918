import { join } from 'node:path';
import { build } from 'esbuild';
import type { Page } from 'playwright-core';

/** Puts a program of this folder, with its style sheets, into the application's own page. */
export const addToPage = async (page: Page, name: string): Promise<void> => {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, name)],
    outdir: 'unused',
    bundle: true,
    write: false,
    format: 'iife',
    jsx: 'automatic',
    loader: { '.svg': 'dataurl' },
    define: { 'process.env.NODE_ENV': '"production"' },
  });
  for (const { path, text } of outputFiles) {
    if (path.endsWith('.css')) await page.addStyleTag({ content: text });
    else await page.addScriptTag({ content: text });
  }
};
