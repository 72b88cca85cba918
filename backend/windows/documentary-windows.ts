/*
 * The policy answers a page's request for a blank popup by the popup's name, and the window that
 * comes of it is recorded in a shared map, so a second request for the same panel focuses the
 * first window instead of opening another. A window leaves the map when it closes.
 */
import type { PopupOptions, ShellWindow } from '../../shell/types.ts';
import type { PopupPolicy } from './popup-policy.ts';

/** Two panels of the documentary editor may stand in windows of their own, one of each. */

const TITLES: Readonly<Record<string, string>> = {
  'tovix-clips': 'Clips',
  'tovix-request': 'Request',
};

export const createDocumentaryWindows = () => {
  const open = new Map<string, ShellWindow>();

  const policy: PopupPolicy = (address, name) => {
    const title = TITLES[name];
    if (address !== 'about:blank' || !title) return undefined;
    const existing = open.get(name);
    if (existing && !existing.destroyed) {
      existing.focus().catch(() => {});
      return { allow: false };
    }
    const popup: PopupOptions = {
      title,
      background: '#f7f7f8',
      width: 360,
      height: 360,
      minWidth: 360,
      minHeight: 260,
    };
    return { allow: true, popup };
  };

  return {
    policy,
    created: (window: ShellWindow, name: string): void => {
      if (!(name in TITLES)) return;
      open.set(name, window);
      window.on('closed', () => {
        // A late close of an older window must not drop a newer one stored under the same name.
        if (open.get(name) === window) open.delete(name);
      });
    },
  };
};
