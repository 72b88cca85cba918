import type { Page } from 'playwright-core';
import type { StudioPayload } from '../../common/bridge/studio.ts';
import { devtoolsAddress, drivePage, type Stage } from '../app/harness.ts';

/** Opens the Studio from a page of the application, and waits for its film. */
export const openStudio = async (
  stage: Stage,
  page: Page,
  payload: StudioPayload,
): Promise<Page> => {
  await page.evaluate((payload) => window.desktopBridge?.openStudio(payload), payload);
  const address = devtoolsAddress(stage.userData) ?? '';
  const { page: studio } = await drivePage(address, ({ url }) => url.includes('/studio.html'));
  await studio.getByText('Saved').waitFor();
  return studio;
};
