import { registerOnLinux } from './linux/links.ts';
import { registerOnMacos } from './macos/links.ts';
import { registerOnWindows } from './windows/links.ts';

export interface LinkHandler {
  scheme: string;
  name: string;
  /** The program and its arguments; the link follows them. */
  command: string[];
}

/** Makes the application the one that opens links of its scheme, for this user. */
export const registerLinkHandler = (
  handler: LinkHandler,
  system: NodeJS.Platform = process.platform,
): Promise<void> => {
  if (system === 'darwin') return registerOnMacos(handler);
  return system === 'win32' ? registerOnWindows(handler) : registerOnLinux(handler);
};
