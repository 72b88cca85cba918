import { useEffect, useRef } from 'react';
import { createRuns } from '../shared/latest-run.ts';

const GAP = 24;

/** A still grid of dots, drawn together a little around one point. */
const drawDots = (width: number, height: number, color: string): HTMLCanvasElement => {
  const canvas = document.createElement('canvas');
  const scale = Math.min(2, devicePixelRatio || 1);
  canvas.width = width * scale;
  canvas.height = height * scale;
  const pen = canvas.getContext('2d');
  if (!pen) return canvas;
  pen.scale(scale, scale);
  pen.fillStyle = color;
  pen.globalAlpha = 0.09;
  const [centreX, centreY] = [0.56 * width, 0.46 * height];
  const reach = 2 * (0.48 * Math.min(width, height)) ** 2;
  for (let x = GAP / 2; x < width + GAP; x += GAP)
    for (let y = GAP / 2; y < height + GAP; y += GAP) {
      const [right, down] = [x - centreX, y - centreY];
      const pull = 0.15 * Math.exp(-(right ** 2 + down ** 2) / reach);
      pen.beginPath();
      pen.arc(x - right * pull, y - down * pull, 0.95, 0, 2 * Math.PI);
      pen.fill();
    }
  return canvas;
};

let last: { look: string; address: Promise<string> } | null = null;

/** To draw them holds up the page: a film that opens in the same window finds them drawn. */
const dotsAddress = (width: number, height: number, color: string): Promise<string> => {
  const look = [width, height, color, devicePixelRatio].join();
  if (last?.look === look) return last.address;
  const before = last?.address;
  const address = new Promise<string>((show) => {
    // A bitmap: thousands of shapes would be painted anew with every change in front of them.
    drawDots(width, height, color).toBlob((picture) => {
      before?.then(URL.revokeObjectURL);
      show(picture ? URL.createObjectURL(picture) : '');
    });
  });
  last = { look, address };
  return address;
};

/** Puts the dots behind what its element holds, in the colour of the text there. */
export const useDottedBackdrop = <Element extends HTMLElement>() => {
  const ref = useRef<Element>(null);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const sizes = createRuns();
    const observer = new ResizeObserver(async () => {
      const { clientWidth: width, clientHeight: height } = element;
      if (width === 0 || height === 0) return;
      const still = sizes.begin();
      const address = await dotsAddress(width, height, getComputedStyle(element).color);
      if (!still() || !address) return;
      element.style.background = `url("${address}") 0 0 / ${width}px auto no-repeat`;
    });
    observer.observe(element);
    return () => {
      sizes.drop();
      observer.disconnect();
    };
  }, []);
  return ref;
};
