import type { Bytes } from '../../../common/bridge/media.ts';
import {
  type Box,
  findBox,
  type Range,
  readBoxType,
  readClock,
  viewOf,
  walkBoxes,
} from '../../../common/media/mp4-boxes.ts';

/** Where every compressed picture of a file lies and when it is shown; times in `timescale` units. */
export interface Mp4VideoTrack {
  codec: string;
  /** The decoder's configuration as the file carries it. */
  description: Bytes;
  /** As it is seen before its rotation, however wide the pixels are. */
  width: number;
  height: number;
  rotation: number;
  timescale: number;
  /** A clip that was cut without new encoding still holds so much from before its beginning. */
  hidden: number;
  /** Seconds. */
  duration: number;
  sampleCount: number;
  offsets: Float64Array;
  /** Null when all samples are `uniformSize` bytes long. */
  sizes: Uint32Array | null;
  uniformSize: number;
  dts: Float64Array;
  cts: Float64Array;
  /** 1 for a sample that decodes without others. */
  sync: Uint8Array;
}

export interface SampleEntry {
  codec: string;
  description: Bytes | null;
  format: string;
  width: number;
  height: number;
}

const VISUAL_ENTRY_HEADER = 86;
/** Days of film. What claims more is damaged, and its tables would take all memory. */
const MOST_SAMPLES = 12_000_000;

const requiredBox = (view: DataView, parent: Range, type: string): Box => {
  const box = findBox(view, parent, type);
  if (!box) throw new Error(`no ${type} box`);
  return box;
};

/** Headers and tables begin with a version and three bytes of flags. */
const readVersion = (view: DataView, { start }: Box) => ({
  version: view.getUint8(start),
  body: start + 4,
});

const hexByte = (value: number | undefined): string => (value ?? 0).toString(16).padStart(2, '0');

const avcCodec = (configuration: Bytes): string =>
  `avc1.${hexByte(configuration[1])}${hexByte(configuration[2])}${hexByte(configuration[3])}`;

const hevcCodec = (configuration: Bytes): string => {
  const [profile, level] = [configuration[1], configuration[12]];
  if (profile === undefined || level === undefined) return 'hvc1.1.6.L153.B0';
  return `hvc1.${profile & 0x1f}.4.L${level}.B0`;
};

/** The first entry of an `stsd` box. */
export const parseSampleEntry = (view: DataView, list: Box, bytes: Bytes): SampleEntry | null => {
  const { body } = readVersion(view, list);
  if (view.getUint32(body) < 1) return null;
  const entry = body + 4;
  const format = readBoxType(view, entry + 4);
  const inside = {
    start: entry + VISUAL_ENTRY_HEADER,
    end: Math.min(entry + view.getUint32(entry), list.end),
  };
  const avc = findBox(view, inside, 'avcC');
  const configuration = avc ?? findBox(view, inside, 'hvcC');
  const description = configuration && bytes.slice(configuration.start, configuration.end);
  let codec = format;
  if (description) codec = avc ? avcCodec(description) : hevcCodec(description);
  return {
    codec,
    description,
    format,
    width: view.getUint16(entry + 32),
    height: view.getUint16(entry + 34),
  };
};

/** Where a track's header tells how its picture is turned, and then how large it is. */
const matrixOf = (view: DataView, trackHeader: Box): number => {
  const { version, body } = readVersion(view, trackHeader);
  return body + (version === 1 ? 48 : 36);
};

const readSize = (view: DataView, trackHeader: Box): { width: number; height: number } | null => {
  const at = matrixOf(view, trackHeader) + 36;
  const [width, height] = [view.getUint32(at) / 0x10000, view.getUint32(at + 4) / 0x10000];
  return width > 0 && height > 0 ? { width, height } : null;
};

const readRotation = (view: DataView, trackHeader: Box): number => {
  const matrix = matrixOf(view, trackHeader);
  const a = view.getInt32(matrix) / 0x10000;
  const b = view.getInt32(matrix + 4) / 0x10000;
  if (a === -1) return 180;
  if (a === 0 && b === 1) return 90;
  if (a === 0 && b === -1) return 270;
  return 0;
};

/** Where in its media a track begins, by its list of edits. */
const readBeginning = (view: DataView, track: Range): number => {
  const edits = findBox(view, track, 'edts');
  const list = edits && findBox(view, edits, 'elst');
  if (!list) return 0;
  const { version, body } = readVersion(view, list);
  const size = version === 1 ? 20 : 12;
  for (let edit = 0; edit < view.getUint32(body); edit++) {
    const at = body + 4 + edit * size;
    const time = version === 1 ? Number(view.getBigInt64(at + 8)) : view.getInt32(at + 4);
    // One below 0 is a wait in front of the first picture.
    if (time >= 0) return time;
  }
  return 0;
};

const readSizes = (view: DataView, table: Box) => {
  const { body } = readVersion(view, table);
  const uniformSize = view.getUint32(body);
  const sampleCount = view.getUint32(body + 4);
  if (sampleCount > MOST_SAMPLES) throw new Error('more samples than a film has');
  if (uniformSize) return { uniformSize, sampleCount, sizes: null };
  const sizes = new Uint32Array(sampleCount);
  for (let i = 0; i < sampleCount; i++) sizes[i] = view.getUint32(body + 8 + i * 4);
  return { uniformSize, sampleCount, sizes };
};

