/*
 * Stands in for the application and its pages in unit tests. testApplication gives features the
 * folders, credentials and desktop functions they expect, and callerOf builds a feature on it and
 * calls its channels with a testCaller, which records what is pushed back. The signed-in owner
 * lives in one object shared by the application and its credentials, so a test switches accounts
 * by changing it. Temporary files stay until `remove` is called.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Application } from '../../backend/application.ts';
import type { AnyHandler, Feature } from '../../backend/channels.ts';
import type { Credentials } from '../../backend/sign-in/credentials.ts';
import type { AuthRecord } from '../../common/bridge/sign-in.ts';
import type { ChannelName, Reply, Sent } from '../../common/bridge/table.ts';
import { settingsFrom } from '../../common/settings.ts';
import type { Caller, Page } from '../../shell/types.ts';
import { KnownJson } from '../../shell/wire.ts';
import { removeFolder } from './remove-folder.ts';

/** An access token as the service makes them; nobody on this side checks its signature. */
export const testToken = (owner: string, more: Record<string, unknown> = {}): string => {
  // Header and payload are JSON in base64url, joined by dots as in a real token. `more` is spread
  // last, so a `sub` in it replaces the owner.
  const part = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');
  return `${part({ alg: 'none' })}.${part({ sub: owner, ...more })}.signature`;
};

const testCredentials = (signedIn: { owner: string | null }): Credentials => {
  // Built anew at each call from the current owner, so a switch of account shows at once. The
  // e-mail address stays the same for every owner.
  const session = (): AuthRecord | null =>
    signedIn.owner === null
      ? null
      : {
          tokens: {
            access_token: testToken(signedIn.owner),
            refresh_token: 'refresh',
            token_type: 'bearer',
            email_verified: true,
          },
          email: 'editor@example.com',
        };
  return {
    currentLocalProjectOwnerId: () => signedIn.owner,
    readSecureAuth: session,
    // Reports success but keeps nothing: a later read still gives the session made from
    // `signedIn`.
    saveSecureAuth: () => ({ ok: true }),
    clearSecureAuth: () => {
      // Changes the shared object, so the test sees the sign-out in `signedIn` as well.
      signedIn.owner = null;
    },
    refreshSecureAuth: async () => session(),
    rememberedAccounts: () => [],
  };
};

export interface TestApplication extends Application {
  /** Who is signed in: set it to switch accounts, null signs out. */
  signedIn: { owner: string | null };
  remove: () => void;
  /**
   * Runs the handlers given to `onQuit`, in the order they were added. The folder is left in
   * place.
   */
  quit: () => void;
}

/** An application without windows for unit tests, with folders of its own under the system's temp. */
export const testApplication = (parts: Partial<Application> = {}): TestApplication => {
  // Each application gets a new folder with a unique name. Only this one is created: the folders
  // below are mere paths until something makes them.
  const folder = mkdtempSync(join(tmpdir(), 'tovix-test-'));
  const quitHandlers: (() => void)[] = [];
  const signedIn: TestApplication['signedIn'] = { owner: 'usr_test' };
  return {
    isPackaged: false,
    isDev: true,
    folders: {
      application: folder,
      resources: join(folder, 'resources'),
      userData: join(folder, 'user-data'),
      keys: join(folder, 'keys'),
      downloads: join(folder, 'downloads'),
      desktop: join(folder, 'desktop'),
      applications: join(folder, 'applications'),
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
      unlocked: async () => {},
      available: () => true,
      // Each byte is XORed with 0x5a, and doing it twice gives the byte back: 0x41 becomes 0x1b
      // and then 0x41 again. Stored bytes thus differ from the text, and a forgotten decrypt
      // shows.
      encrypt: (text) => Buffer.from(Buffer.from(text).map((byte) => byte ^ 0x5a)),
      decrypt: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 0x5a)).toString(),
    },
    credentials: testCredentials(signedIn),
    signedIn,
    mainWindow: () => null,
    // Rejects instead of throwing, so a caller meets the failure where it awaits the window.
    openWindow: () => Promise.reject(new Error('No windows in this test')),
    pointer: () => null,
    workAreaFor: () => ({ x: 0, y: 0, width: 1920, height: 1080 }),
    // Both checks accept whoever calls, so handlers that use them can be run with a testCaller.
    assertMainRenderer: () => {},
    assertPasswordRenderer: async () => {},
    onQuit: (handler) => quitHandlers.push(handler),
    ...parts,
    // This and `remove` come after `parts` and cannot be replaced by it, while everything above
    // can.
    quit: () => {
      for (const handler of quitHandlers) handler();
    },
    remove: () => removeFolder(folder),
  };
};

/** A page that keeps what was pushed to it. */
export const testCaller = (id = 1): Caller & { pushed: [event: string, payload: unknown][] } => {
  // The same array is filled by `send` and returned, so a test can read it at any time. Payloads
  // are kept as they are, not copied: a later change to one shows here too.
  const pushed: [string, unknown][] = [];
  const page: Page = {
    id,
    alive: true,
    send: (event, payload) => pushed.push([event, payload]),
    onGone: () => {},
  };
  return { page, address: async () => 'http://tovix.localhost/', pushed };
};

/** Calls a feature's channels as a page would, without its sender rules. */
export const callerOf = (app: Application, feature: Feature, caller: Caller = testCaller()) => {
  // The feature is built once, so what it remembers lasts over all calls of the returned function.
  const handlers = feature(app);
  return async <C extends ChannelName>(
    channel: C,
    ...sent: Sent<C>
  ): Promise<Awaited<Reply<C>>> => {
    const handler = handlers[channel] as AnyHandler | undefined;
    if (!handler) throw new Error(`No handler for ${channel}`);
    const reply = await handler(caller, ...sent);
    // Some replies come as ready JSON text. They are parsed here, so a test compares values in
    // either case.
    return (reply instanceof KnownJson ? JSON.parse(reply.json) : reply) as Awaited<Reply<C>>;
  };
};
