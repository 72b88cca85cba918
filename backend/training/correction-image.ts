import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Application } from '../application.ts';
import { hashOf } from '../files/hash-of.ts';
import { publishFile } from '../files/publish.ts';

const IMAGE = /^data:image\/(png|jpeg|webp);base64,([A-Za-z\d+/=]+)$/;
/** In base64. */
const MOST_TEXT = 12 * 1024 * 1024;

/** Opens a picture that was attached to a request in the system's viewer. */
export const openCorrectionImage = async (
  { folders, desktop }: Application,
  data: unknown,
): Promise<void> => {
  const [, format = '', text = ''] = IMAGE.exec(String(data)) ?? [];
  if (!text || text.length > MOST_TEXT) throw new Error('Unsupported image');
  const bytes = Buffer.from(text, 'base64');
  const name = `${hashOf(bytes)}.${format === 'jpeg' ? 'jpg' : format}`;
  const file = join(folders.temp, 'tovix-attachments', name);
  // Others may use this computer's temporary folder too.
  await publishFile(file, (work) => writeFile(work, bytes, { mode: 0o600 }));
  if (await desktop.openPath(file)) throw new Error('Could not open image');
};
