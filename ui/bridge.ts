import type { DesktopBridge } from '../common/bridge/table.ts';
import { type Settings, settingsFrom } from '../common/settings.ts';

declare global {
  interface Window {
    desktopBridge?: DesktopBridge;
    tovixSettings?: Settings;
    /** As `open` of an empty page, but this one does not stand still meanwhile. */
    openPopup?(name: string, features: string): Promise<Window | null>;
  }
}

/** The back-end's methods; undefined in a plain browser page. */
export const desktopBridge = (): DesktopBridge | undefined => globalThis.window?.desktopBridge;

export const settings = (): Settings => globalThis.window?.tovixSettings ?? settingsFrom({});
