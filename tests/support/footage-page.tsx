/*
 * Shows footage tiles on a full-window stage and puts functions on window.footage for a test to
 * call. A hover runs from a tile's pointer events to a scrub session, then through drawSoon and
 * draw to the canvas. The tile's data-seconds and data-exact attributes carry the state that
 * previewedFrame reads, so a test calls showGrid, hovers a tile, then asks until the answer is not
 * null. The other functions need no grid.
 */
import { useEffect, useRef } from 'react';
import { createRoot } from 'react-dom/client';
import { footageCardStyles } from '../../ui/kit/footage-styles.ts';
import { loadMp4Index } from '../../ui/media/mp4/mp4-index.ts';
import { sampleSize } from '../../ui/media/mp4/samples.ts';
import { PosterTile } from '../../ui/media/posters/poster-tile.tsx';
import {
  closeHoverScrub,
  hoverScrubFrameSync,
  openHoverScrub,
  type ScrubSessionInfo,
} from '../../ui/media/scrub/hover-scrub.ts';
import { paintScrubFrame } from '../../ui/media/scrub/paint-scrub-frame.ts';
import { readFrameNumber } from './frame-number.ts';

/** Runs in a page: footage tiles used as the screens use them, for tests that hover them. */

/** Previews the frame under the pointer; answers how to stop. */
const scrubOnHover = (tile: HTMLElement, canvas: HTMLCanvasElement, path: string) => {
  const listening = new AbortController();
  let session: ScrubSessionInfo | null = null;
  let inside = false;
  let seconds = 0;
  let drawing = false;

  const draw = () => {
    // Cleared before anything is drawn, because drawSoon asks for another animation frame only
    // while this is false; otherwise an inexact frame would never give way to the exact one.
    drawing = false;
    if (!session || !inside) return;
    const best = hoverScrubFrameSync(seconds);
    paintScrubFrame(canvas, best, session);
    tile.dataset.exact = String(best?.exact === true);
    if (best && !best.exact) drawSoon();
  };
  const drawSoon = () => {
    // Set at once and not at the next draw, so that previewedFrame cannot take the old picture for
    // the new place.
    tile.dataset.exact = 'false';
    // Pointer moves between two animation frames share one draw, which takes the latest seconds.
    if (!drawing) requestAnimationFrame(draw);
    drawing = true;
  };
  const follow = (event: PointerEvent) => {
    const { left, width } = tile.getBoundingClientRect();
    // A tile that starts at 100 and is 200 wide, with the pointer at 150 and a duration of 8,
    // gives 50 / 200 * 8 = 2 seconds. Without a session the duration counts as 0.
    seconds = ((event.clientX - left) / width) * (session?.duration ?? 0);
    tile.dataset.seconds = String(seconds);
    drawSoon();
  };
  const enter = async (event: PointerEvent) => {
    inside = true;
    session = await openHoverScrub(path, 320);
    // Moves made while the session was opening counted with a duration of 0, so the place is
    // worked out again here.
    follow(event);
  };
  const leave = () => {
    inside = false;
    session = null;
    canvas.style.opacity = '0';
    closeHoverScrub();
  };
  // The controller itself serves as the options, since addEventListener reads its signal property;
  // one abort then removes all three listeners.
  tile.addEventListener('pointerenter', enter, listening);
  tile.addEventListener('pointermove', follow, listening);
  tile.addEventListener('pointerleave', leave, listening);
  return () => listening.abort();
};

const FootageTile = ({ path }: { path: string }) => {
  const tile = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (tile.current && canvas.current) return scrubOnHover(tile.current, canvas.current, path);
  }, [path]);
  return (
    <div ref={tile} className={footageCardStyles.card} data-path={path}>
      <PosterTile path={path} clipId={path} lazy />
      <canvas
        ref={canvas}
        style={{ position: 'absolute', inset: 0, width: '100%', height: '100%', opacity: 0 }}
      />
    </div>
  );
};

const stage = document.body.appendChild(document.createElement('div'));
stage.id = 'footage';
stage.style.cssText =
  'position: fixed; inset: 0; z-index: 9999; overflow: auto; background: var(--ground)';
stage.setAttribute('data-poster-scroll-root', '');
const root = createRoot(stage);

/**
 * Outlives the calls, so that none repeats a spelling: "/a.mp4" is read as "//a.mp4" first, then
 * as "///a.mp4".
 */
let spellings = 0;

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

const footage = {
  /** A line for each sample, as FFprobe lists packets. */
  sampleList: async (path: string): Promise<string> => {
    const track = await loadMp4Index(path);
    if (!track) return '';
    const lines = Array.from(track.offsets, (offset, i) => {
      const flags = track.sync[i] ? 'K_' : '__';
      return `${track.cts[i]},${track.dts[i]},${sampleSize(track, i)},${offset},${flags}`;
    });
    return lines.join('\n');
  },

  /** Milliseconds to read a film's index anew. */
  timeIndex: async (path: string): Promise<number> => {
    // Each spelling of a path is a film of its own.
    const start = performance.now();
    await loadMp4Index(`${'/'.repeat(++spellings)}${path}`);
    return performance.now() - start;
  },

  /** Milliseconds until the exact frame is there, on average over places from left to right. */
  timeSweep: async (path: string, places: number): Promise<number> => {
    const session = await openHoverScrub(path, 320);
    const start = performance.now();
    for (let place = 0; place < places; place++) {
      // Four places over 8 seconds are 0, 2, 4 and 6; the end itself is not asked for.
      const seconds = (place / places) * (session?.duration ?? 0);
      while (!hoverScrubFrameSync(seconds)?.exact) await nextFrame();
    }
    const time = performance.now() - start;
    closeHoverScrub();
    return time / places;
  },

  showGrid: (paths: string[]) =>
    root.render(
      <div className={footageCardStyles.grid}>
        {paths.map((path) => (
          <FootageTile key={path} path={path} />
        ))}
      </div>,
    ),

  /** The frame in a tile's preview; null until it is the exact one. */
  previewedFrame: (path: string, rotation = 0) => {
    const tile = document.querySelector<HTMLElement>(`[data-path="${path}"]`);
    const canvas = tile?.querySelector('canvas');
    if (!canvas || tile?.dataset.exact !== 'true') return null;
    return { number: readFrameNumber(canvas, rotation), seconds: Number(tile.dataset.seconds) };
  },

  /** Paints a white and a black pixel as the back-end's decoder hands them over. */
  paintRaw: (rotationOverride: number, bytes = 8) => {
    const canvas = document.createElement('canvas');
    const info = { width: 2, height: 1, duration: 1, engine: 'ipc' as const, rotationOverride };
    // With 4 bytes only the white pixel is left, less than the 2 by 1 picture needs.
    const frame = Uint8Array.of(255, 255, 255, 255, 0, 0, 0, 255).subarray(0, bytes);
    if (!paintScrubFrame(canvas, frame, info)) return null;
    const { width, height } = canvas;
    const pixels = canvas.getContext('2d')?.getImageData(0, 0, width, height).data;
    // Index 4 is the red of the second pixel, which lies beside the first on a canvas 2 wide and
    // below it on one 1 wide.
    return { width, height, reds: [pixels?.[0], pixels?.[4]] };
  },
};

declare global {
  interface Window {
    footage: typeof footage;
  }
}

window.footage = footage;
