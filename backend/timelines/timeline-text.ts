import { pathToFileURL } from 'node:url';

/** How editor timelines write texts and files. */

export const escXml = (text: string): string =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

export const fileUrl = (path: string): string => pathToFileURL(path).href;
