/** How many blocks along a numbered clip's top half tell the frame, the lowest bit first. */
export const NUMBER_BITS = 10;

/** Where a place of the picture lies once it is turned to the right; 0 to 1 each way. */
const turnedPlace = (x: number, y: number, rotation: number): [number, number] => {
  if (rotation === 90) return [1 - y, x];
  if (rotation === 180) return [1 - x, 1 - y];
  if (rotation === 270) return [y, 1 - x];
  return [x, y];
};

/** The number of the frame that a canvas shows. */
export const readFrameNumber = (canvas: HTMLCanvasElement, rotation = 0): number => {
  const { width, height } = canvas;
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data;
  let number = 0;
  for (let bit = 0; bit < NUMBER_BITS; bit++) {
    const [x, y] = turnedPlace((bit + 0.5) / NUMBER_BITS, 0.25, rotation);
    const pixel = Math.floor(y * height) * width + Math.floor(x * width);
    if ((pixels?.[pixel * 4] ?? 0) > 128) number += 2 ** bit;
  }
  return number;
};
