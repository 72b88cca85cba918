/*
 * Opens the Studio on a film of 1000 short clips and measures one long editing gesture: select,
 * trim, move, zoom, scroll and return to the start. The list of clips is written into the stage's
 * folder first, because the Studio is opened with that folder as its output.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { type RunningApplication, type Stage, setStage } from '../app/harness.ts';
import { openStudio } from '../support/open-studio.ts';
import { ownPageTask } from '../support/page-tasks.ts';
import { drag, middleOf } from '../support/song-page.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
});
afterAll(() => stage.remove());

test('a film of a thousand clips is trimmed, moved and zoomed without holding up the Studio', async () => {
  const clips = await makeColourClips(stage.folder, 4, { seconds: 3 });
  // Four files and five lengths from 1 to about 2.33 seconds take turns, all within the 3 seconds
  // of a clip.
  const rows = Array.from({ length: 1000 }, (_, place) => ({
    ...{ file: clips[place % clips.length], start_in_file: 0, duration: 1 + (place % 5) / 3 },
  }));
  writeFileSync(join(stage.folder, 'selected_clips.json'), JSON.stringify(rows));
  const studio = await openStudio(stage, app.page, { outputDir: stage.folder });
  const [x, y] = await middleOf(studio, '.studio-clip:nth-child(12)');
  const edit = async () => {
    await studio.mouse.click(x, y);
    // Found only after the click, since the handle is looked for in the selected clip.
    await drag(studio, await middleOf(studio, '[data-selected="true"] > i:last-child'), -30);
    await drag(studio, [x, y], 300);
    await studio.keyboard.down('Control');
    // With Control held the wheel turns 12 steps one way and 12 back, so the two add up to
    // nothing. The same wheel without Control follows.
    for (const turn of [1, -1])
      for (let step = 0; step < 12; step++) await studio.mouse.wheel(0, 80 * turn);
    await studio.keyboard.up('Control');
    for (let step = 0; step < 12; step++) await studio.mouse.wheel(0, 300);
    await studio.keyboard.press('Home');
  };
  expect(await ownPageTask(studio, edit)).toBeLessThan(50);
});
