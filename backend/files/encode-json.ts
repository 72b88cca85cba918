import { isRecord, type JsonRecord } from '../../common/record.ts';

const CHUNK = 1 << 18;
const LONGEST_TEXT = 1 << 15;
const LONGEST_LIST = 256;
const DEEPEST = 4;
/** UTF-8 needs at most this many bytes for a unit of a string. */
const BYTES_A_UNIT = 3;

const isLowSurrogate = (unit: number): boolean => unit >= 0xdc00 && unit <= 0xdfff;

const MOST_SPARE = 64;
const spare: Buffer[] = [];

/** Pieces of one long text, each of whole characters. */
export class LongText {
  readonly pieces: string[];
  constructor(pieces: string[]) {
    this.pieces = pieces;
  }
}

/** A value that is known as its JSON alone, which is written as it is. */
export class KnownJson extends LongText {}

export type EncodeJson = (value: unknown) => Buffer[];

/**
 * Lends what `JSON.stringify` makes of plain data, as bytes that are valid until `use` returns. It
 * goes piece by piece in memory that is used again: a new string or buffer of many megabytes takes
 * several times as long to make.
 */
export const withJson = <T>(use: (encode: EncodeJson) => T): T => {
  const lent: Buffer[] = [];
  const takeChunk = (size: number): Buffer => {
    if (size > CHUNK) return Buffer.allocUnsafeSlow(size);
    const chunk = spare.pop() ?? Buffer.allocUnsafeSlow(CHUNK);
    lent.push(chunk);
    return chunk;
  };
  try {
    return use((value) => encode(value, takeChunk));
  } finally {
    spare.push(...lent.slice(0, MOST_SPARE - spare.length));
  }
};

const encode = (value: unknown, takeChunk: (size: number) => Buffer): Buffer[] => {
  const full: Buffer[] = [];
  let chunk = takeChunk(CHUNK);
  let length = 0;

  const put = (text: string): void => {
    const needed = text.length * BYTES_A_UNIT;
    if (length + needed > chunk.length) {
      full.push(chunk.subarray(0, length));
      chunk = takeChunk(needed);
      length = 0;
    }
    length += chunk.write(text, length);
  };

  /** Puts a piece of something longer without the signs around it. */
  const putInner = (part: unknown): void => put(JSON.stringify(part).slice(1, -1));

  const inParts = (text: string, take: (part: string) => void): void => {
    for (let start = 0; start < text.length; ) {
      let end = start + LONGEST_TEXT;
      if (isLowSurrogate(text.charCodeAt(end))) end++;
      take(text.slice(start, end));
      start = end;
    }
  };

  const putText = (pieces: string[]): void => {
    put('"');
    for (const piece of pieces) inParts(piece, putInner);
    put('"');
  };

  const putList = (list: unknown[]): void => {
    for (let start = 0; start < list.length; start += LONGEST_LIST) {
      put(start === 0 ? '[' : ',');
      putInner(list.slice(start, start + LONGEST_LIST));
    }
    put(']');
  };

  const walk = (part: unknown, depth: number): void => {
    if (part instanceof KnownJson) for (const piece of part.pieces) inParts(piece, put);
    else if (part instanceof LongText) putText(part.pieces);
    else if (typeof part === 'string' && part.length > LONGEST_TEXT) putText([part]);
    else if (Array.isArray(part) && part.length > LONGEST_LIST) putList(part);
    else if (isRecord(part) && depth < DEEPEST) putRecord(part, depth);
    else put(JSON.stringify(part));
  };

  const putRecord = (record: JsonRecord, depth: number): void => {
    let before = '{';
    for (const [key, member] of Object.entries(record)) {
      if (member === undefined) continue;
      put(`${before}${JSON.stringify(key)}:`);
      walk(member, depth + 1);
      before = ',';
    }
    put(before === '{' ? '{}' : '}');
  };

  walk(value, 0);
  return [...full, chunk.subarray(0, length)];
};
