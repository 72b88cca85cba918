import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { AuthRecord, AuthTokens } from '../../common/bridge/sign-in.ts';
import { isRecord } from '../../common/record.ts';
import type { Settings } from '../../common/settings.ts';
import type { SafeStorage } from '../../shell/types.ts';
import type { Run } from '../run.ts';
import { createAccountHistory } from './account-history.ts';
import { createAuthRefresh, ownerOf } from './auth-refresh.ts';
import { readPrivate, writePrivate } from './private-file.ts';

/** The signed-in session on this computer, in its encrypted file. */
export interface Credentials {
  /** Whose projects, receipts and uploads are served now; null when signed out. */
  currentLocalProjectOwnerId(): string | null;
  readSecureAuth(): AuthRecord | null;
  saveSecureAuth(session: AuthRecord): { ok: true };
  clearSecureAuth(): void;
  /** Replaces an expired access token; callers at the same time share one request. */
  refreshSecureAuth(expectedToken: string): Promise<AuthRecord | null>;
  /** The e-mails that signed in here, the latest first; they outlive a logout. */
  rememberedAccounts(): string[];
}

const MAX_TOKEN = 8192;
const MAX_EMAIL = 320;
const MAX_RECORD = 32_768;

const isToken = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_TOKEN;

const storedTokens = (tokens: unknown): AuthTokens | null => {
  if (tokens === null || tokens === undefined) return null;
  if (!isRecord(tokens) || !isToken(tokens.access_token) || !isToken(tokens.refresh_token))
    throw new Error('invalid auth payload');
  return {
    access_token: tokens.access_token,
    refresh_token: tokens.refresh_token,
    token_type: 'bearer',
    email_verified: tokens.email_verified === true,
  };
};

const storedEmail = (email: unknown): string | null => {
  if (email === null || email === undefined) return null;
  if (typeof email !== 'string' || email.length > MAX_EMAIL) throw new Error('invalid auth email');
  return email || null;
};

export interface CredentialParts {
  folders: Pick<Run['folders'], 'userData'>;
  settings: Pick<Settings, 'serviceUrl'>;
  safeStorage: SafeStorage;
}

export const createCredentials = ({
  folders,
  settings,
  safeStorage,
}: CredentialParts): Credentials => {
  const file = join(folders.userData, 'auth.secure');
  const accounts = createAccountHistory(safeStorage, join(folders.userData, 'accounts.secure'));

  /** Renewed tokens that a full disk did not take: those before them are of no use any more. */
  let unsaved: AuthRecord | null = null;

  const readSecureAuth = (): AuthRecord | null => {
    if (unsaved) return unsaved;
    try {
      const stored = safeStorage.available() ? readPrivate(safeStorage, file, Infinity) : null;
      return isRecord(stored) ? (stored as unknown as AuthRecord) : null;
    } catch {
      return null;
    }
  };

  const saveSecureAuth = (session: AuthRecord): { ok: true } => {
    if (!safeStorage.available()) throw new Error('OS credential encryption is unavailable');
    const record = { tokens: storedTokens(session?.tokens), email: storedEmail(session?.email) };
    if (JSON.stringify(record).length > MAX_RECORD) throw new Error('auth payload is too large');
    writePrivate(safeStorage, file, record);
    unsaved = null;
    try {
      if (record.tokens && record.email) accounts.remember(record.email);
    } catch {
      // The sign-in holds without its place in the list.
    }
    return { ok: true };
  };

  const saveRenewed = (session: AuthRecord): void => {
    try {
      saveSecureAuth(session);
    } catch {
      unsaved = session;
    }
  };

  return {
    currentLocalProjectOwnerId: () => ownerOf(readSecureAuth()),
    readSecureAuth,
    saveSecureAuth,
    clearSecureAuth: () => {
      unsaved = null;
      rmSync(file, { force: true });
    },
    refreshSecureAuth: createAuthRefresh({
      serviceUrl: settings.serviceUrl,
      readAuth: readSecureAuth,
      writeAuth: saveRenewed,
    }),
    rememberedAccounts: accounts.list,
  };
};
