import { desktopBridge } from '../bridge.ts';

/** Bytes of the file that lies there now; 0 where nobody can tell. */
export const sizeOf = async (path: string): Promise<number> => {
  const stats = await desktopBridge()
    ?.getFileStats(path)
    .catch(() => null);
  return stats?.size || 0;
};
