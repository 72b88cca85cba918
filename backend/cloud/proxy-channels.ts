import type { ProxyProgressEvent, ProxyResult } from '../../common/bridge/uploads.ts';
import type { Page } from '../../shell/types.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { prepareProxy, sourceKey } from './proxies.ts';

interface Listener {
  page: Page;
  proxyId?: string;
}

interface Preparation {
  run: Promise<ProxyResult>;
  listeners: Set<Listener>;
  last?: ProxyProgressEvent;
}

const forward = ({ page, proxyId }: Listener, progress: ProxyProgressEvent): void => {
  if (proxyId) push(page, 'make-proxy-progress', { ...progress, proxyId });
};

export const proxyChannels: Feature = (app) => {
  const pendingProxyPreparations = new Map<string, Preparation>();

  const start = (key: string, filePath: string): Preparation => {
    const listeners = new Set<Listener>();
    const report = (progress: ProxyProgressEvent): void => {
      preparation.last = progress;
      for (const listener of listeners) forward(listener, progress);
    };
    const run = prepareProxy(app, { filePath, proxyId: 'shared' }, report).finally(() =>
      pendingProxyPreparations.delete(key),
    );
    const preparation: Preparation = { run, listeners };
    pendingProxyPreparations.set(key, preparation);
    return preparation;
  };

  return {
    'make-proxy': async ({ page }, { filePath, proxyId }) => {
      const listener = { page, proxyId };
      const key = await sourceKey(filePath).catch(() => null);
      if (key === null) {
        return prepareProxy(app, { filePath, proxyId }, (progress) => forward(listener, progress));
      }
      const preparation = pendingProxyPreparations.get(key) ?? start(key, filePath);
      preparation.listeners.add(listener);
      if (preparation.last) forward(listener, preparation.last);
      try {
        return await preparation.run;
      } finally {
        preparation.listeners.delete(listener);
      }
    },
  };
};
