/*
 * Draws a song's loudness as thin bars on a canvas, for the stretch of the song its props name.
 * The peaks and duration come over the desktop bridge through a memory shared by the whole module,
 * keyed by path and version. After that a new zoom or place only draws again from peaks already
 * loaded.
 */
import { useEffect, useRef, useState } from 'react';
import { createMemory } from '../../common/memory.ts';
import { desktopBridge } from '../../ui/bridge.ts';
import { clearCanvas } from '../../ui/kit/wave.ts';
import { clipVersion } from '../../ui/media/file-address.ts';

interface Wave {
  /** Loudness over the whole file, from 0 to 1. */
  peaks: number[];
  duration: number;
}

/**
 * Asked for the whole song whatever its length: 200 seconds get about 82 peaks a second.
 */
const PEAKS = 16_384;
const BAR = { width: 1, step: 1.5, margin: 6 };

/**
 * Null stands for a wave that could not be read, and is not worth keeping.
 */
const waves = createMemory<Wave | null>({ isKept: (wave) => wave !== null });

const loadWave = async (file: string): Promise<Wave | null> => {
  const bridge = desktopBridge();
  // A song that was exported anew looks otherwise.
  return waves(`${file}${await clipVersion(bridge, file)}`, async () => {
    const [peaks, probed] = await Promise.all([
      bridge?.audioPeaks(file, PEAKS),
      bridge?.probeDurations([file]),
    ]);
    const duration = probed?.durationsByPath[file] ?? 0;
    return peaks?.length && duration > 0 ? { peaks, duration } : null;
  });
};

interface Props {
  file: string;
  /** Second of the file at its left edge. */
  from: number;
  /** Pixels for a second. */
  zoom: number;
  left: number;
  width: number;
}

const draw = (canvas: HTMLCanvasElement, { peaks, duration }: Wave, { from, zoom }: Props) => {
  const area = clearCanvas(canvas);
  if (!area) return;
  const { pen, width, height } = area;
  const perSecond = peaks.length / duration;
  pen.fillStyle = getComputedStyle(canvas).color;
  for (let x = 0; x < width; x += BAR.step) {
    const first = Math.floor((from + x / zoom) * perSecond);
    // At least one peak for each bar. With 80 peaks a second at zoom 200, the first bar spans
    // peaks 0 to 0.6, both floored to 0; the end is raised to 1.
    const end = Math.max(first + 1, Math.floor((from + (x + BAR.step) / zoom) * perSecond));
    // Past the song's end the slice is empty, and the 0 keeps the result from being -Infinity.
    const peak = Math.max(0, ...peaks.slice(first, end));
    const high = Math.max(1, peak * (height - BAR.margin));
    pen.fillRect(x, (height - high) / 2, BAR.width, high);
  }
};

/** As loud as the song is there; only the part that is seen is drawn. */
export const MusicWave = (props: Props) => {
  const { file, from, zoom, left, width } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const [wave, setWave] = useState<Wave | null>(null);

  useEffect(() => {
    // Drops an answer that comes after the file changed or the component left.
    let current = true;
    loadWave(file)
      .then((loaded) => current && setWave(loaded))
      .catch(() => {});
    return () => {
      current = false;
    };
  }, [file]);

  useEffect(() => {
    if (canvas.current && wave) draw(canvas.current, wave, { file, from, zoom, left, width });
  }, [wave, file, from, zoom, left, width]);

  return <canvas ref={canvas} style={{ left, width }} />;
};
