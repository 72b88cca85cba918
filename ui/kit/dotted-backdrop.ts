import { useEffect, useRef } from 'react';

const GAP = 24;

/** A still grid of dots, drawn together a little around one point. */
const dots = (width: number, height: number, color: string): string => {
  const [centreX, centreY] = [0.56 * width, 0.46 * height];
  const reach = 2 * (0.48 * Math.min(width, height)) ** 2;
  let drawn = '';
  for (let x = GAP / 2; x < width + GAP; x += GAP)
    for (let y = GAP / 2; y < height + GAP; y += GAP) {
      const [right, down] = [x - centreX, y - centreY];
      const pull = 0.15 * Math.exp(-(right ** 2 + down ** 2) / reach);
      drawn += `<circle cx="${(x - right * pull).toFixed(2)}" cy="${(y - down * pull).toFixed(2)}" r=".95"/>`;
    }
  const size = `width="${width}" height="${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="${color}" fill-opacity=".09">${drawn}</svg>`;
};

/** Puts the dots behind what its element holds, in the colour of the text there. */
export const useDottedBackdrop = <Element extends HTMLElement>() => {
  const ref = useRef<Element>(null);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height, style } = element;
      if (width === 0 || height === 0) return;
      const picture = dots(width, height, getComputedStyle(element).color);
      style.backgroundImage = `url("data:image/svg+xml,${encodeURIComponent(picture)}")`;
      style.backgroundSize = `${width}px ${height}px`;
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return ref;
};
