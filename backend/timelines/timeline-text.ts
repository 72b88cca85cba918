import { pathToFileURL } from 'node:url';

/** How editor timelines write texts and files. */

// biome-ignore lint/suspicious/noControlCharactersInRegex: no XML may hold them, escaped or not
const UNWRITABLE = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]|\p{Surrogate}/gu;

export const escXml = (text: string): string =>
  text
    .replace(UNWRITABLE, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

export const fileUrl = (path: string): string => pathToFileURL(path).href;

/** Attributes without a value are left out. */
export const element = (
  name: string,
  attributes: Record<string, string | number | undefined>,
  ...content: string[]
): string => {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => ` ${key}="${escXml(String(value))}"`)
    .join('');
  const inside = content.join('');
  return inside ? `<${name}${written}>${inside}</${name}>` : `<${name}${written}/>`;
};
