let bytesPerSecond = 0;

/** The last measured upload speed in bytes per second; 0 while none is known. */
export const probeBps = (): number => bytesPerSecond;

export const setProbeBps = (measured: number): void => {
  bytesPerSecond = measured;
};
