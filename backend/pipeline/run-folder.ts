import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';

/** A new folder named after the time; runs that begin together get one each. */
export const createRunFolder = async (parent: string): Promise<string> => {
  await mkdir(parent, { recursive: true });
  for (let time = Date.now(); ; time++) {
    const folder = join(parent, `reel_${time.toString(36)}`);
    try {
      await mkdir(folder);
      return folder;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
};
