/** The film's time while it plays: it runs by itself, and keeps to what is heard. */
export interface FilmClock {
  /** Goes on from a time of the film. */
  set(time: number): void;
  /** Reads it for this moment; `heard` as the music tells, `now` in milliseconds of the page. */
  read(now: number, heard: number | null): number;
  /** Not while it waits for the music's first sound. */
  isRunning(): boolean;
}

/** A player needs a moment until it is heard. */
const LONGEST_START_MS = 80;
/** Beyond this the picture jumps after the music; below, it catches up unseen. */
const JUMPS_AFTER = 0.12;
const CATCH_UP_PER_SECOND = 6;

export const createFilmClock = (): FilmClock => {
  let time = 0;
  let last: number | null = null;
  let startedAt = 0;
  let hasStarted = false;

  return {
    set: (wanted) => {
      time = wanted;
      last = null;
      hasStarted = false;
    },
    read: (now, heard) => {
      if (last === null) {
        last = now;
        startedAt = now;
      }
      const passed = (now - last) / 1000;
      last = now;
      hasStarted ||= heard === null || heard > time || now - startedAt > LONGEST_START_MS;
      if (!hasStarted) return time;
      time += passed;
      if (heard === null) return time;
      const apart = heard - time;
      const isFar = Math.abs(apart) > JUMPS_AFTER;
      time += isFar ? apart : apart * Math.min(1, passed * CATCH_UP_PER_SECOND);
      return time;
    },
    isRunning: () => hasStarted,
  };
};
