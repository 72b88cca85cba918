/*
 * Exchanges a refresh token for new tokens and stores them, provided that the session has not
 * changed meanwhile. A caller names the token it found expired and gets a session of the same
 * owner, or null. Concurrent callers wait for one request.
 */
import type { AuthRecord, AuthTokens } from '../../common/bridge/sign-in.ts';
import { decodeJwtSubject } from './token-owner.ts';

const TIME_LIMIT_MS = 10_000;

export const ownerOf = (session: AuthRecord | null): string | null =>
  decodeJwtSubject(session?.tokens?.access_token);

export interface AuthRefreshOptions {
  serviceUrl: string;
  readAuth: () => AuthRecord | null;
  writeAuth: (session: AuthRecord) => unknown;
}

/** The one way to replace an expired access token: whoever asks meanwhile shares the request. */
export const createAuthRefresh = ({ serviceUrl, readAuth, writeAuth }: AuthRefreshOptions) => {
  let flight: Promise<AuthRecord | null> | null = null;

  const requestTokens = async (old: AuthTokens): Promise<AuthTokens> => {
    const response = await fetch(`${serviceUrl}/auth/refresh`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ refresh_token: old.refresh_token }),
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    });
    if (!response.ok) throw new Error(`auth_refresh_http_${response.status}`);
    const tokens = (await response.json()) as AuthTokens | null;
    const owner = decodeJwtSubject(old.access_token);
    // The new token must name the same subject as the old one, or another account's tokens would
    // enter this session.
    if (!owner || decodeJwtSubject(tokens?.access_token) !== owner || !tokens?.refresh_token)
      throw new Error('auth_refresh_invalid_response');
    return tokens;
  };

  const renew = async (old: AuthTokens): Promise<AuthRecord | null> => {
    const tokens = await requestTokens(old);
    const current = readAuth();
    const unchanged =
      current?.tokens?.access_token === old.access_token &&
      current.tokens.refresh_token === old.refresh_token;
    // A logout or a newer sign-in while the request ran wins over its reply.
    if (!unchanged) return current;
    const renewed = { ...current, tokens };
    writeAuth(renewed);
    return renewed;
  };

  return async (expectedToken: string): Promise<AuthRecord | null> => {
    const stored = readAuth();
    const owner = decodeJwtSubject(expectedToken);
    if (!stored?.tokens?.refresh_token || !owner || ownerOf(stored) !== owner) return null;
    // Somebody has already replaced the expired token, so no request is needed.
    if (stored.tokens.access_token !== expectedToken) return stored;
    if (flight) {
      // A failed request rejects for those who wait as well. The session is read again because its
      // owner may have changed during the wait.
      await flight;
      const current = readAuth();
      return ownerOf(current) === owner ? current : null;
    }
    // Cleared after success and failure alike, so that a later call can try again.
    flight = renew(stored.tokens).finally(() => {
      flight = null;
    });
    return flight;
  };
};
