import { isRecord } from '../../common/record.ts';

/** The account an access token belongs to, or null when the token does not say. */
export const decodeJwtSubject = (token: unknown): string | null => {
  if (typeof token !== 'string') return null;
  const parts = token.split('.');
  if (parts.length !== 3) return null;
  try {
    const claims: unknown = JSON.parse(Buffer.from(parts[1] as string, 'base64url').toString());
    return isRecord(claims) && typeof claims.sub === 'string' && claims.sub ? claims.sub : null;
  } catch {
    return null;
  }
};
