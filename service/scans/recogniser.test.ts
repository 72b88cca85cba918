/*
 * Puts a shell script in the place of pocketsphinx_batch on the PATH and checks that recognise
 * keeps the words of a finished portion when its patience ends during the next.
 */
import { existsSync } from 'node:fs';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { recognise } from './recogniser.ts';

/** Hears a word in the first portion, and then takes for ever. */
const SLOW = `#!/bin/sh
while [ "$1" != -ctm ]; do shift; done
[ -e "$HEARD" ] && touch "$HEARD.more" && exec sleep 600
echo '0 1 2 0.5 yes 0.9' > "$2"
touch "$HEARD"
`;

test('what a slow recogniser has heard counts once its time is over', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tovix-heard-'));
  await writeFile(join(folder, 'pocketsphinx_batch'), SLOW, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.stubEnv('HEARD', join(folder, 'heard'));
  const [over, never] = [new AbortController(), new AbortController()];
  const spans = [
    { start: 10, end: 260 },
    { start: 300, end: 600 },
  ];
  const hearing = recognise(join(folder, 'samples'), spans, {
    signal: never.signal,
    patience: over.signal,
  });
  // The second file appears only when the script is started again after writing its word, so the
  // abort falls into the portion that sleeps.
  await vi.waitUntil(() => existsSync(join(folder, 'heard.more')));
  over.abort();
  // The script tells a start of 2 and a length of 0.5 within the span that begins at 10: 10 + 2 =
  // 12, to 12.5.
  const words = [{ text: 'yes', start: 12, end: 12.5, sureness: 0.9 }];
  expect(await hearing).toEqual({ words, isWhole: false });
  vi.unstubAllEnvs();
  removeFolder(folder);
});
