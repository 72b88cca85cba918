/**
 * Ignores outer spaces and wants one @ and a dotted domain; isValidEmail also caps the untrimmed
 * length at 320.
 */
export const looksLikeEmail = (text: string): boolean =>
  /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());

export const isValidEmail = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= 320 && looksLikeEmail(text);
