import type { DeepLinkRecord } from '../../common/bridge/shell.ts';
import { desktopBridge } from '../bridge.ts';
import { useSignedIn } from './sign-in-state.ts';
import { showView } from './view.ts';

/** A link to the projects waits until somebody is signed in. */
let areProjectsWanted = false;

export const openWaitingLink = (): void => {
  if (!areProjectsWanted || !useSignedIn.getState().signedIn) return;
  areProjectsWanted = false;
  showView('projects');
};

const receive = (link: DeepLinkRecord | null | undefined): void => {
  if (link?.destination !== 'projects') return;
  areProjectsWanted = true;
  openWaitingLink();
};

/** Takes the link that started the application, and those that arrive while it runs. */
export const followLinks = (): (() => void) | undefined => {
  // The back-end hands a link out once, so the answer counts whoever asked.
  desktopBridge()
    ?.consumeAppDeepLink()
    .then(receive, () => {});
  return desktopBridge()?.onAppDeepLink(receive);
};
