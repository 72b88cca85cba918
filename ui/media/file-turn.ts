import { desktopBridge } from '../bridge.ts';

/** By how many degrees to the right a clip's file itself asks to be turned, as its camera was held. */
export const fileTurn = async (file: string): Promise<number> => {
  const found = await desktopBridge()
    ?.probeRotations([file])
    .catch(() => null);
  return found?.rotTags[file] ?? 0;
};
