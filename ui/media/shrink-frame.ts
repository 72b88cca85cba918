/** Which byte of a row or column stands for each half of an output pixel. */
const tapsAlong = (from: number, to: number): Uint32Array => {
  const taps = new Uint32Array(to * 2);
  for (let tap = 0; tap < taps.length; tap++) {
    taps[tap] = Math.min(from - 1, Math.floor(((tap + 0.5) * from) / taps.length));
  }
  return taps;
};

interface Plane {
  bytes: Uint8Array;
  offset: number;
  stride: number;
  width: number;
  height: number;
}

/** Each output pixel is the mean of four of the source, however large that is. */
const shrinkPlane = (source: Plane, target: Plane): void => {
  const { bytes } = source;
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
        (bytes[upper + left] as number) +
        (bytes[upper + right] as number) +
        (bytes[lower + left] as number) +
        (bytes[lower + right] as number);
      target.bytes[out++] = (sum + 2) >> 2;
    }
  }
};

/** Kept from frame to frame: fresh memory costs several times more than the work done in it. */
const memory = { full: new Uint8Array(0), small: new Uint8Array(0) };
let picture: ImageData | null = null;

/** The same picture in fewer pixels, still as brightness and colour planes. */
const shrinkPlanes = async (
  frame: VideoFrame,
  width: number,
  height: number,
): Promise<VideoFrame> => {
  const fullSize = frame.allocationSize();
  if (memory.full.length < fullSize) memory.full = new Uint8Array(fullSize);
  const smallSize = (width * height * 3) / 2;
  if (memory.small.length !== smallSize) memory.small = new Uint8Array(smallSize);

  const layout = await frame.copyTo(memory.full);
  const { width: fullWidth = 0, height: fullHeight = 0 } = frame.visibleRect ?? {};
  let offset = 0;
  layout.forEach((plane, index) => {
    const part = index === 0 ? 1 : 2;
    const source = { width: Math.ceil(fullWidth / part), height: Math.ceil(fullHeight / part) };
    const target = { width: width / part, height: height / part };
    shrinkPlane(
      { bytes: memory.full, ...plane, ...source },
      { bytes: memory.small, offset, stride: target.width, ...target },
    );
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
  if (frame.format !== 'I420' || (frame.visibleRect?.width ?? 0) <= width) {
    return createImageBitmap(frame, { resizeWidth: width, resizeHeight: height });
  }
  const small = await shrinkPlanes(frame, width, height);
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
