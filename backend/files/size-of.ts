import { lookAtFile } from '../tools/drive-lines.ts';

/** 0 when there is no such file. */
export const sizeOf = async (path: string): Promise<number> => {
  const found = await lookAtFile(path).catch(() => null);
  return found?.isFile() ? found.size : 0;
};
