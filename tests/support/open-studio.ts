import { chromium, type Page } from 'playwright-core';
import type { StudioPayload } from '../../common/bridge/studio.ts';
import { devtoolsAddress, type Stage, until } from '../app/harness.ts';

/** Opens the Studio from a page of the application, and waits for its film. */
export const openStudio = async (
  stage: Stage,
  page: Page,
  payload: StudioPayload,
): Promise<Page> => {
  await page.evaluate((payload) => window.desktopBridge?.openStudio(payload), payload);
  // A driver that is there already may miss a window that opens; a new one finds it.
  const studio = await until(async () => {
    const driver = await chromium.connectOverCDP(devtoolsAddress(stage.userData) ?? '');
    const pages = driver.contexts().flatMap((context) => context.pages());
    const found = pages.find((open) => open.url().includes('/studio.html'));
    if (!found) await driver.close();
    return found;
  }, 'the Studio');
  await studio.getByText('Saved').waitFor();
  return studio;
};
