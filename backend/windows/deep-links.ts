import type { DeepLinkRecord } from '../../common/bridge/shell.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';

/** Links of the `tovix` scheme, clicked anywhere on the computer. */

export const parseTovixDeepLink = (raw: unknown): DeepLinkRecord | null => {
  const text = typeof raw === 'string' ? raw : '';
  if (!URL.canParse(text)) return null;
  const { protocol, host, searchParams } = new URL(text);
  const jobId = searchParams.get('jobId') || null;
  if (protocol !== 'tovix:' || (jobId && !/^job_[A-Za-z0-9]+$/.test(jobId))) return null;
  return { destination: host === 'projects' ? 'projects' : 'home', jobId };
};

let pendingDeepLink: DeepLinkRecord | null = null;

/** The link stays pending after the push: a page that reloads asks for it again. */
export const receiveDeepLink = async (app: Application, raw: unknown): Promise<void> => {
  const link = parseTovixDeepLink(raw);
  if (!link) return;
  pendingDeepLink = link;
  await app.mainWindow()?.focus();
  push(app.mainWindow()?.page, 'app-deep-link', link);
};

/** What a start hands over: a link is followed, anything else only brings the window up. */
export const receiveStart = async (app: Application, args: string[]): Promise<void> => {
  const link = args.find((arg) => arg.startsWith('tovix://'));
  if (link) await receiveDeepLink(app, link);
  else await app.mainWindow()?.focus();
};

export const deepLinkChannels: Feature = () => ({
  'consume-app-deep-link': () => {
    const link = pendingDeepLink;
    pendingDeepLink = null;
    return link;
  },
});
