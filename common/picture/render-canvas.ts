import { fileRotation, type RotatedStream } from './file-rotation.ts';

/** A video stream as FFprobe describes it. */
export interface SourceStream extends RotatedStream {
  width?: number;
  height?: number;
}

export interface Canvas {
  width: number;
  height: number;
}

export interface CanvasSource {
  stream: SourceStream;
  /** Degrees set by hand, which count before the file's own. */
  rotation?: number | null;
}

const isSide = (length: unknown): length is number =>
  Number.isInteger(length) && Number(length) >= 2;

const evenUp = (length: number): number => length + (length % 2);

export const sourceCanvas = (stream: SourceStream, rotation?: number | null): Canvas => {
  const { width, height } = stream;
  if (!isSide(width) || !isSide(height)) throw new Error('Source resolution unavailable');
  const upright = Math.abs(rotation ?? fileRotation(stream)) % 180 !== 90;
  const [across, down] = upright ? [width, height] : [height, width];
  return { width: evenUp(across), height: evenUp(down) };
};

const areaOf = ({ width, height }: Canvas): number => width * height;

/** Cameras round the same shape a little differently. */
const shapeName = ({ width, height }: Canvas): string => (width / height).toFixed(1);

/** For a film of upright shots only. */
const WIDE: Canvas = { width: 16, height: 9 };

/** The shape of most shots, upright ones aside; of two that are as frequent the larger one's. */
const filmShape = (canvases: Canvas[]): Canvas => {
  const lying = canvases.filter(({ width, height }) => width > height);
  const names = lying.map(shapeName);
  const frequency = (canvas: Canvas) => names.filter((name) => name === shapeName(canvas)).length;
  const [shape = WIDE] = lying.toSorted(
    (one, other) => frequency(other) - frequency(one) || areaOf(other) - areaOf(one),
  );
  return shape;
};

/** As fine as a picture is, in the film's shape. */
const inShape = (shape: Canvas, { width, height }: Canvas): Canvas => {
  const [across, down] = [Math.max(width, height), Math.min(width, height)];
  const scale = Math.min(across / shape.width, down / shape.height);
  const side = (length: number) => evenUp(Math.round(length * scale));
  return { width: side(shape.width), height: side(shape.height) };
};

/**
 * The size on which a round is rendered. A film is landscape: its largest source tells only how fine
 * the picture is, and upright shots stand within it.
 */
export const roundCanvas = (sources: CanvasSource[]): Canvas => {
  const canvases = sources.map(({ stream, rotation }) => sourceCanvas(stream, rotation));
  if (canvases.length === 0) throw new Error('No source media');
  const shape = filmShape(canvases);
  return canvases
    .map((canvas) => inShape(shape, canvas))
    .reduce((largest, canvas) => (areaOf(canvas) > areaOf(largest) ? canvas : largest));
};
