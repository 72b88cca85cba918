import { useLayoutEffect, useRef, useState } from 'react';
import type { Song } from '../../../../common/films/songs.ts';
import { clearCanvas, fillWave } from '../../../kit/wave.ts';
import { usedPoints } from '../../model/song-energy.ts';
import { songUsedLength } from '../../model/song-lengths.ts';
import { useView } from '../song-desk.ts';
import { useSongPeaks } from '../use-song-peaks.ts';
import { contentWidth, type TimelineView, xOf } from './view.ts';

/** Of the clip, on each side. */
const INSET = 6;
/** So much is drawn beyond both edges of what is seen: the view may scroll before it is drawn anew. */
const MARGIN = 128;
/** It is drawn anew whenever the view has gone on by this. */
const STRIDE = 64;

const waveWidth = (view: TimelineView, song: Song): number =>
  Math.max(1, (songUsedLength(song) / view.end) * contentWidth(view) - 2 * INSET);

/** Where in the wave its drawing begins. */
const drawnFrom = (view: TimelineView, song: Song): number => {
  const seen = view.scrollLeft - xOf(view, song.startTime) - INSET;
  return Math.max(0, Math.floor(seen / STRIDE) * STRIDE - MARGIN);
};

/** A canvas takes new memory for each of its first pictures, longer than a drag may wait. */
const FIRST_PICTURES = 3;

/** The used part of a song, as loud as it will be heard; only what is near the eye is drawn. */
export const MusicLaneWaveform = ({ song }: { song: Song }) => {
  const peaks = useSongPeaks(song);
  const canvas = useRef<HTMLCanvasElement>(null);
  const pictures = useRef(0);
  const [height, setHeight] = useState(0);
  const width = useView((view) => waveWidth(view, song));
  const left = useView((view) => drawnFrom(view, song));
  // Always as wide, whatever is drawn on it: a canvas that changes its size is slow to come.
  const room = useView((view) => view.width + 2 * MARGIN + STRIDE);
  const { from, to } = usedPoints(song, (peaks?.length ?? 0) / 2);

  useLayoutEffect(() => {
    const element = canvas.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setHeight(element.clientHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  useLayoutEffect(() => {
    const paint = () => {
      const area = canvas.current && height > 0 && clearCanvas(canvas.current);
      const columns = Math.min(room, width - left);
      if (!area || columns <= 0) return;
      const { pen } = area;
      pen.fillStyle = getComputedStyle(pen.canvas).color;
      const stretch = { from, to, width, height, reach: 0.9, left };
      if (peaks) fillWave(pen, peaks, { ...stretch, columns: Math.max(2, Math.ceil(columns)) });
      pen.globalAlpha = 0.5;
      pen.fillRect(0, height / 2 - 0.5, columns, 1);
      pictures.current += 1;
      if (pictures.current < FIRST_PICTURES) frame = requestAnimationFrame(paint);
    };
    let frame = 0;
    paint();
    return () => cancelAnimationFrame(frame);
  }, [peaks, from, to, width, height, left, room]);

  return (
    <div className="music-wave" style={{ transform: `scaleY(${song.volume ?? 1})` }}>
      <canvas ref={canvas} style={{ left, width: room }} />
    </div>
  );
};
