/*
 * Writes a playlist under the name of a clip and asks for a proxy, a poster and a sound scan of
 * it, each of which must answer as for a file without usable content.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../tests/support/media.ts';
import { proxyChannels } from '../cloud/proxy-channels.ts';
import { posterChannels } from '../media/posters.ts';
import { soundScanChannels } from '../scans/sound-scan.ts';

const app = testApplication();
afterAll(app.remove);

let film: string;
beforeAll(async () => {
  film = await makeMedia(app.folders.application, 'film.ts', ...tone(1), ...video(1));
});

// The table is built before `beforeAll` makes the film, so a function hands over its path. Without
// `#EXT-X-ENDLIST` a playlist counts as live, and a reader would wait for more.
test.each([
  ['a film of this computer', () => film, '#EXT-X-ENDLIST'],
  ['a broadcast that never begins', () => '/gone.ts', ''],
])('a playlist in place of a clip does not bring in %s', async (_what, named, end) => {
  const filePath = join(app.folders.application, 'C0001.MP4');
  const head = '#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n';
  writeFileSync(filePath, `${head}${named()}\n${end}\n`);
  expect(await callerOf(app, proxyChannels)('make-proxy', { filePath })).toMatchObject({
    code: 'source_unreadable',
  });
  const poster = { filePath, clipId: 'c', at: 0, rotation: null };
  expect(await callerOf(app, posterChannels)('generate-poster', poster)).toBeNull();
  const files = [{ path: filePath, name: 'C0001.MP4' }];
  // The film has a tone, so any sound found here would be the film's.
  expect(await callerOf(app, soundScanChannels)('audio-scan-prepare', { files })).toMatchObject({
    noAudio: true,
  });
});
