import { textOf } from './read-json.ts';

const QUOTE = 0x22;
const BACKSLASH = 0x5c;

const escaped = new Uint8Array(128);
for (const [letter, meant] of Object.entries({
  '"': '"',
  '\\': '\\',
  '/': '/',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
})) {
  escaped[letter.charCodeAt(0)] = meant.charCodeAt(0);
}

/**
 * The text of a JSON string between its quotes, at the speed of reading the file: JSON's own parser
 * takes twice as long over the escaped quotes of JSON in JSON. Works in place. Null for what is no
 * such string, and for rare escapes that are left to the parser.
 */
export const readJsonString = (bytes: Buffer, start: number, end: number): string | null => {
  let from = start;
  let to = start;
  while (from < end) {
    let byte = bytes[from++] as number;
    if (byte === BACKSLASH) {
      byte = from < end ? (escaped[bytes[from++] as number] ?? 0) : 0;
      if (byte === 0) return null;
    } else if (byte === QUOTE || byte < 0x20) return null;
    bytes[to++] = byte;
  }
  return textOf(bytes.subarray(start, to));
};
