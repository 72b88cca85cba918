import { stat } from 'node:fs/promises';

/** 0 when there is no such file. */
export const sizeOf = async (path: string): Promise<number> => {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : 0;
};
