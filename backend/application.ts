import type { EventName, PayloadOf } from '../common/bridge/table.ts';
import type { Settings } from '../common/settings.ts';
import type {
  Caller,
  Desktop,
  Dialogs,
  Page,
  Rectangle,
  SafeStorage,
  SeenPointer,
  ShellWindow,
  WindowOptions,
} from '../shell/types.ts';
import type { Run } from './run.ts';
import type { Credentials } from './sign-in/credentials.ts';

/** What the features' handlers get from the frame they run in. */
export interface Application extends Run {
  settings: Settings;
  dialogs: Dialogs;
  desktop: Desktop;
  safeStorage: SafeStorage;
  /** The signed-in session, and with it the owner of all that is stored here. */
  credentials: Credentials;
  openWindow: (options: WindowOptions) => Promise<ShellWindow>;
  /** Where the pointer was last seen over one of the windows, on the screen. */
  pointer: () => SeenPointer | null;
  /** The free part of the display that shows most of an area. */
  workAreaFor: (area: Rectangle) => Rectangle;
  /** Null before it opens and after it was closed. */
  mainWindow: () => ShellWindow | null;
  /** Throws unless the caller is the main window's page. */
  assertMainRenderer: (caller: Caller) => void;
  /** Rejects unless the caller is the application's own main page. */
  assertPasswordRenderer: (caller: Caller) => Promise<void>;
  /** Handlers run in this order, at once, when the application quits. */
  onQuit: (handler: () => void) => void;
}

/** Sends an event to one page; nothing happens when it is gone. */
export const push = <E extends EventName>(
  page: Page | null | undefined,
  event: E,
  ...payload: PayloadOf<E> extends undefined ? [] : [PayloadOf<E>]
): void => page?.send(event, payload[0]);
