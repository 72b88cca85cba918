/** As many as a strip of the day has room for. */
const MOST_PICTURES = 24;

/** Paths from the day's beginning to its end, taken evenly. */
export const sampleOfDay = (files: { path: string }[]): string[] => {
  const count = Math.min(MOST_PICTURES, files.length);
  return Array.from(
    { length: count },
    (_, place) => files[Math.floor((place * files.length) / count)]?.path ?? '',
  );
};
