import { mirrorStyles } from './mirror-styles.ts';

/** A window of its own that this page fills: what is drawn into it runs here. */
export interface ChildWindow {
  view: Window;
  /** Everything goes into it. */
  container: HTMLElement;
  close(): void;
}

export interface ChildWindowOptions {
  /** The application lets each name be open once. */
  name: string;
  title: string;
  /** On the screen. */
  area: { left: number; top: number; width: number; height: number };
  /** The user closed it. */
  onClosed(): void;
}

const fill = (view: Window, { title, onClosed }: ChildWindowOptions): ChildWindow => {
  const page = view.document;
  const closing = new AbortController();
  const { signal } = closing;
  page.title = title;
  const base = page.createElement('base');
  base.href = document.baseURI;
  page.head.append(base);
  const stopMirroring = mirrorStyles(page);
  // The application gave the window its ground.
  Object.assign(page.body.style, {
    ...{ margin: '0', overflow: 'hidden', background: 'none', minWidth: '0', minHeight: '0' },
  });
  // A dropped file would be opened in place of what is shown.
  for (const type of ['dragover', 'drop'])
    view.addEventListener(type, (event) => event.preventDefault(), { signal });
  view.addEventListener('pagehide', onClosed, { signal });
  const container = page.createElement('div');
  page.body.append(container);
  return {
    ...{ view, container },
    close: () => {
      if (signal.aborted) return;
      closing.abort();
      stopMirroring();
      container.remove();
      if (!view.closed) view.close();
    },
  };
};

/** Answers null where the application refuses it, as it does a second one of the same name. */
export const openChildWindow = async (options: ChildWindowOptions): Promise<ChildWindow | null> => {
  const { left, top, width, height } = options.area;
  const features = `popup=yes,left=${left},top=${top},width=${width},height=${height}`;
  const open = window.openPopup ?? ((name) => window.open('about:blank', name, features));
  const view = await open(options.name, features);
  try {
    return view && fill(view, options);
  } catch (error) {
    view?.close();
    throw error;
  }
};
