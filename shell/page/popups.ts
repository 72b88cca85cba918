import { takeTurns } from '../turns.ts';
import type { Transport } from './transport.ts';

/** The page's pop-ups: the application decides on every window that the page wants to open. */

/** A page's own window has the empty name, its pop-ups have theirs. */
export type TakeOver = (watched: Window, name: string) => void;

interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A pop-up that the application allows. */
interface AllowedPopup {
  title: string;
  background: string;
  place: Area;
}

/** As `window.open` of an empty page, but nothing waits: a new window takes the browser a while. */
export type OpenPopup = (name: string, features: string) => Promise<Window | null>;

const SIDES = { left: 'x', top: 'y', width: 'width', height: 'height' } as const;

/** The place and size that a call to open a window asks for. */
const askedArea = (features: string): Partial<Area> => {
  const area: Partial<Area> = {};
  for (const [, name, value] of features.matchAll(/(left|top|width|height)=(-?\d+)/g))
    area[SIDES[name as keyof typeof SIDES]] = Number(value);
  return area;
};

const featuresOf = ({ place: { x, y, width, height } }: AllowedPopup): string =>
  `popup,left=${x},top=${y},width=${width},height=${height}`;

interface Wish {
  address: string;
  features: string;
}

/** The whole program of a helper: what stands outside this function is not there. */
const openWishes = (): void => {
  addEventListener('message', ({ data: { address, features } }: MessageEvent<Wish>) => {
    window.open(address, '', features);
  });
};

/** A busy machine takes seconds for a new window. */
const LONGEST_OPENING_MS = 10_000;

/**
 * A frame of a foreign origin has a process of its own: that one waits while the browser makes the
 * window, and the page in it, which is of our origin, hands itself over.
 */
const createOpener = (shellAddress: string) => {
  const awaited = new Map<string, (opened: Window) => void>();
  addEventListener('shell-popup', (event) => {
    const opened = (event as CustomEvent<Window>).detail;
    const take = awaited.get(opened.location.hash.slice(1));
    // Whoever wanted it has given up.
    if (take) take(opened);
    else opened.close();
  });
  let helper: Promise<HTMLIFrameElement> | null = null;
  const startHelper = () =>
    new Promise<HTMLIFrameElement>((resolve) => {
      const frame = document.createElement('iframe');
      frame.hidden = true;
      frame.sandbox.add('allow-scripts', 'allow-popups', 'allow-popups-to-escape-sandbox');
      frame.srcdoc = `<script>(${openWishes})()</script>`;
      frame.onload = () => resolve(frame);
      document.documentElement.append(frame);
    });

  // While the browser makes a window for a page, it makes no second one.
  return takeTurns()(async (popup: AllowedPopup): Promise<Window | null> => {
    helper ??= startHelper();
    const { contentWindow } = await helper;
    const id = crypto.randomUUID();
    const address = `${shellAddress}/_shell/popup?color=${encodeURIComponent(popup.background)}#${id}`;
    const opened = new Promise<Window | null>((resolve) => {
      awaited.set(id, resolve);
      setTimeout(resolve, LONGEST_OPENING_MS, null);
    });
    contentWindow?.postMessage({ address, features: featuresOf(popup) } satisfies Wish, '*');
    return opened.finally(() => awaited.delete(id));
  });
};

export const answerWindowRequests = (
  transport: Transport,
  takeOver: TakeOver,
  shellAddress: string,
): OpenPopup => {
  const openNow = window.open.bind(window);
  const openAside = createOpener(shellAddress);

  const dress = (opened: Window, name: string, { title, background }: AllowedPopup): Window => {
    opened.document.title = title;
    opened.document.documentElement.style.background = background;
    const icon = document.querySelector<HTMLLinkElement>('link[rel=icon]');
    if (icon) opened.document.head.append(Object.assign(icon.cloneNode(), { href: icon.href }));
    takeOver(opened, name);
    return opened;
  };

  window.open = (address = '', name = '', features = '') => {
    const url = address === '' ? 'about:blank' : new URL(address, document.baseURI).href;
    const asked = [String(url), String(name), askedArea(features)];
    const popup = transport.sync('shell:window-open', asked) as AllowedPopup | null;
    // Without a name: one that an earlier page gave would lead to that page's window.
    const opened = popup && openNow('about:blank', '', featuresOf(popup));
    return opened && dress(opened, name, popup);
  };
  const openLink = (event: MouseEvent) => {
    const link = (event.target as Element | null)?.closest?.('a[href]') as HTMLAnchorElement | null;
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!link || event.defaultPrevented || (!wantsWindow && link.target !== '_blank')) return;
    event.preventDefault();
    window.open(link.href, '');
  };
  addEventListener('click', openLink);
  addEventListener('auxclick', openLink);

  return async (name, features) => {
    // Pages that another server sends could not reach into a window of ours.
    if (location.origin !== shellAddress) return window.open('about:blank', name, features);
    const asked = ['about:blank', name, askedArea(features)];
    const popup = (await transport.request('shell:window-open', asked)) as AllowedPopup | null;
    const opened = popup && (await openAside(popup));
    return opened && dress(opened, name, popup);
  };
};
