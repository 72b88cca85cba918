const TRIES = 3;

/** An error tells by `retryable` when another try would end the same way. */
const isFinal = (error: unknown): boolean =>
  (error as { retryable?: boolean } | null | undefined)?.retryable === false;

export const inThreeTries = async <Result>(task: () => Promise<Result>): Promise<Result> => {
  for (let count = 1; ; count++) {
    try {
      return await task();
    } catch (error) {
      if (count === TRIES || isFinal(error)) throw error;
    }
  }
};
