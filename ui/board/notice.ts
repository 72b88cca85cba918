import { createStore, type StoreApi } from 'zustand/vanilla';

/** One line in which the board answers what was done on it; it goes by itself. */
export interface Notice {
  text: StoreApi<string>;
  say(text: string): void;
}

const SHOWN_MS = 1800;

export const createNotice = (): Notice => {
  const text = createStore(() => '');
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    text,
    say: (line) => {
      clearTimeout(timer);
      text.setState(line, true);
      if (line) timer = setTimeout(() => text.setState('', true), SHOWN_MS);
    },
  };
};
