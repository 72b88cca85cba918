import { setTimeout as pause } from 'node:timers/promises';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import type { Caller, Page } from '../../shell/types.ts';
import type { Application } from '../application.ts';

/** After that the page shows the sign-in screen rather than nothing. */
const PATIENCE_MS = 3000;

type Parts = Pick<Application, 'credentials' | 'safeStorage' | 'mainWindow'>;

/**
 * Gives pages the stored sign-in. Where the system asks for a password before it opens, a page may
 * have to show the sign-in screen first: it starts afresh once the sign-in can be read, unless
 * somebody signed in meanwhile.
 */
export const createStoredSignIn = (
  { credentials, safeStorage, mainWindow }: Parts,
  patienceMs = PATIENCE_MS,
) => {
  let waiting: Page | null = null;

  const load = async ({ page, address }: Caller): Promise<AuthRecord | null> => {
    const unlocked = safeStorage.unlocked().then(() => true);
    const inTime = await Promise.race([unlocked, pause(patienceMs, false, { ref: false })]);
    if (inTime) return credentials.readSecureAuth();
    waiting = page;
    unlocked.then(async () => {
      if (waiting !== page || !page.alive || !credentials.readSecureAuth()?.tokens) return;
      waiting = null;
      await mainWindow()?.load(await address());
    });
    return null;
  };

  const save = (session: AuthRecord): { ok: true } => {
    waiting = null;
    return credentials.saveSecureAuth(session);
  };

  return { load, save };
};
