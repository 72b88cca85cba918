import type { Settings } from '../common/settings.ts';
import { connectTransport, type PageParameters } from '../shell/page/transport.ts';
import { prepareWindow } from '../shell/page/window.ts';
import { createDesktopBridge } from './desktop-bridge.ts';

/** Put around this script by the shell, out of the page's reach. */
declare const shellPage: PageParameters & { values: Settings };

const isApplicationPage =
  location.protocol !== 'chrome-error:' && !location.pathname.startsWith('/_shell/');

if (window.top === window && isApplicationPage) {
  const transport = connectTransport(shellPage);
  const { droppedPath, openPopup } = prepareWindow(transport, shellPage);
  const publish = (name: string, value: unknown) => Object.defineProperty(window, name, { value });
  publish('desktopBridge', createDesktopBridge(transport, droppedPath));
  publish('tovixSettings', Object.freeze(shellPage.values));
  // Beside `open`, and as free as that.
  Object.assign(window, { openPopup });
}
