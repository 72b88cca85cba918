import type { Page } from 'playwright-core';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { restoreRoundParts } from '../../ui/film/stored-rounds.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { until } from '../app/harness.ts';

declare global {
  interface Window {
    desktopBridge?: DesktopBridge;
  }
}

/** The signed-in account's own key for its highlights film; who signs in again has none for a moment. */
export const filmKey = async (page: Page): Promise<string> => {
  const token = await until(async () => {
    const saved = await page.evaluate(() => window.desktopBridge?.authSecureLoad());
    return saved?.tokens?.access_token;
  }, 'somebody to be signed in');
  const claims = token.split('.')[1] ?? '';
  const { sub } = JSON.parse(Buffer.from(claims, 'base64url').toString());
  return `tovix.veloran.flow.v2.${sub}`;
};

/** Opens the highlights on a film, as after a reload for a saved project. */
export const openFilm = async (page: Page, film: StoredFlow): Promise<void> => {
  await page.evaluate(
    ([key, text]) => {
      sessionStorage.setItem('tovix.resume.product.v1', 'veloran');
      // After the film that is open now has been saved.
      addEventListener('pagehide', () => window.tovixProjectStorage.setItem(key, text));
    },
    [await filmKey(page), JSON.stringify(film)] as const,
  );
  await page.reload();
};

export type SavedFilm = Omit<StoredFlow, 'drafts'> & { drafts?: Partial<DraftRound>[] };

/** The film as it is saved; who asks for it again and again does not hold up the page. */
export const savedFilm = async (page: Page): Promise<SavedFilm> => {
  const key = await filmKey(page);
  const text = await page.evaluate((key) => window.tovixProjectStorage.readItem(key), key);
  const { drafts, ...film }: StoredFlow = JSON.parse(text ?? '{}');
  return drafts ? { ...film, drafts: restoreRoundParts(drafts) } : film;
};
