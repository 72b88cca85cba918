import type { ScrubFrame, ScrubSessionInfo } from './hover-scrub.ts';

const turned = (rotation: number): boolean => rotation === 90 || rotation === 270;

const drawTurned = (
  context: CanvasRenderingContext2D,
  picture: ImageBitmap | OffscreenCanvas,
  rotation: number,
): void => {
  const { canvas } = context;
  const { width, height } = picture;
  const [canvasWidth, canvasHeight] = turned(rotation) ? [height, width] : [width, height];
  if (canvas.width !== canvasWidth) canvas.width = canvasWidth;
  if (canvas.height !== canvasHeight) canvas.height = canvasHeight;
  if (!rotation) {
    context.drawImage(picture, 0, 0);
    return;
  }
  context.save();
  context.translate(canvasWidth / 2, canvasHeight / 2);
  context.rotate((rotation * Math.PI) / 180);
  context.drawImage(picture, -width / 2, -height / 2);
  context.restore();
};

/** The back-end's RGBA pixels as a picture; null when they don't fill the announced size. */
const rawPicture = (pixels: Uint8Array<ArrayBuffer>, { width, height }: ScrubSessionInfo) => {
  if (!width || !height || pixels.byteLength !== width * height * 4) return null;
  const picture = new OffscreenCanvas(width, height);
  const clamped = new Uint8ClampedArray(pixels.buffer, pixels.byteOffset, pixels.byteLength);
  picture.getContext('2d')?.putImageData(new ImageData(clamped, width, height), 0, 0);
  return picture;
};

/** Draws a frame, sizing the canvas to it and making it visible; false when nothing was drawn. */
export const paintScrubFrame = (
  canvas: HTMLCanvasElement | null,
  frame: ScrubFrame | null,
  info: ScrubSessionInfo | null,
): boolean => {
  const context = canvas?.getContext('2d');
  if (!canvas || !context || !frame) return false;
  if ('bitmap' in frame) {
    // A bitmap that was released meanwhile has no size left.
    if (!frame.bitmap?.width) return false;
    drawTurned(context, frame.bitmap, frame.rotation || 0);
  } else {
    const picture = info && rawPicture(frame, info);
    if (!picture) return false;
    drawTurned(context, picture, info.engine === 'ipc' ? info.rotationOverride : 0);
  }
  canvas.style.opacity = '1';
  return true;
};
