/*
 * Searches the pages' source text for each channel's method name and demands that the channels
 * without a hit are exactly those marked `isUncalled`, so a missing or stale mark fails.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { channelNames, channelOf, methodName } from './table.ts';

/** What runs in pages, without their tests. */
const pageSources = (): string =>
  ['ui', 'studio']
    .map((folder) => join(import.meta.dirname, '../..', folder))
    .flatMap((folder) =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' })
        .filter((name) => /(?<!\.test)\.tsx?$/.test(name))
        .map((name) => readFileSync(join(folder, name), 'utf8')),
    )
    .join('\n');

test('the channels that no page calls are marked so, and no others', () => {
  const sources = pageSources();
  // "bridge.openFile(path)", or by its name: "bridge[to](path)" with "to: 'openFile'".
  const isCalled = (method: string | null) =>
    method !== null && new RegExp(`[.'"]${method}\\b`).test(sources);
  // A channel whose method name is null counts as uncalled, so it needs the mark too.
  const uncalled = channelNames.filter((name) => !isCalled(methodName(name)));
  // Both lists filter `channelNames`, so their order agrees and only membership can differ.
  expect(channelNames.filter((name) => channelOf(name).isUncalled)).toEqual(uncalled);
});
