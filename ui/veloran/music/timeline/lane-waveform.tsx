import { useMemo } from 'react';
import type { Song } from '../../../../common/films/songs.ts';
import { usedPoints } from '../../../film/model/song-energy.ts';
import { Progress } from '../../../kit/controls.tsx';
import { wavePath } from '../../../kit/wave.ts';
import { songUsedLength } from '../../../media/playing/model/song-lengths.ts';
import { useSongPeaks } from '../../../media/playing/use-song-peaks.ts';
import { useView } from '../song-desk.ts';
import { contentWidth, type TimelineView, xOf } from './view.ts';

/** Of the clip, on each side. */
const INSET = 6;
/** So much is drawn beyond both edges of what is seen: the view may scroll before it is drawn anew. */
const MARGIN = 128;
/** The waveform is drawn anew whenever the view has gone on by this. */
const STRIDE = 64;

const waveWidth = (view: TimelineView, song: Song): number =>
  Math.max(1, (songUsedLength(song) / view.end) * contentWidth(view) - 2 * INSET);

/** Where in the wave its drawing begins. */
const drawnFrom = (view: TimelineView, song: Song): number => {
  const seen = view.scrollLeft - xOf(view, song.startTime) - INSET;
  return Math.max(0, Math.floor(seen / STRIDE) * STRIDE - MARGIN);
};

/** The used part of a song, as loud as it will be heard; only what is near the eye is drawn. */
export const MusicLaneWaveform = ({ song }: { song: Song }) => {
  const peaks = useSongPeaks(song);
  const width = useView((view) => waveWidth(view, song));
  const left = useView((view) => drawnFrom(view, song));
  const room = useView((view) => view.width + 2 * MARGIN + STRIDE);
  const { from, to } = usedPoints(song, (peaks?.length ?? 0) / 2);
  const columns = Math.max(0, Math.ceil(Math.min(room, width - left)));

  const wave = useMemo(
    () => (peaks ? wavePath(peaks, { from, to, width, reach: 0.9, left, columns }) : undefined),
    [peaks, from, to, width, left, columns],
  );

  if (peaks === undefined) return <Progress label="Reading the song" value={null} />;
  return (
    <div className="music-wave" style={{ transform: `scaleY(${song.volume ?? 1})` }}>
      <svg
        viewBox={`0 -1 ${columns} 2`}
        preserveAspectRatio="none"
        aria-hidden="true"
        style={{ left, width: columns }}
      >
        <path d={wave} />
        <line x2={columns} />
      </svg>
    </div>
  );
};
