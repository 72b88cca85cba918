import { secretService } from './linux/keys.ts';
import { keychain } from './macos/keys.ts';
import type { KeyStore } from './safe-storage.ts';
import { dataProtection } from './windows/keys.ts';

/** The system's own place for secrets; `name` is what the user reads there. */
export const systemKeyStore = (
  name: string,
  system: NodeJS.Platform = process.platform,
): KeyStore => {
  if (system === 'darwin') return keychain(name);
  return system === 'win32' ? dataProtection : secretService(name);
};
