/*
 * Registers a link scheme for the current user by writing three registry values with `reg`, one
 * after the other.
 */
import type { LinkHandler } from '../link-registration.ts';
import { outputOf } from '../programs.ts';

/** The user's own classes need no administrator. */
export const registerOnWindows = async ({ scheme, name, command }: LinkHandler): Promise<void> => {
  const place = `HKCU\\Software\\Classes\\${scheme}`;
  // Quotes keep a path with spaces in one piece, and Windows puts the opened link in place of %1:
  // "C:\My App\app.exe" "%1".
  const start = [...command, '%1'].map((part) => `"${part}"`).join(' ');
  const write = (key: string, value: string[], text: string) =>
    outputOf('reg', ['add', key, ...value, '/t', 'REG_SZ', '/d', text, '/f']);
  await write(`${place}\\shell\\open\\command`, ['/ve'], start);
  await write(place, ['/ve'], `URL:${name}`);
  // The value is empty because its presence alone tells Windows that the class is a link scheme.
  await write(place, ['/v', 'URL Protocol'], '');
};
