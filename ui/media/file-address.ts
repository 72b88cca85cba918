import type { DesktopBridge } from '../../common/bridge/table.ts';
import { desktopBridge } from '../bridge.ts';

/**
 * The end of a file's address, and of its poster's. It tells apart the clips that lay at one path:
 * cameras begin their names anew on an emptied card. Null for a clip that is away.
 */
export const clipVersion = async (
  bridge: Partial<Pick<DesktopBridge, 'statFile'>> | undefined,
  path: string,
): Promise<string | null> => {
  const stamp = await bridge?.statFile?.(path).catch(() => null);
  return stamp ? `?${stamp.size}-${stamp.mtimeMs}` : null;
};

/**
 * Where a page plays a file. It changes with the file: for minutes a page would go on showing what it has
 * read of another one that lay there.
 */
export const fileAddress = async (path: string): Promise<string | null> => {
  const bridge = desktopBridge();
  const [url, version] = await Promise.all([
    bridge?.pathToFileUrl(path).catch(() => null),
    clipVersion(bridge, path),
  ]);
  return url ? `${url}${version ?? ''}` : null;
};
