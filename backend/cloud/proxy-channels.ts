/*
 * Answers a page's request for a proxy, letting requests for the same unchanged source join one
 * run and passing its progress on to each page that gave an id.
 */
import { join } from 'node:path';
import type { ProxyProgressEvent, ProxyResult } from '../../common/bridge/uploads.ts';
import { createSingleFlight } from '../../common/single-flight.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { addCache } from '../files/disk-room.ts';
import { PROXY_CACHE, prepareProxy, sourceKey } from './proxies.ts';

export const proxyChannels: Feature = (app) => {
  addCache(join(app.folders.userData, PROXY_CACHE));
  // Lives as long as the feature object, so only handlers from the same call share their runs.
  const preparations = createSingleFlight<ProxyResult, [ProxyProgressEvent]>();
  return {
    'make-proxy': async ({ page }, { filePath, proxyId }) =>
      preparations.run(
        await sourceKey(filePath).catch(() => null),
        (report) => prepareProxy(app, { filePath, proxyId: 'shared' }, report),
        // Everybody hears of it under the id he gave.
        (progress) => proxyId && push(page, 'make-proxy-progress', { ...progress, proxyId }),
      ),
  };
};
