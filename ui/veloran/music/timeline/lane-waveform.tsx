import { useLayoutEffect, useRef, useState } from 'react';
import type { Song } from '../../../../common/films/songs.ts';
import { clearCanvas, waveShade, waveShape } from '../../../kit/wave.ts';
import { usedPoints } from '../../model/song-energy.ts';
import { songUsedLength } from '../../model/song-lengths.ts';
import { useView } from '../song-desk.ts';
import type { SongPeaks } from '../song-peaks.ts';
import { useSongPeaks } from '../use-song-peaks.ts';
import { contentWidth, type TimelineView, xOf } from './view.ts';

/** A long song is drawn on several canvases, and only on those near the eye. */
const TILE = 2048;
/** Of the clip, on each side. */
const MARGIN = 6;

const waveWidth = (view: TimelineView, song: Song): number =>
  Math.max(1, (songUsedLength(song) / view.end) * contentWidth(view) - 2 * MARGIN);

/** The first tile within reach of what is seen, and the first one beyond. */
const tilesNear = (view: TimelineView, song: Song): [from: number, to: number] => {
  const left = view.scrollLeft - xOf(view, song.startTime) - MARGIN;
  const tiles = Math.ceil(waveWidth(view, song) / TILE);
  const from = Math.floor((left - TILE) / TILE);
  const to = Math.ceil((left + view.width + TILE) / TILE);
  return [Math.max(0, from), Math.min(tiles, to)];
};

interface TileProps {
  peaks: SongPeaks | null;
  /** The used points. */
  from: number;
  to: number;
  /** Of the whole wave. */
  width: number;
  height: number;
  index: number;
}

const Tile = ({ peaks, from, to, width, height, index }: TileProps) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  const left = index * TILE;
  const columns = Math.min(TILE, width - left);

  useLayoutEffect(() => {
    const area = canvas.current && height > 0 && clearCanvas(canvas.current);
    if (!area) return;
    const { pen } = area;
    const { color } = getComputedStyle(pen.canvas);
    pen.fillStyle = peaks ? waveShade(area, color) : color;
    if (peaks)
      pen.fill(
        waveShape(peaks, {
          from,
          to,
          width,
          height,
          reach: 0.9,
          left,
          columns: Math.max(2, Math.ceil(columns)),
        }),
      );
    pen.globalAlpha = 0.5;
    pen.fillRect(0, height / 2 - 0.5, columns, 1);
  }, [peaks, from, to, width, height, left, columns]);

  return <canvas ref={canvas} style={{ left, width: columns }} />;
};

/** The used part of a song, as loud as it will be heard. */
export const MusicLaneWaveform = ({ song }: { song: Song }) => {
  const peaks = useSongPeaks(song);
  const area = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);
  const width = useView((view) => waveWidth(view, song));
  const first = useView((view) => tilesNear(view, song)[0]);
  const end = useView((view) => tilesNear(view, song)[1]);
  const { from, to } = usedPoints(song, (peaks?.length ?? 0) / 2);

  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setHeight(element.clientHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={area} className="music-wave" style={{ transform: `scaleY(${song.volume ?? 1})` }}>
      {Array.from({ length: Math.max(0, end - first) }, (_, place) => first + place).map(
        (index) => (
          <Tile key={index} {...{ peaks, from, to, width, height, index }} />
        ),
      )}
    </div>
  );
};
