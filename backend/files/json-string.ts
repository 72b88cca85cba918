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

/** Takes the escapes out in place and answers where the text ends now; null for what stays JSON's. */
const withoutEscapes = (bytes: Buffer, start: number, end: number): number | null => {
  let from = start;
  let to = start;
  while (from < end) {
    let byte = bytes[from++] as number;
    // Most bytes lie above the quote: two comparisons are enough for them.
    if (byte <= QUOTE) {
      if (byte === QUOTE || byte < 0x20) return null;
    } else if (byte === BACKSLASH) {
      byte = from < end ? (escaped[bytes[from++] as number] ?? 0) : 0;
      if (byte === 0) return null;
    }
    bytes[to++] = byte;
  }
  return to;
};

/**
 * The text of a JSON string between its quotes, at the speed of reading the file: JSON's own parser
 * takes twice as long over the escaped quotes of JSON in JSON. Works in place. Null for what is no
 * such string, and for rare escapes that are left to the parser.
 */
export const readJsonString = (bytes: Buffer, start: number, end: number): string | null => {
  const textEnd = withoutEscapes(bytes, start, end);
  return textEnd === null ? null : textOf(bytes.subarray(start, textEnd));
};
