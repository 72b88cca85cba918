/*
 * Has FFmpeg draw three short clips, measures them with the real `watch`, and checks which ones
 * `viewsAlike` puts under one name.
 */
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { viewsAlike } from './job-footage.ts';
import { watch } from './watching.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tovix-footage-'));
});
afterAll(() => removeFolder(folder));

test('the same view from two cameras is known by its picture', async () => {
  const { signal } = new AbortController();
  const film = async (file: string, ground: string, box: string) => {
    const view = `color=${ground}:size=160x90:rate=25,drawbox=${box}:color=white:thickness=fill`;
    return {
      file,
      watched: await watch(
        await makeMedia(folder, file, '-f', 'lavfi', '-t', '2', '-i', view),
        signal,
      ),
    };
  };
  // The third clip repeats the first on a darker ground, its box 2 pixels right and 1 down:
  // neither may make it another view.
  const seen = [
    await film('arch.mp4', 'gray', 'x=20:y=10:w=40:h=60'),
    await film('table.mp4', 'gray', 'x=90:y=50:w=60:h=30'),
    await film('arch-darker.mp4', 'black', 'x=22:y=11:w=40:h=60'),
  ];
  expect([...viewsAlike(seen).values()]).toEqual(['arch.mp4', 'table.mp4', 'arch.mp4']);
  // Only the third clip was scanned; the first takes over its group by likeness, while the table,
  // like neither, keeps its own file name.
  const scanned = new Map([['arch-darker.mp4', 'group 0']]);
  expect([...viewsAlike(seen, scanned).values()]).toEqual(['group 0', 'table.mp4', 'group 0']);
});
