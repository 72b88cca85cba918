/**
 * How a value crosses between a page and the back-end: JSON, then the byte arrays it held, as
 * bytes. What JSON would lose (bytes, numbers that are not finite, gaps in lists) is noted with its
 * place and put back on the other side.
 */

type Path = (string | number)[];

interface Loss {
  at: Path;
  bytes?: number;
  number?: string;
}

interface Envelope {
  value: unknown;
  losses?: Loss[];
}

const asBytes = (value: unknown): Uint8Array | null => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (!ArrayBuffer.isView(value)) return null;
  return new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength);
};

/** As `knownJson` makes it. */
export class KnownJson {
  readonly json: string;
  constructor(json: string) {
    this.json = json;
  }
}

/** Stands for a value of which only the JSON is known; it can only be the last of its message. */
export const knownJson = <Value>(json: string): Value => new KnownJson(json) as Value;

/** `at` is the way to the value: one list for the whole walk, copied only where something is lost. */
const withoutLosses = (value: unknown, at: Path, losses: Loss[], parts: Uint8Array[]): unknown => {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) losses.push({ at: at.slice(), number: String(value) });
    return value;
  }
  if (value === undefined) {
    losses.push({ at: at.slice() });
    return null;
  }
  if (typeof value !== 'object' || value === null) return value;
  const bytes = asBytes(value);
  if (bytes) {
    losses.push({ at: at.slice(), bytes: bytes.length });
    parts.push(bytes);
    return null;
  }
  let copy: Record<string | number, unknown> | null = null;
  const isList = Array.isArray(value);
  const members = value as Record<string | number, unknown>;
  const visit = (key: string | number) => {
    const member = members[key];
    if (member === undefined && !isList) return;
    at.push(key);
    const kept = withoutLosses(member, at, losses, parts);
    at.pop();
    if (kept === member) return;
    copy ??= (isList ? value.slice() : { ...value }) as Record<string | number, unknown>;
    copy[key] = kept;
  };
  if (isList) for (let index = 0; index < value.length; index++) visit(index);
  else for (const key in members) visit(key);
  return copy ?? value;
};

const LAST_ITEM = 'null]}';

/** The JSON text and, after it, the byte arrays that it leaves out. */
export const encode = (value: unknown): { text: string; parts: Uint8Array[] } => {
  const last: unknown = Array.isArray(value) ? value.at(-1) : null;
  if (last instanceof KnownJson) {
    const { text, parts } = encode([...(value as unknown[]).slice(0, -1), null]);
    return { text: `${text.slice(0, -LAST_ITEM.length)}${last.json}]}`, parts };
  }
  const losses: Loss[] = [];
  const parts: Uint8Array[] = [];
  const envelope: Envelope = { value: withoutLosses(value, [], losses, parts) };
  if (losses.length > 0) envelope.losses = losses;
  return { text: JSON.stringify(envelope), parts };
};

/** A path may lead through the message alone: by way of a prototype it would change every object. */
const ownMember = (place: Record<string | number, unknown>, name: string | number): unknown => {
  if (!Object.hasOwn(place, name)) throw new Error('The message is damaged');
  return place[name];
};

export const decode = (text: string, bytes?: Uint8Array): unknown => {
  const envelope: Envelope = JSON.parse(text);
  if (!envelope.losses) return envelope.value;
  const root = { value: envelope.value };
  let offset = 0;
  for (const { at, bytes: length, number } of envelope.losses) {
    const path: Path = ['value', ...at];
    const last = path.pop() as string | number;
    let place = root as Record<string | number, unknown>;
    for (const step of path) place = ownMember(place, step) as typeof place;
    ownMember(place, last);
    if (length !== undefined && bytes) {
      place[last] = bytes.subarray(offset, offset + length);
      offset += length;
    } else place[last] = number === undefined ? undefined : Number(number);
  }
  return root.value;
};

/**
 * One message as bytes: the text's length, the text, the parts. Blanks after the text let the first
 * part begin where numbers of any width may be read in place.
 */
export const frameHead = (text: string): Uint8Array => {
  const body = new TextEncoder().encode(text);
  const head = new Uint8Array(Math.ceil((4 + body.length) / 8) * 8).fill(0x20);
  new DataView(head.buffer).setUint32(0, head.length - 4);
  head.set(body, 4);
  return head;
};

export const decodeFrame = (frame: Uint8Array): unknown => {
  const length = new DataView(frame.buffer, frame.byteOffset).getUint32(0);
  const text = new TextDecoder().decode(frame.subarray(4, 4 + length));
  return decode(text, frame.subarray(4 + length));
};

/** A browser takes ten times as long over a text that is much longer. */
const LONGEST_PIECE = 1 << 16;
/** No message begins with these. */
const [MORE, LAST] = ['+', '='];

const isLowSurrogate = (unit: number): boolean => unit >= 0xdc00 && unit <= 0xdfff;

/** A long text in pieces that are sent one after the other. */
export const cutText = (text: string): string[] => {
  if (text.length <= LONGEST_PIECE) return [text];
  const pieces: string[] = [];
  for (let from = 0; from < text.length; ) {
    let to = from + LONGEST_PIECE;
    if (isLowSurrogate(text.charCodeAt(to))) to++;
    pieces.push((to < text.length ? MORE : LAST) + text.slice(from, to));
    from = to;
  }
  return pieces;
};

/** Takes what comes of texts, and answers each that is whole; null while more is to come. */
export const createTextJoiner = (): ((piece: string) => string | null) => {
  let begun = '';
  return (piece) => {
    if (piece.startsWith(MORE)) {
      begun += piece.slice(1);
      return null;
    }
    if (!piece.startsWith(LAST)) return piece;
    const whole = begun + piece.slice(1);
    begun = '';
    return whole;
  };
};
