import type { Bytes } from '../../common/bridge/media.ts';

/**
 * An MP3 does not say where its moments lie: a browser that seeks in it guesses, and may be tenths of
 * a second away. The head of an MP4 lists the place of every frame, so the frames get such a head.
 * The package mediabunny writes one too, but takes 50 times as long at least.
 */

interface Frame {
  size: number;
  samples: number;
  rate: number;
  channels: number;
  /** Half the rates of the first standard, and below. */
  isLow: boolean;
}

const BITRATES = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const LOW_BITRATES = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];
const RATES = [44_100, 48_000, 32_000];
/** By the header's version; its second value means nothing. */
const RATE_DIVISORS = [4, 0, 2, 1];

/** Version, layer and rate. */
const SAME_IN_ALL_FRAMES = 0xfffe0c00 | 0;

const sizeOfFrame = (head: number, bitrates: number[], samples: number, rate: number): number => {
  const bitrate = bitrates[(head >>> 12) & 15];
  return bitrate ? Math.floor((samples * 125 * bitrate) / rate) + ((head >>> 9) & 1) : 0;
};

const readFrame = (file: DataView, at: number): Frame | null => {
  if (at + 4 > file.byteLength) return null;
  const head = file.getUint32(at);
  const isLayer3 = head >>> 21 === 0x7ff && ((head >>> 17) & 3) === 1;
  const divisor = RATE_DIVISORS[(head >>> 19) & 3] ?? 0;
  const isLow = divisor > 1;
  const rate = divisor && (RATES[(head >>> 10) & 3] ?? 0) / divisor;
  if (!isLayer3 || !rate) return null;
  const samples = isLow ? 576 : 1152;
  const size = sizeOfFrame(head, isLow ? LOW_BITRATES : BITRATES, samples, rate);
  if (!size) return null;
  return { size, samples, rate, channels: ((head >>> 6) & 3) === 3 ? 1 : 2, isLow };
};

const textAt = (file: DataView, at: number, length: number): string =>
  at + length > file.byteLength
    ? ''
    : String.fromCharCode(...new Uint8Array(file.buffer, file.byteOffset + at, length));

/** The tags in front of the music end here. */
const skipTags = (file: DataView): number => {
  let at = 0;
  while (textAt(file, at, 10).startsWith('ID3')) {
    const size = [6, 7, 8, 9].reduce((sum, byte) => sum * 128 + file.getUint8(at + byte), 0);
    const hasFoot = (file.getUint8(at + 5) & 16) !== 0;
    at += 10 + size + (hasFoot ? 10 : 0);
  }
  return at;
};

/** Samples that the encoder added to the music. */
interface Padding {
  /** Left out in front, in whole frames: of a part of one browsers take away twice as much. */
  start: number;
  /** On both sides together. */
  total: number;
}

const NO_PADDING: Padding = { start: 0, total: 0 };

/** The first frame's tag ends within so many bytes. */
const LONGEST_TAG = 256;
/** What decoders add of their own. */
const DECODER_DELAY = 529;

/** The first frame may tell of the others instead of sounding; null when it sounds. */
const readPadding = (file: DataView, at: number, frame: Frame): Padding | null => {
  const { isLow, channels, samples } = frame;
  if (textAt(file, at + 36, 4) === 'VBRI') return NO_PADDING;
  const sides = isLow ? [9, 17] : [17, 32];
  const tag = at + 4 + (sides[channels - 1] as number);
  if (!['Xing', 'Info'].includes(textAt(file, tag, 4))) return null;
  const flags = file.getUint32(tag + 4);
  const fields = [4, 4, 100, 4].filter((_, field) => flags & (1 << field));
  const encoder = fields.reduce((sum, length) => sum + length, tag + 8);
  if (!['LAME', 'Lavf', 'Lavc'].includes(textAt(file, encoder, 4))) return NO_PADDING;
  const padding = file.getUint32(encoder + 20) & 0xffffff;
  const start = (padding >>> 12) + DECODER_DELAY;
  const end = Math.max(0, (padding & 4095) - DECODER_DELAY);
  return { start: Math.round(start / samples) * samples, total: start + end };
};

/** The frames from a place on, up to the first thing that is none of them. */
const readSizes = (file: DataView, start: number, { samples, rate, isLow }: Frame): number[] => {
  const kind = file.getUint32(start) & SAME_IN_ALL_FRAMES;
  const bitrates = isLow ? LOW_BITRATES : BITRATES;
  const sizes: number[] = [];
  let at = start;
  while (at + 4 <= file.byteLength) {
    const head = file.getUint32(at);
    const size = sizeOfFrame(head, bitrates, samples, rate);
    if ((head & SAME_IN_ALL_FRAMES) !== kind || !size || at + size > file.byteLength) break;
    sizes.push(size);
    at += size;
  }
  return sizes;
};

