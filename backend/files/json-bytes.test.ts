/*
 * Holds the hand-made JSON encoder and string reader against JSON itself, which is the measure in
 * every test. Encoded bytes are only lent, so they are turned into text before withJson returns.
 */
import { expect, test } from 'vitest';
import { KnownJson, LongText, withJson } from './encode-json.ts';
import { readJsonString } from './json-string.ts';

const long = '"שלום"\\ \ud83d\ude00\n\x1f/'.repeat(20_000);

test.each([
  ['a long text with pairs on every border', [`x${long}`, `xy${long}`, long]],
  ['a long list', Array.from({ length: 1000 }, (_none, index) => ({ index, none: undefined }))],
  ['256 and 257 items', { a: Array(256).fill('x'), b: Array(257).fill(undefined) }],
  ['members without a value', { a: undefined, b: null, c: {}, d: { e: undefined }, 'ש"': [] }],
  ['deep records', { a: { b: { c: { d: { e: { f: [long] } } } } } }],
  ['half a pair', '\ud83d'.repeat(40_000)],
  ['nothing', null],
])('encodes %s as JSON does', (_case, value) => {
  const text = withJson((encode) => {
    const first = encode(value);
    // A second encoding within the same loan must not write over the bytes of the first.
    encode([long]);
    return Buffer.concat(first).toString();
  });
  expect(text === JSON.stringify(value)).toBe(true);
});

test('what comes in pieces is encoded as if it were whole', () => {
  const json = new KnownJson(['{"x":', JSON.stringify(long), ',"y":', '[1]', '}']);
  // Each repeat of the long text has 13 units with the pair at 8 and 9. The sixth cut, at 196,608,
  // would fall on unit 9, so the encoder moves it one further.
  const value = { json, text: new LongText([long, '', '"end"']) };
  const text = withJson((encode) => Buffer.concat(encode(value)).toString());
  const whole = { json: { x: long, y: [1] }, text: `${long}"end"` };
  expect(text === JSON.stringify(whole)).toBe(true);
});

test('reads a JSON string as JSON does, or leaves it to it', () => {
  // The reader works in place, so each call gets new bytes; the range leaves out the outer quotes.
  const read = (json: string) => {
    const bytes = Buffer.from(json);
    return readJsonString(bytes, 1, bytes.length - 1);
  };
  for (const text of ['', 'plain', 'ש\ud83d\ude00', '"\\/\b\f\n\r\t', JSON.stringify({ long })])
    expect(read(JSON.stringify(text))).toBe(text);
  for (const left of ['"\\u001f"', '"a"b"', '"a\nb"', '"\\x"', '"a\\"'])
    expect(read(left)).toBeNull();
});
