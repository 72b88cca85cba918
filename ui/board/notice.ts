import { createStore, type StoreApi } from 'zustand/vanilla';

/** One line in which the board answers what was done on it; it goes by itself. */
export interface Notice {
  text: StoreApi<string>;
  /** Until it can be read. */
  say(text: string): void;
  /** Until something else is said: work goes on. */
  wait(text: string): void;
}

const LEAST_MS = 1800;
/** Capitals with names of menus in them are read slowly. */
const LETTER_MS = 80;

export const createNotice = (): Notice => {
  const text = createStore(() => '');
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = (line: string) => {
    clearTimeout(timer);
    text.setState(line, true);
  };
  return {
    text,
    wait: show,
    say: (line) => {
      show(line);
      if (!line) return;
      timer = setTimeout(() => show(''), Math.max(LEAST_MS, line.length * LETTER_MS));
    },
  };
};
