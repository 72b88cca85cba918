/** Which sample of a row or column stands for each half of an output pixel. */
const tapsAlong = (from: number, to: number): Uint32Array => {
  const taps = new Uint32Array(to * 2);
  for (let tap = 0; tap < taps.length; tap++) {
    taps[tap] = Math.min(from - 1, Math.floor(((tap + 0.5) * from) / taps.length));
  }
  return taps;
};

/** How a frame holds its brightness and colour planes; null when they don't stand apart. */
const planesOf = (format: string | null) => {
  const [, sampling, bits = '8'] = /^I(420|422|444)(?:P(10|12))?$/.exec(format ?? '') ?? [];
  if (!sampling) return null;
  return {
    /** Pixels that share a colour. */
    across: sampling === '444' ? 1 : 2,
    down: sampling === '420' ? 2 : 1,
    bits: Number(bits),
  };
};

interface Plane {
  samples: Uint8Array | Uint16Array;
  offset: number;
  stride: number;
  width: number;
  height: number;
}

/** Each output pixel is the mean of four of the source, however large that is. */
const shrinkPlane = (source: Plane, bits: number, target: Plane): void => {
  const { samples } = source;
  const shift = bits - 8 + 2;
  const columns = tapsAlong(source.width, target.width);
  const rows = tapsAlong(source.height, target.height);
  let out = target.offset;
  for (let y = 0; y < target.height; y++) {
    const upper = source.offset + (rows[y * 2] as number) * source.stride;
    const lower = source.offset + (rows[y * 2 + 1] as number) * source.stride;
    for (let x = 0; x < target.width; x++) {
      const left = columns[x * 2] as number;
      const right = columns[x * 2 + 1] as number;
      const sum =
        (samples[upper + left] as number) +
        (samples[upper + right] as number) +
        (samples[lower + left] as number) +
        (samples[lower + right] as number);
      target.samples[out++] = sum >> shift;
    }
  }
};

/** Kept from frame to frame: fresh memory costs several times more than the work done in it. */
const memory = { full: new Uint8Array(0), small: new Uint8Array(0) };
let picture: ImageData | null = null;

/** The same picture in fewer pixels, still as brightness and colour planes. */
const shrinkPlanes = async (
  frame: VideoFrame,
  { across, down, bits }: NonNullable<ReturnType<typeof planesOf>>,
  width: number,
  height: number,
): Promise<VideoFrame> => {
  const fullSize = frame.allocationSize();
  if (memory.full.length < fullSize) memory.full = new Uint8Array(fullSize);
  const smallSize = (width * height * 3) / 2;
  if (memory.small.length !== smallSize) memory.small = new Uint8Array(smallSize);

  const layout = await frame.copyTo(memory.full);
  const samples = bits > 8 ? new Uint16Array(memory.full.buffer, 0, fullSize / 2) : memory.full;
  const { width: fullWidth = 0, height: fullHeight = 0 } = frame.visibleRect ?? {};
  let offset = 0;
  layout.forEach((plane, index) => {
    const isColor = index > 0;
    const source = {
      samples,
      offset: plane.offset / samples.BYTES_PER_ELEMENT,
      stride: plane.stride / samples.BYTES_PER_ELEMENT,
      width: Math.ceil(fullWidth / (isColor ? across : 1)),
      height: Math.ceil(fullHeight / (isColor ? down : 1)),
    };
    const target = { width: width / (isColor ? 2 : 1), height: height / (isColor ? 2 : 1) };
    shrinkPlane(source, bits, { samples: memory.small, offset, stride: target.width, ...target });
    offset += target.width * target.height;
  });
  return new VideoFrame(memory.small, {
    format: 'I420',
    codedWidth: width,
    codedHeight: height,
    timestamp: frame.timestamp,
    colorSpace: frame.colorSpace.toJSON(),
  });
};

const shrink = async (frame: VideoFrame, width: number, height: number): Promise<ImageBitmap> => {
  const planes = planesOf(frame.format);
  if (!planes || (frame.visibleRect?.width ?? 0) <= width) {
    return createImageBitmap(frame, { resizeWidth: width, resizeHeight: height });
  }
  const small = await shrinkPlanes(frame, planes, width, height);
  if (picture?.width !== width || picture.height !== height) picture = new ImageData(width, height);
  try {
    await small.copyTo(picture.data, { format: 'RGBA', colorSpace: 'srgb' });
  } finally {
    small.close();
  }
  return createImageBitmap(picture);
};

let last: Promise<unknown> = Promise.resolve();

/**
 * A small picture of a frame; width and height are even. Where no graphics hardware decodes, turning
 * a whole frame into colours takes many times longer than decoding it, so it is made small first.
 * One frame after another, since they share their memory.
 */
export const shrinkFrame = (
  frame: VideoFrame,
  width: number,
  height: number,
): Promise<ImageBitmap> => {
  const result = last.then(() => shrink(frame, width, height));
  last = result.catch(() => {});
  return result;
};
