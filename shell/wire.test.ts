/*
 * Sends values through the encoding and back, as text alone or as a whole frame, and checks that
 * they arrive as they were. Long texts are also cut into pieces and joined again, and messages
 * whose noted places lead outside their own value must be refused.
 */
import { expect, test } from 'vitest';
import {
  createTextJoiner,
  cutText,
  decode,
  decodeFrame,
  encode,
  frameHead,
  knownJson,
} from './wire.ts';

/**
 * Copying the joined buffer into a new array makes the frame start at offset 0 of its own memory,
 * so where a part lies in the frame is also where it lies in the buffer.
 */
const throughFrame = (value: unknown): unknown => {
  const { text, parts } = encode(value);
  return decodeFrame(new Uint8Array(Buffer.concat([frameHead(text), ...parts])));
};

test('bytes, numbers without end and gaps come back where they were', () => {
  const value = {
    name: 'חתונה 💍',
    frames: [new Uint8Array([1, 2, 3]), { data: new Uint8Array(0) }, Buffer.from('end')],
    limits: [Number.POSITIVE_INFINITY, Number.NaN, undefined, 4],
  };
  const copy = throughFrame(value) as typeof value;
  expect(copy.name).toBe(value.name);
  expect([...(copy.frames[0] as Uint8Array)]).toEqual([1, 2, 3]);
  expect((copy.frames[1] as { data: Uint8Array }).data).toHaveLength(0);
  expect(Buffer.from(copy.frames[2] as Uint8Array).toString()).toBe('end');
  expect(copy.limits).toEqual([Number.POSITIVE_INFINITY, Number.NaN, undefined, 4]);
  // Encoding puts null where bytes were, but in a copy: the sender's own value keeps its three
  // bytes.
  expect(value.frames[0]).toHaveLength(3);
});

test('plain values travel as their JSON alone', () => {
  const { text, parts } = encode([1, 'get-file', [{ path: '/a', rotation: null }]]);
  expect(parts).toEqual([]);
  expect(decode(text)).toEqual([1, 'get-file', [{ path: '/a', rotation: null }]]);
});

test('a value of which only the JSON is known arrives as itself', () => {
  // The name holds the very text that `encode` cuts from the end of its JSON. It survives because
  // the cut goes by length, before the known JSON is put in.
  const value = { name: 'null]}', films: [null] };
  expect(decode(encode([7, true, knownJson(JSON.stringify(value))]).text)).toEqual([
    7,
    true,
    value,
  ]);
});

test('texts of any length arrive in pieces as they were, one after the other', () => {
  // Each ring takes two UTF-16 units. After the 9 units of '{"long":"' the first cut, at 65,536,
  // falls inside a pair and moves on by one; after the 12 units of '{"longer":"x' it falls between
  // pairs.
  const rings = '💍'.repeat(100_000);
  const sent = ['{"short":1}', `{"long":"${rings}"}`, `{"longer":"x${rings}${rings}"}`, '{}'];
  const join = createTextJoiner();
  // What crosses is UTF-8, in which half a pair is lost.
  const pieces = sent.flatMap(cutText).map((piece) => Buffer.from(piece).toString());
  // A piece has at most 65,536 units, one more to complete a pair, and its mark: 65,538.
  expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThan(70_000);
  expect(pieces.map(join).filter((text) => text !== null)).toEqual(sent);
});

test('numbers among the bytes can be read in place', () => {
  // Four name lengths end the JSON at four different places, so the blanks in the head have to
  // make up a different gap each time. Without them `Float32Array` would throw at an offset that
  // is no multiple of 4.
  for (const name of ['a', 'ab', 'abc', 'abcd']) {
    const sent = { name, data: Float32Array.of(0.5, -1) };
    const { data } = throughFrame(sent) as { data: Uint8Array<ArrayBuffer> };
    expect([...new Float32Array(data.buffer, data.byteOffset, 2)]).toEqual([0.5, -1]);
  }
});

test.each([
  ['a prototype', ['__proto__', 'poisoned']],
  ['an inherited member', ['toString', 'poisoned']],
  ['a member that is not there', ['poisoned']],
])('a message changes nothing by way of %s', (_name, at) => {
  // The message is written by hand, as `encode` notes only places that it has walked through. Were
  // the first path followed, the 1 would land on the prototype that all plain objects share, which
  // the fresh object below would show.
  const text = JSON.stringify({ value: {}, losses: [{ at, number: '1' }] });
  expect(() => decode(text)).toThrow('The message is damaged');
  expect({}).not.toHaveProperty('poisoned');
});
