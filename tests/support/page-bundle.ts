/*
 * Bundles a script with Vite without writing to disk, then adds the result to pages. The entry is
 * a relative path, so it depends on the folder the tests are run from.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';

/** Builds a script of this folder for a page. */
export const buildForPage = async (name: string): Promise<{ script: string; style: string }> => {
  // A library build answers with a list, one output for each format; with one format the first is
  // all there is.
  const [built] = (await build({
    configFile: false,
    logLevel: 'warn',
    define: { 'process.env.NODE_ENV': '"production"' },
    oxc: { jsx: { runtime: 'automatic', development: false } },
    build: {
      write: false,
      lib: { entry: join('tests/support', name), formats: ['iife'], name: 'unused' },
    },
  })) as Rolldown.RolldownOutput[];
  const contentOf = (ending: string): string => {
    const file = built?.output.find(({ fileName }) => fileName.endsWith(ending));
    // Chunks hold code and assets hold a source. Without a matching file the text is empty, and an
    // empty style is not added to the page.
    return file?.type === 'chunk' ? file.code : String(file?.source ?? '');
  };
  return { script: contentOf('.js'), style: contentOf('.css') };
};

/** Answers how to put the script into a page. */
export const bundleForPage = async (name: string): Promise<(page: Page) => Promise<void>> => {
  const { script, style } = await buildForPage(name);
  return async (page) => {
    if (style) await page.addStyleTag({ content: style });
    await page.addScriptTag({ content: script });
  };
};
