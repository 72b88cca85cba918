import { extname, posix, win32 } from 'node:path';

/** Media and pictures that pages may be shown; nothing else on the disk is ever served to them. */
export const SERVE_SAFE_EXTS: ReadonlySet<string> = new Set([
  ...['mp4', 'mov', 'mkv', 'avi', 'm4v', 'mxf', 'webm'],
  ...['mp3', 'm4a', 'aac', 'wav', 'ogg', 'flac', 'aiff', 'aif'],
  ...['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp'],
]);

/** Content types of sound, by extension without the dot. */
export const AUDIO_MIME: Readonly<Record<string, string>> = {
  mp3: 'audio/mpeg',
  mp4: 'audio/mp4',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  aiff: 'audio/aiff',
  aif: 'audio/aiff',
};

/** The extension in lower case, without the dot. */
export const extensionOf = (path: string): string => extname(path).slice(1).toLowerCase();

export const isServeSafePath = (path: unknown): path is string =>
  typeof path === 'string' && !path.includes('\0') && SERVE_SAFE_EXTS.has(extensionOf(path));

/** The address under which pages show a local file. */
export const mediaUrl = (path: string, platform: NodeJS.Platform = process.platform): string => {
  const normal = (platform === 'win32' ? win32 : posix).normalize(path).replaceAll('\\', '/');
  const rooted = normal.startsWith('/') ? normal : `/${normal}`;
  return `media://localhost${rooted.split('/').map(encodeURIComponent).join('/')}`;
};
