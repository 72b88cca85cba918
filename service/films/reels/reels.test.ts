/*
 * Tests reels at two levels. The first tests send colour clips through a whole test service and
 * look at the finished film or the refusal, while the later ones call the template reader and the
 * framing directly. All share one service, opened before the tests and ended after them, and write
 * their files into its data folder.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { probeMedia } from '../../../backend/tools/probe-media.ts';
import { makeColourClips, readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { FACE, HEIGHT, paint, WIDTH } from '../../../tests/support/painted-face.ts';
import { generateFilm, openTestHouse, type TestHouse } from '../../test-client.ts';
import { createFraming } from './framing.ts';
import { readTemplate } from './template.ts';

let house: TestHouse;
let token: string;
beforeAll(async () => {
  // Keeps logged errors out of the test output, as some tests make jobs fail on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  house = await openTestHouse();
  token = await house.signIn('ada@example.com');
});
afterAll(() => house.end());

const order = (reelTemplateId: string) => ({ mode: 'reel', reelTemplateId });

test('a reel fills an upright picture with all clips, in time with its template', async () => {
  const clips = await makeColourClips(house.dataFolder, 3, { seconds: 6, size: '160x90' });
  const done = await generateFilm(house, token, clips, order('party'));
  expect(done).toMatchObject({ status: 'done', errorMessage: null });
  const film = join(house.dataFolder, 'reel.mp4');
  await writeFile(film, Buffer.from(await (await fetch(done.resultUrl)).arrayBuffer()));
  const { streams } = await probeMedia(film, ['-show_streams']);
  expect(streams).toMatchObject([{ width: 540, height: 960 }, { codec_type: 'audio' }]);

  const shots = await readColourShots(film);
  const { slots } = await readTemplate('party');
  // Slot starts as frame numbers at 25 frames a second, so a slot at 1.5 seconds would change at
  // frame 38. Each shot seen in the film must begin on one of them.
  const changes = slots.map(({ start }) => Math.round(start * 25));
  for (const { from } of shots) expect(changes).toContain(from);
  expect(shots.at(-1)?.to).toBe(Math.round((slots.at(-1)?.end ?? 0) * 25));
  // Three different clips must show up, so a film that repeats one or two of them fails here.
  expect(new Set(shots.map(({ clip }) => clip)).size).toBe(3);
});

test('what cannot become a reel is refused in words', async () => {
  const clips = await makeColourClips(house.dataFolder, 3, { seconds: 1, size: '160x90' });
  const short = await generateFilm(house, token, clips, order('party'));
  expect(short.errorMessage).toContain('long enough');
  // An id that climbs out of the template folder must get the same answer as an unknown one.
  const unknown = await generateFilm(house, token, clips, order('../party'));
  expect(unknown.errorMessage).toContain('template is not known');
});

test('a broken template is told, and keeps no other from serving', async () => {
  const packs = join(house.dataFolder, 'packs');
  // The closing brace is cut off and end is put in its place, so an empty end leaves JSON that
  // cannot be parsed.
  const addPack = async (template_id: string, audio: string, end = '}') => {
    await mkdir(join(packs, template_id), { recursive: true });
    const template = { template_id, audio, duration_seconds: 2, slots: [{ start_seconds: 0 }] };
    const text = JSON.stringify(template).slice(0, -1) + end;
    await writeFile(join(packs, template_id, 'template.json'), text);
  };
  await addPack('cut-off', 'template.json', '');
  // This template parses well, but the audio it names does not exist in its folder.
  await addPack('silent', 'gone.m4a');
  // The audio only has to be a file that exists, so the template names itself and no music is
  // needed.
  await addPack('whole', 'template.json');
  // A slot without an end of its own lasts until the next one or, as here, until the 2 seconds of
  // the template are over.
  expect((await readTemplate('whole', packs)).slots).toMatchObject([{ start: 0, end: 2 }]);
  await expect(readTemplate('silent', packs)).rejects.toThrow('broken');
});

test('people stay in the picture of a clip that was filmed upright', async () => {
  const face = paint(FACE, 30);
  const picture = join(house.dataFolder, 'face.pgm');
  // A PGM picture is a short text header followed by the raw grey bytes.
  await writeFile(picture, Buffer.concat([Buffer.from(`P5 ${WIDTH} ${HEIGHT} 255\n`), face]));
  const shift = 60;
  const still = ['-loop', '1', '-t', '2', '-i', picture, '-pix_fmt', 'yuv420p'];
  // Grey is added at the left and the same width is cropped off at the right, which moves the face
  // 60 pixels to the right without changing the size of the picture.
  const moved = `pad=iw+${shift}:ih:${shift}:0:gray,crop=${WIDTH}:ih:0:0`;
  const turned = await makeMedia(
    house.dataFolder,
    'face.mp4',
    ...still,
    '-vf',
    `${moved},transpose=2`,
  );
  const frame = createFraming(new AbortController().signal);
  // The clip was turned a quarter counterclockwise by transpose=2, so 90 degrees clockwise sets it
  // upright again.
  const framing = await frame({ path: turned, from: 0, to: 2 }, 90);
  expect(framing.rotation).toBe(90);
  // The centre is a share of the width, hence the shift divided by WIDTH. One digit of precision
  // allows a difference of up to 0.05.
  expect(framing.centre).toBeCloseTo(0.5 + shift / WIDTH, 1);
});
