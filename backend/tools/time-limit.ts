const PARTS = 10;

/**
 * Calls `over` once so much time has passed since the beginning or the last renewal. Counted in
 * parts: a computer that slept has missed one at most, as the programs it runs slept too.
 */
export const createTimeLimit = (ms: number, over: () => void) => {
  let left = PARTS;
  const timer = setInterval(() => {
    left -= 1;
    if (left > 0) return;
    clearInterval(timer);
    over();
  }, ms / PARTS);
  return {
    renew: (): void => {
      left = PARTS;
    },
    forget: (): void => clearInterval(timer),
  };
};
