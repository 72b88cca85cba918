/** Blanks around it do not count. */
export const isValidEmail = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= 320 && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());
