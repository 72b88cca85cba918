import type { Page } from '../../shell/types.ts';

/** Work that its page can cancel, by a name of the page's own; it ends with the page. */
export const createPageWork = () => {
  const running = new Map<string, AbortController>();
  const nameOf = (page: Page, key: string): string => `${page.id}:${key}`;
  return {
    isRunning: (page: Page, key: string): boolean => running.has(nameOf(page, key)),
    cancel: (page: Page, key: string): void => running.get(nameOf(page, key))?.abort(),
    run: async <T>(
      page: Page,
      key: string,
      work: (signal: AbortSignal) => Promise<T>,
    ): Promise<T> => {
      const cancel = new AbortController();
      running.set(nameOf(page, key), cancel);
      page.onGone(() => cancel.abort());
      try {
        return await work(cancel.signal);
      } finally {
        running.delete(nameOf(page, key));
      }
    },
  };
};
