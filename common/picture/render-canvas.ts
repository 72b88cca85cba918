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

/** The size on which a round is rendered: its largest source loses nothing. */
export const roundCanvas = (sources: CanvasSource[]): Canvas => {
  const canvases = sources.map(({ stream, rotation }) => sourceCanvas(stream, rotation));
  if (canvases.length === 0) throw new Error('No source media');
  return canvases.reduce((largest, canvas) =>
    canvas.width * canvas.height > largest.width * largest.height ? canvas : largest,
  );
};
