const randomPart = (): string =>
  globalThis.crypto?.randomUUID?.() ??
  `${Date.now().toString(36)}_${Math.random().toString(36).slice(2)}`;

/** An id that nothing else has, and that says what it names. */
export const prefixedId = (prefix: string): string => `${prefix}_${randomPart()}`;