/** Calls back with each run of a table that gives many samples one value. */
const eachRun = (
  view: DataView,
  entries: number,
  sampleCount: number,
  visit: (from: number, to: number, valueOffset: number) => void,
): void => {
  const entryCount = view.getUint32(entries);
  let sample = 0;
  for (let entry = 0; entry < entryCount && sample < sampleCount; entry++) {
    const offset = entries + 4 + entry * 8;
    const runEnd = Math.min(sample + view.getUint32(offset), sampleCount);
    visit(sample, runEnd, offset + 4);
    sample = runEnd;
  }
};

const readDecodeTimes = (view: DataView, table: Box, sampleCount: number): Float64Array => {
  const times = new Float64Array(sampleCount);
  const { body } = readVersion(view, table);
  let time = 0;
  eachRun(view, body, sampleCount, (from, to, valueOffset) => {
    const delta = view.getUint32(valueOffset);
    for (let sample = from; sample < to; sample++) {
      times[sample] = time;
      time += delta;
    }
  });
  return times;
};

const readPresentationTimes = (
  view: DataView,
  table: Box | null,
  dts: Float64Array,
): Float64Array => {
  if (!table) return dts;
  const times = dts.slice();
  const { version, body } = readVersion(view, table);
  eachRun(view, body, times.length, (from, to, valueOffset) => {
    const shift = version === 1 ? view.getInt32(valueOffset) : view.getUint32(valueOffset);
    for (let sample = from; sample < to; sample++) times[sample] = (dts[sample] as number) + shift;
  });
  return times;
};

const readSync = (view: DataView, table: Box | null, sampleCount: number): Uint8Array => {
  const sync = new Uint8Array(sampleCount);
  if (!table) return sync.fill(1);
  const { body } = readVersion(view, table);
  const entryCount = view.getUint32(body);
  for (let entry = 0; entry < entryCount; entry++) {
    const sample = view.getUint32(body + 4 + entry * 4) - 1;
    if (sample < sampleCount) sync[sample] = 1;
  }
  return sync;
};

const readOffsets = (
  view: DataView,
  tables: Box,
  { sampleCount, sizes, uniformSize }: ReturnType<typeof readSizes>,
): Float64Array => {
  const runs = readVersion(view, requiredBox(view, tables, 'stsc')).body;
  const short = findBox(view, tables, 'stco');
  const chunkTable = short ?? requiredBox(view, tables, 'co64');
  const chunks = readVersion(view, chunkTable).body;
  const chunkCount = view.getUint32(chunks);
  const chunkOffset = (chunk: number): number =>
    short
      ? view.getUint32(chunks + 4 + chunk * 4)
      : Number(view.getBigUint64(chunks + 4 + chunk * 8));

  const offsets = new Float64Array(sampleCount);
  const runCount = view.getUint32(runs);
  let sample = 0;
  for (let run = 0; run < runCount && sample < sampleCount; run++) {
    const entry = runs + 4 + run * 12;
    const perChunk = view.getUint32(entry + 4);
    const lastChunk = run + 1 < runCount ? view.getUint32(entry + 12) - 1 : chunkCount;
    for (let chunk = view.getUint32(entry); chunk <= lastChunk && sample < sampleCount; chunk++) {
      let offset = chunkOffset(chunk - 1);
      const chunkEnd = Math.min(sample + perChunk, sampleCount);
      for (; sample < chunkEnd; sample++) {
        offsets[sample] = offset;
        offset += sizes ? (sizes[sample] as number) : uniformSize;
      }
    }
  }
  return offsets;
};

/** Reads the children of one `trak` box; null when it holds no picture that can be indexed. */
export const parseVideoTrack = (
  view: DataView,
  bytes: Bytes,
  track: Range,
): Mp4VideoTrack | null => {
  const trackHeader = findBox(view, track, 'tkhd');
  const media = findBox(view, track, 'mdia');
  if (!trackHeader || !media) return null;
  const handler = requiredBox(view, media, 'hdlr');
  if (readBoxType(view, handler.start + 8) !== 'vide') return null;

  const { timescale, duration } = readClock(view, requiredBox(view, media, 'mdhd'));
  const tables = requiredBox(view, requiredBox(view, media, 'minf'), 'stbl');
  const entry = parseSampleEntry(view, requiredBox(view, tables, 'stsd'), bytes);
  if (!entry?.description) return null;

  const sampleSizes = readSizes(view, requiredBox(view, tables, 'stsz'));
  const { sampleCount } = sampleSizes;
  const optional = (type: string) => findBox(view, tables, type);
  const dts = readDecodeTimes(view, requiredBox(view, tables, 'stts'), sampleCount);
  const cts = readPresentationTimes(view, optional('ctts'), dts);
  const hidden = Math.max(0, readBeginning(view, track) - (cts[0] ?? 0));
  return {
    codec: entry.codec,
    description: entry.description,
    ...(readSize(view, trackHeader) ?? { width: entry.width, height: entry.height }),
    rotation: readRotation(view, trackHeader),
    timescale,
    hidden,
    duration: (duration - hidden) / timescale,
    ...sampleSizes,
    offsets: readOffsets(view, tables, sampleSizes),
    dts,
    cts,
    sync: readSync(view, optional('stss'), sampleCount),
  };
};

/** The first usable video track of a buffer that begins with the `moov` box. */
export const parseMoov = (bytes: Bytes): Mp4VideoTrack => {
  const view = viewOf(bytes);
  const moov = findBox(view, { start: 0, end: bytes.byteLength }, 'moov');
  if (!moov) throw new Error('not a moov buffer');
  // Only the first fragment of such a film is indexed here: it would seem as short as that.
  if (findBox(view, moov, 'mvex')) throw new Error('a film in fragments');
  for (const box of walkBoxes(view, moov)) {
    const track = box.type === 'trak' && parseVideoTrack(view, bytes, box);
    if (track) return track;
  }
  throw new Error('no video track');
};
