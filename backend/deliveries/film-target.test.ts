/*
 * Checks where a film goes for what its user typed, and which places are refused. Real files, a
 * hard link and a linked folder stand in one test folder, and the save dialog is replaced by a
 * fixed answer.
 */
import { linkSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testApplication } from '../../tests/support/application.ts';
import { askForFilm } from './film-target.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

const card = join(folder, 'card');
mkdirSync(card);
const recording = join(card, 'C0001.MP4');
writeFileSync(recording, 'the ceremony');
linkSync(recording, join(folder, 'linked.mp4'));
symlinkSync(card, join(folder, 'other way'));
writeFileSync(join(folder, 'Earlier.mp4'), 'a film of before');

// A null means refusal: all three paths lead to the recording. `Earlier` becomes `Earlier.mp4`,
// which is taken, hence the (2); `.2024` is no ending of a film, so `.mp4` is added.
test.each([
  { chosen: 'card/C0001.MP4', saved: null },
  { chosen: 'linked.mp4', saved: null },
  { chosen: 'other way/C0001.MP4', saved: null },
  { chosen: 'Earlier.mp4', saved: 'Earlier.mp4' },
  // Nobody was asked whether the film of before may go.
  { chosen: 'Earlier', saved: 'Earlier (2).mp4' },
  { chosen: '15.06.2024', saved: '15.06.2024.mp4' },
])('a film for “$chosen” goes to $saved', async ({ chosen, saved }) => {
  app.dialogs.save = async () => join(folder, chosen);
  const filter = { name: 'Video', extensions: ['mp4'] };
  // The missing source has nothing to compare and must not keep the recording from being
  // recognised.
  const sources = [join(card, 'gone.mp4'), recording];
  const asked = askForFilm(app, { filter, sources });
  if (saved) expect(await asked).toBe(join(folder, saved));
  else await expect(asked).rejects.toThrow('is part of this film. Choose another name.');
});

test.runIf(process.platform === 'linux')(
  'a folder that takes no files is refused before a film is made for it',
  async () => {
    // Linux lets nobody create files in /sys, not even root.
    app.dialogs.save = async () => '/sys/Film.mp4';
    const asked = askForFilm(app, {
      filter: { name: 'Video', extensions: ['mp4'] },
      sources: [],
    });
    await expect(asked).rejects.toThrow('Nothing can be written to that folder.');
  },
);
