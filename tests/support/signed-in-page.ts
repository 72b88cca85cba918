/*
 * Starts a service, builds an application that points at it, and stubs the globals of a page so
 * that interface code can run in the test's own process. Order matters: the service's address goes
 * into the settings, these into the credentials and the application, and the bridge over that must
 * be in place before the account is registered. The caller has to call end, which takes all of it
 * down.
 */
import { join } from 'node:path';
import { vi } from 'vitest';
import { features } from '../../backend/features.ts';
import { createCredentials } from '../../backend/sign-in/credentials.ts';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import { settingsFrom } from '../../common/settings.ts';
import { startService } from '../../service/server.ts';
import { createSafeStorage } from '../../shell/safe-storage.ts';
import { register } from '../../ui/service/account.ts';
import { type TestApplication, testApplication } from './application.ts';
import { askService } from './ask-service.ts';
import { bridgeTo } from './bridge.ts';

export interface SignedInPage {
  app: TestApplication;
  /** Where the service keeps its files. */
  serviceFolder: string;
  bridge: DesktopBridge;
  /** Asks the service's control address. */
  // biome-ignore lint/suspicious/noExplicitAny: tests read replies field by field
  control(path: string, body?: unknown): Promise<any>;
  end(): Promise<void>;
}

/** A page signed in to a real service of its own, over the real back-end but without a window. */
export const openSignedInPage = async (
  change: (bridge: DesktopBridge) => Partial<DesktopBridge> = () => ({}),
): Promise<SignedInPage> => {
  // Called first only for its folders, which the service and the credentials need before the
  // application proper can be made over the same ones.
  const { folders, remove } = testApplication();
  const serviceFolder = join(folders.temp, 'service');
  // Port 0 lets the system pick a free port, so services of several tests can run side by side;
  // the address is known only once it has started.
  const service = await startService({
    port: 0,
    dataFolder: serviceFolder,
    control: true,
    mail: () => {},
  });
  const settings = settingsFrom({ TOVIX_SERVICE_URL: service.address });
  const safeStorage = createSafeStorage(join(folders.keys, 'safe-storage.key'));
  const credentials = createCredentials({ folders, settings, safeStorage });
  const app = testApplication({ folders, settings, safeStorage, credentials });
  const real = bridgeTo(app, ...features);
  // What change returns replaces methods of the page's bridge only. It is given the real bridge,
  // so a replacement can still call through to it.
  const bridge = { ...real, ...change(real) };
  vi.stubGlobal('navigator', { platform: 'Linux x86_64', userAgent: 'Tovix test', onLine: true });
  vi.stubGlobal('window', { desktopBridge: bridge, tovixSettings: settings });
  await register('ada@example.com', 'a long password', 'Ada');
  return {
    app,
    serviceFolder,
    bridge,
    control: (path, body) => askService(`${service.address}/control/${path}`, body),
    // The application quits before its service closes, and folders go last, since the service
    // keeps its files inside them. Unstubbing also takes away globals that the test itself stubbed
    // with vi.
    end: async () => {
      app.quit();
      await service.close();
      remove();
      app.remove();
      vi.unstubAllGlobals();
    },
  };
};
