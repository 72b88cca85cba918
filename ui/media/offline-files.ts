import { desktopBridge } from '../bridge.ts';

const LOOK_EVERY_MS = 3000;

type OfflineFiles = ReadonlySet<string>;

/** Tells which of the files are away whenever others are than those `told`, until it is stopped. */
export const watchOfflineFiles = (
  paths: () => string[],
  onOffline: (offline: OfflineFiles) => void,
  told: OfflineFiles = new Set(),
): (() => void) => {
  let known = [...told].join('\n');
  let isLooking = false;
  let isStopped = false;

  const look = async (): Promise<void> => {
    if (isLooking) return;
    isLooking = true;
    const asked = [...new Set(paths())].filter(Boolean);
    const exist = await desktopBridge()
      ?.checkFilesExist(asked)
      .catch(() => null);
    isLooking = false;
    if (isStopped || exist?.length !== asked.length) return;
    const offline = asked.filter((_path, index) => !exist[index]);
    if (offline.join('\n') === known) return;
    known = offline.join('\n');
    onOffline(new Set(offline));
  };

  void look();
  const timer = setInterval(look, LOOK_EVERY_MS);
  window.addEventListener('focus', look);
  return () => {
    isStopped = true;
    clearInterval(timer);
    window.removeEventListener('focus', look);
  };
};
