import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Application } from '../../backend/application.ts';
import type { AnyHandler, Feature } from '../../backend/channels.ts';
import type { ChannelName, Reply, Sent } from '../../common/bridge/table.ts';
import { settingsFrom } from '../../common/settings.ts';
import type { Caller, Page } from '../../shell/types.ts';

/** An application without windows for unit tests, with folders of its own under the system's temp. */
export const testApplication = (
  parts: Partial<Application> = {},
): Application & { remove: () => void; quit: () => void } => {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-test-'));
  const quitHandlers: (() => void)[] = [];
  return {
    isPackaged: false,
    isDev: true,
    folders: {
      application: folder,
      resources: join(folder, 'resources'),
      userData: join(folder, 'user-data'),
      downloads: join(folder, 'downloads'),
      desktop: join(folder, 'desktop'),
      temp: join(folder, 'temp'),
    },
    settings: settingsFrom({}),
    dialogs: { open: async () => null, save: async () => null },
    desktop: {
      openAddress: async () => {},
      openPath: async () => '',
      revealPath: async () => {},
      quickLook: async () => false,
      userPresence: null,
    },
    safeStorage: {
      available: () => true,
      encrypt: (text) => Buffer.from(Buffer.from(text).map((byte) => byte ^ 0x5a)),
      decrypt: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 0x5a)).toString(),
    },
    mainWindow: () => null,
    assertMainRenderer: () => {},
    assertPasswordRenderer: () => {},
    onQuit: (handler) => quitHandlers.push(handler),
    ...parts,
    quit: () => {
      for (const handler of quitHandlers) handler();
    },
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
};

/** A page that keeps what was pushed to it. */
export const testCaller = (id = 1): Caller & { pushed: [event: string, payload: unknown][] } => {
  const pushed: [string, unknown][] = [];
  const page: Page = {
    id,
    alive: true,
    send: (event, payload) => pushed.push([event, payload]),
    onGone: () => {},
  };
  return { page, address: 'http://tovix.localhost/', isTopFrame: true, pushed };
};

/** Calls a feature's channels as a page would, without its sender rules. */
export const callerOf = (app: Application, feature: Feature, caller: Caller = testCaller()) => {
  const handlers = feature(app);
  return async <C extends ChannelName>(
    channel: C,
    ...sent: Sent<C>
  ): Promise<Awaited<Reply<C>>> => {
    const handler = handlers[channel] as AnyHandler | undefined;
    if (!handler) throw new Error(`No handler for ${channel}`);
    return (await handler(caller, ...sent)) as Awaited<Reply<C>>;
  };
};
