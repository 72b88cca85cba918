/** Lets waiting calls be answered in the middle of a long calculation. */
export const breathe = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));
