/** Waveforms on a canvas: pairs of a point's maximum and minimum, from -1 to 1. */

export interface CanvasArea {
  pen: CanvasRenderingContext2D;
  /** In the page's own pixels, as all that is drawn. */
  width: number;
  height: number;
}

/** An empty canvas as sharp as the screen; null while it has no place on it. */
export const clearCanvas = (canvas: HTMLCanvasElement): CanvasArea | null => {
  const { clientWidth: width, clientHeight: height } = canvas;
  const pen = canvas.getContext('2d');
  if (!pen || width === 0 || height === 0) return null;
  const scale = Math.min(2, devicePixelRatio || 1);
  canvas.width = Math.max(2, Math.round(width * scale));
  canvas.height = Math.max(2, Math.round(height * scale));
  pen.scale(canvas.width / width, canvas.height / height);
  return { pen, width, height };
};

/** How dense a wave is, from its top to its bottom: loud parts keep their shape. */
const SHADES = [
  [0, 62],
  [0.34, 84],
  [0.5, 100],
  [0.66, 84],
  [1, 62],
] as const;

export const waveShade = ({ pen, height }: CanvasArea, color: string): CanvasGradient => {
  const shade = pen.createLinearGradient(0, 0, 0, height);
  for (const [place, share] of SHADES)
    shade.addColorStop(place, `color-mix(in srgb, ${color} ${share}%, transparent)`);
  return shade;
};

export interface WaveSpread {
  /** The points shown, from one up to but without another. */
  from: number;
  to: number;
  /** What they are spread over. */
  width: number;
  /** How much of half the height the loudest point fills. */
  reach: number;
  /** Only a part of the width is drawn, in a picture of its own. */
  left?: number;
  columns?: number;
}

export interface WaveStretch extends WaveSpread {
  height: number;
}

/** The highest maximum and the lowest minimum of the points from one up to but without another. */
const extremesOf = (pairs: Float32Array, from: number, to: number): [number, number] => {
  let highest = -1;
  let lowest = 1;
  for (let point = from; point < to; point++) {
    const top = pairs[2 * point] as number;
    const bottom = pairs[2 * point + 1] as number;
    if (top > highest) highest = top;
    if (bottom < lowest) lowest = bottom;
  }
  return [highest, lowest];
};

/** The loudest and the lowest point under each pixel. */
const eachColumn = (
  pairs: Float32Array,
  { from, to, width, left = 0, columns = Math.max(2, Math.ceil(width)) }: WaveSpread,
  tell: (column: number, highest: number, lowest: number) => void,
): void => {
  const pointAt = (column: number): number => ((left + column) / width) * (to - from);
  for (let column = 0; column < columns; column++) {
    const first = Math.min(from + Math.floor(pointAt(column)), to - 1);
    const end = Math.min(to, Math.max(first + 1, from + Math.ceil(pointAt(column + 1))));
    tell(column, ...extremesOf(pairs, first, end));
  }
};

/** The outline of a song's loudness, a column for each pixel. */
export const waveShape = (pairs: Float32Array, stretch: WaveStretch): Path2D => {
  const middle = stretch.height / 2;
  const shape = new Path2D();
  const bottoms: [column: number, y: number][] = [];
  eachColumn(pairs, stretch, (column, highest, lowest) => {
    shape.lineTo(column, middle - highest * middle * stretch.reach);
    bottoms.push([column, middle - lowest * middle * stretch.reach]);
  });
  for (const [column, y] of bottoms.reverse()) shape.lineTo(column, y);
  shape.closePath();
  return shape;
};

/**
 * The same as an SVG path of columns, each as high as it is loud from -1 to 1. The browser draws it
 * beside the page's own work, where a large canvas would hold up the page with every new size.
 */
export const wavePath = (pairs: Float32Array, stretch: WaveSpread): string => {
  const tops: string[] = [];
  const bottoms: string[] = [];
  eachColumn(pairs, stretch, (column, highest, lowest) => {
    tops.push(`V${(-highest * stretch.reach).toFixed(5)}H${column + 1}`);
    bottoms.push(`V${(-lowest * stretch.reach).toFixed(5)}H${column}`);
  });
  return `M0 0${tops.join('')}${bottoms.reverse().join('')}z`;
};
