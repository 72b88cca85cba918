/** What a desktop shell offers the program that runs on it. Nothing here knows the program. */

/** One loaded page of a window; a reload makes a new one. */
export interface Page {
  readonly id: number;
  readonly alive: boolean;
  /** Does nothing once the page is gone. */
  send(event: string, payload?: unknown): void;
  onGone(listener: () => void): void;
}

/** Who sent a message. */
export interface Caller {
  page: Page;
  /** Where the browser says that the page is, whatever the page says of itself. */
  address: () => Promise<string>;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowEvents {
  focus: [];
  blur: [];
  show: [];
  hide: [];
  move: [];
  resize: [];
  maximize: [];
  unmaximize: [];
  closed: [];
  /** A page was loaded or reloaded. */
  page: [Page];
  console: [ConsoleMessage];
  /** The page's process ended by itself; the page is loaded again. */
  crashed: [reason: string, code: number];
  'load-failed': [reason: string, address: string];
}

export interface ConsoleMessage {
  /** 0 verbose, 1 info, 2 warning, 3 error. */
  level: number;
  text: string;
  source: string;
  line: number;
}

export interface ShellWindow {
  readonly id: number;
  /** The page now in the window; null while it loads. */
  readonly page: Page | null;
  readonly destroyed: boolean;
  readonly focused: boolean;
  readonly visible: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  off<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  /** Starts the page afresh, also where it is there already. */
  load(address: string): Promise<void>;
  /** The browser's tools for developers, in a window of their own. */
  openInspector(): Promise<void>;
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Brings it to the front, also one that was minimized. */
  focus(): Promise<void>;
  restore(): Promise<void>;
  maximize(): Promise<void>;
  close(): Promise<void>;
  /** With the system's frame around it. */
  readonly outerArea: Rectangle;
  /** Where its page lies on the screen. */
  readonly contentArea: Rectangle;
  /** A window that is out of sight stays so, and appears there. */
  setBounds(bounds: Rectangle): Promise<void>;
  /** Lets its page feel the pointer at a place of its own, or leave it (null). */
  movePointer(to: Point | null): void;
}

export interface Point {
  x: number;
  y: number;
}

export interface SeenPointer extends Point {
  /** The window whose page felt the pointer; another one may lie above. */
  by: ShellWindow;
}

/** A page asked for a window: refuse it, or let it open as a pop-up that the page draws into. */
export type PopupDecision = { allow: false } | { allow: true; popup: PopupOptions };

export interface PopupOptions {
  title: string;
  background: string;
  /** Where the page asks for no other size. */
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Stays out of sight until it is shown. */
  hidden?: boolean;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  background: string;
  /** Answers every request of the page to open a window, while the page waits. */
  decidePopup: (address: string, name: string) => PopupDecision;
  onPopup?: (popup: ShellWindow, name: string) => void;
  /** Addresses that the page may navigate to; all else is stopped. */
  mayNavigate: (address: string) => boolean;
}

export interface FileFilter {
  name: string;
  /** Without the dot; "*" for all. */
  extensions: string[];
}

export interface OpenDialog {
  title?: string;
  /** A line inside the dialog, where the system has one. */
  message?: string;
  buttonLabel?: string;
  defaultPath?: string;
  files: boolean;
  folders: boolean;
  many: boolean;
  filters?: FileFilter[];
}

export interface SaveDialog {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface Dialogs {
  /** The chosen paths; null when the user cancelled. */
  open(dialog: OpenDialog): Promise<string[] | null>;
  save(dialog: SaveDialog): Promise<string | null>;
}

/** The system's encryption of small texts for the signed-in user. */
export interface SafeStorage {
  /**
   * Settles once the system has given the key, or has none to give; it may ask the user for a
   * password first. Until then what was stored does not open.
   */
  unlocked(): Promise<void>;
  available(): boolean;
  encrypt(text: string): Buffer;
  /** Throws when the bytes are not its own or were changed. */
  decrypt(bytes: Buffer): string;
}

export interface Desktop {
  openAddress(url: string): Promise<void>;
  /** The empty text, or why it could not be opened. */
  openPath(path: string): Promise<string>;
  /** Rejects where nothing on this computer shows folders. */
  revealPath(path: string): Promise<void>;
  /** Shows the file in the system's quick preview; false where there is none. */
  quickLook(path: string): Promise<boolean>;
  /** A check that the user is there, such as a fingerprint; null where the system has none. */
  userPresence: ((reason: string) => Promise<void>) | null;
}
