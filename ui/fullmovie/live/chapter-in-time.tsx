/*
 * Draws a finished chapter as a ruler with up to three lanes below it, for files, camera and
 * recorder. The result is split into pieces once; Lane places each piece by its share of the
 * chapter's duration and leaves its content to the function it is given, which draws stills or a
 * sound wave.
 */
import { type ReactNode, useMemo } from 'react';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import { wavePath } from '../../kit/wave.ts';
import { useSongPeaks } from '../../media/playing/use-song-peaks.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { chapterLanes, type LanePiece, rulerMarks } from './lanes.ts';

/** Of a whole file, which is a part of a lane. */
const PEAKS = 4096;
/**
 * Width of the viewBox and of the path alike; the two have to match for the wave to fill its
 * piece.
 */
const COLUMNS = 200;

const Wave = ({ file, from, to, length }: LanePiece) => {
  const peaks = useSongPeaks({ path: file }, PEAKS);
  const wave = useMemo(() => {
    if (!peaks) return undefined;
    // Peaks cover the whole file with two values for each position. With 8192 values, seconds 30
    // to 60 of a 120 second file are positions 1024 to 2048.
    const [first, last] = [from, to].map((time) =>
      Math.round((time / length) * (peaks.length / 2)),
    );
    return wavePath(peaks, { from: first ?? 0, to: last ?? 0, width: COLUMNS, reach: 0.9 });
  }, [peaks, from, to, length]);
  return (
    <svg viewBox={`0 -1 ${COLUMNS} 2`} preserveAspectRatio="none" aria-hidden="true">
      <path d={wave} />
    </svg>
  );
};

/** Over a whole chapter, beside each other without being cut to slices. */
const STILLS = 8;

/** A long recording in pictures from all of it. */
const Stills = ({ piece, duration }: { piece: LanePiece; duration: number }) => {
  // Here start and end are times in the chapter, while from and to are times in the file.
  const { file, start, end, from, to } = piece;
  // A piece of 150 seconds in a chapter of 600 gets 8 * 150 / 600 = 2 pictures; a very short one
  // still gets one.
  const count = Math.max(1, Math.round((STILLS * (end - start)) / duration));
  return Array.from({ length: count }, (_, index) => {
    // The first picture names no time and leaves it to the tile. Of two pictures from seconds 0 to
    // 150, the second is at 75.
    const at = index === 0 ? undefined : from + ((to - from) * index) / count;
    return <PosterTile key={at ?? 0} path={file} clipId={file} at={at} lazy />;
  });
};

interface LaneProps {
  label: string;
  kind: 'files' | 'camera' | 'recorder';
  pieces: LanePiece[];
  duration: number;
  children: (piece: LanePiece) => ReactNode;
}

/**
 * An empty lane goes together with its label. In a chapter of 600 seconds, a piece from 150 to 300
 * begins at 25% and is 25% wide, less 2px as a gap to the next.
 */
const Lane = ({ label, kind, pieces, duration, children }: LaneProps) =>
  pieces.length > 0 && (
    <>
      <span>{label}</span>
      <div className="hm-lane" data-kind={kind}>
        {pieces.map((piece) => (
          <div
            key={`${piece.start} ${piece.file}`}
            style={{
              left: `${(100 * piece.start) / duration}%`,
              width: `calc(${(100 * (piece.end - piece.start)) / duration}% - 2px)`,
            }}
          >
            {children(piece)}
          </div>
        ))}
      </div>
    </>
  );

/** A finished chapter at a glance: its files as they lie in the film, with their sound. */
export const ChapterInTime = ({ result }: { result: LiveChapterResult }) => {
  const { duration } = result;
  // Worked out again only for another result object, so a result changed in place would keep its
  // old lanes.
  const { files, camera, recorder } = useMemo(() => chapterLanes(result), [result]);
  return (
    <div className="hm-lanes" aria-hidden="true">
      <div className="hm-ruler">
        {rulerMarks(duration).map((time) => (
          <i key={time} style={{ left: `${(100 * time) / duration}%` }}>
            {formatMinutesSeconds(time)}
          </i>
        ))}
      </div>
      <Lane label="Files" kind="files" pieces={files} duration={duration}>
        {(piece) => <Stills piece={piece} duration={duration} />}
      </Lane>
      <Lane label="Camera" kind="camera" pieces={camera} duration={duration}>
        {(piece) => <Wave {...piece} />}
      </Lane>
      <Lane label="Recorder" kind="recorder" pieces={recorder} duration={duration}>
        {(piece) => <Wave {...piece} />}
      </Lane>
    </div>
  );
};
