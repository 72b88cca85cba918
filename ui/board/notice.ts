import { createStore, type StoreApi } from 'zustand/vanilla';

/** One line in which the board answers what was done on it; it goes by itself. */
export interface Notice {
  text: StoreApi<string>;
  /** Until it can be read. */
  say(text: string): void;
  /** Until the returned function is called: work goes on, whatever is said meanwhile. */
  wait(text: string): () => void;
}

const LEAST_MS = 1800;
/** Capitals with names of menus in them are read slowly. */
const LETTER_MS = 80;

export const createNotice = (): Notice => {
  const text = createStore(() => '');
  let said = '';
  /** The latest last. */
  let works: { line: string }[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = () => text.setState(said || (works.at(-1)?.line ?? ''), true);
  const say = (line: string) => {
    clearTimeout(timer);
    if (line) timer = setTimeout(say, Math.max(LEAST_MS, line.length * LETTER_MS), '');
    said = line;
    show();
  };
  return {
    text,
    say,
    wait: (line) => {
      const work = { line };
      works.push(work);
      say('');
      return () => {
        works = works.filter((other) => other !== work);
        show();
      };
    },
  };
};