const bytesOf = (text: string): number[] => Array.from(text, (letter) => letter.charCodeAt(0));

const numberList = (values: number[]): Bytes => {
  const view = new DataView(new ArrayBuffer(values.length * 4));
  for (let index = 0; index < values.length; index++)
    view.setUint32(index * 4, values[index] as number);
  return new Uint8Array(view.buffer);
};

const numbers = (...values: number[]): Bytes => numberList(values);

const box = (type: string, ...contents: Bytes[]): Bytes => {
  const size = contents.reduce((sum, { length }) => sum + length, 8);
  const bytes = new Uint8Array(size);
  bytes.set(numbers(size));
  bytes.set(bytesOf(type), 4);
  let at = 8;
  for (const content of contents) {
    bytes.set(content, at);
    at += content.length;
  }
  return bytes;
};

interface Track {
  frame: Frame;
  /** Of all frames, in bytes. */
  sizes: number[];
  padding: Padding;
}

const UNIT_MATRIX = [0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000];

const sampleDescription = ({ rate, channels, isLow }: Frame): Bytes => {
  const codec = isLow ? 0x69 : 0x6b;
  const decoder = [4, 13, codec, 0x15, ...Array(11).fill(0)];
  const description = new Uint8Array([3, 3 + decoder.length + 3, 0, 1, 0, ...decoder, 6, 1, 2]);
  const sound = numbers(0, 1, 0, 0, channels * 0x10000 + 16, 0, (rate & 0xffff) * 0x10000);
  return box('stsd', numbers(0, 1), box('mp4a', sound, box('esds', numbers(0), description)));
};

const movie = ({ frame, sizes, padding }: Track): Bytes => {
  const { samples, rate } = frame;
  const length = sizes.length * samples;
  const heard = Math.max(0, length - Math.max(padding.start, padding.total));
  const table = box(
    'stbl',
    sampleDescription(frame),
    box('stts', numbers(0, 1, sizes.length, samples)),
    box('stsc', numbers(0, 1, 1, sizes.length, 1)),
    box('stsz', numbers(0, 0, sizes.length), numberList(sizes)),
    // The last number is the place of the first frame.
    box('stco', numbers(0, 1, 0)),
  );
  const source = box('dinf', box('dref', numbers(0, 1), box('url ', numbers(1))));
  const handler = new Uint8Array([...numbers(0, 0), ...bytesOf('soun'), ...Array(13).fill(0)]);
  return box(
    'moov',
    box(
      'mvhd',
      numbers(
        0,
        0,
        0,
        rate,
        heard,
        0x10000,
        0x1000000,
        0,
        0,
        ...UNIT_MATRIX,
        ...Array(6).fill(0),
        2,
      ),
    ),
    box(
      'trak',
      box('tkhd', numbers(3, 0, 0, 1, 0, heard, 0, 0, 0, 0x1000000, ...UNIT_MATRIX, 0, 0)),
      box('edts', box('elst', numbers(0, 1, heard, padding.start, 0x10000))),
      box(
        'mdia',
        box('mdhd', numbers(0, 0, 0, rate, length, 0x55c40000)),
        box('hdlr', handler),
        box('minf', box('smhd', numbers(0, 0)), source, table),
      ),
    ),
  );
};

/** The same music with its index, in parts for a blob; null when the file is not a plain MP3. */
export const indexMp3 = (bytes: Bytes): Bytes[] | null => {
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let start = skipTags(file);
  const frame = readFrame(file, start);
  if (!frame || file.byteLength - start < LONGEST_TAG) return null;
  const padding = readPadding(file, start, frame);
  if (padding) start += frame.size;

  const sizes = readSizes(file, start, frame);
  const length = sizes.reduce((sum, size) => sum + size, 0);
  // Tags may follow the music, but not much else.
  const rest = bytes.length - start - length;
  if (sizes.length < 2 || rest > 0.02 * bytes.length + 4096) return null;

  const brand = new Uint8Array(bytesOf('isom'));
  const type = box('ftyp', brand, numbers(0), brand);
  const head = movie({ frame, sizes, padding: padding ?? NO_PADDING });
  const dataHead = new Uint8Array([...numbers(length + 8), ...bytesOf('mdat')]);
  const dataAt = type.length + head.length + dataHead.length;
  new DataView(head.buffer).setUint32(head.length - 4, dataAt);
  return [type, head, dataHead, bytes.subarray(start, start + length)];
};
