/*
 * Answers a page's request to make one audio file of its recorder files, and its wish to give that
 * up. The paths are checked first, then the work runs under the page and a key, by which a cancel
 * finds it. Failures come back as replies with a text to show.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { Feature } from '../channels.ts';
import { prepareRecorders } from './join-recorders.ts';
import { createPageWork } from './page-work.ts';

const joining = createPageWork();
const MOST_RECORDERS = 5;

export const SYNC_ERROR =
  'The recorder files could not be synced together. Include a camera recording that covers the change between recorder files.';

const isFileHere = (path: unknown): boolean =>
  typeof path === 'string' && isAbsolute(path) && existsSync(path);

const isUsable = (recorders: unknown, files: unknown): boolean =>
  Array.isArray(recorders) &&
  Array.isArray(files) &&
  recorders.length >= 1 &&
  recorders.length <= MOST_RECORDERS &&
  [...recorders, ...files].every(isFileHere);

export const ceremonyRecorderChannels: Feature = ({ folders }) => ({
  'ceremony-recorders-prepare': async ({ page }, input) => {
    // A missing input fails the check below, as undefined is no array. A random key is not told to
    // the page, so a page that wants to cancel has to send its own.
    const { recorders, files, key = randomUUID() } = input ?? {};
    if (!isUsable(recorders, files)) {
      const error = `Choose up to ${MOST_RECORDERS} recorder files and connect the drive with your footage.`;
      return { ok: false, error };
    }
    const outputDir = join(folders.userData, 'ceremony-recorders', randomUUID());
    try {
      const audioFile = await joining.run(page, key, (signal) =>
        prepareRecorders({ recorders, files, outputDir }, signal),
      );
      return { ok: true, audioFile };
    } catch (error) {
      console.warn('[ceremony] recorders not joined:', (error as Error).message);
      // Half-made files go with the folder; force keeps this quiet where none was made yet.
      await rm(outputDir, { recursive: true, force: true });
      return { ok: false, error: SYNC_ERROR };
    }
  },
  'ceremony-recorders-cancel': ({ page }, key) => joining.cancel(page, key),
});
