import type { CSSProperties, PointerEvent } from 'react';
import type { Song } from '../../../../common/films/songs.ts';
import type { SongPart } from '../../../film/model/song-drag.ts';
import { songFades } from '../../../media/playing/model/song-gain.ts';
import { songUsedLength } from '../../../media/playing/model/song-lengths.ts';
import { useDesk, usePlayer, useView } from '../song-desk.ts';
import { MusicLaneWaveform } from './lane-waveform.tsx';

const percent = (share: number): string => `${share * 100}%`;

/** The curve of a song's loudness, in hundredths of its clip. */
interface Envelope {
  /** How far from the top the volume lies. */
  level: number;
  fadeIn: number;
  fadeOut: number;
}

const FOOT = 94;
/** A shorter fade is none. */
const SHORTEST_FADE = 0.02;

const envelopeOf = (
  song: Song,
  { fadeIn, fadeOut }: Pick<Song, 'fadeIn' | 'fadeOut'>,
): Envelope => {
  const length = Math.max(0.001, songUsedLength(song));
  const shareOf = (fade: number) => (Math.min(fade, length) / length) * 100;
  return {
    level: Math.min(80, Math.max(14, 80 - (song.volume ?? 1) * 42)),
    fadeIn: shareOf(fadeIn),
    fadeOut: shareOf(fadeOut),
  };
};

const Curve = ({ level, fadeIn, fadeOut }: Envelope) => {
  const left = fadeIn > SHORTEST_FADE ? `0,${FOOT} ${fadeIn},${level}` : `0,${level}`;
  const right = fadeOut > SHORTEST_FADE ? `${100 - fadeOut},${level} 100,${FOOT}` : `100,${level}`;
  return (
    <svg
      className="music-envelope"
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <polygon points={`0,0 0,${FOOT} ${fadeIn},${level} ${fadeIn},0`} />
      <polygon points={`100,0 100,${FOOT} ${100 - fadeOut},${level} ${100 - fadeOut},0`} />
      <polyline points={`${left} ${right}`} />
    </svg>
  );
};

interface HandleProps {
  index: number;
  part: SongPart;
  label: string;
  style?: CSSProperties;
}

const Handle = ({ index, part, label, style }: HandleProps) => {
  const { drags } = useDesk();
  return (
    <button
      type="button"
      className="music-handle"
      data-part={part}
      // The keys have a slider of its own for the volume.
      tabIndex={part === 'volume' ? -1 : 0}
      aria-label={label}
      title={part === 'volume' ? undefined : label}
      style={style}
      onPointerDown={(press) => drags.dragSong(press, index, part)}
      onKeyDown={(press) => part !== 'volume' && drags.nudgeSong(press, index, part)}
    />
  );
};

/** A song on its lane: its wave, its loudness, and handles for all that can be dragged. */
export const Clip = ({ song, index }: { song: Song; index: number }) => {
  const { drags } = useDesk();
  const end = useView((view) => view.end);
  const isChosen = useView((view) => view.chosen.includes(index));
  // A drive that comes back brings the wave, too.
  const trouble = usePlayer((player) => player.trouble);
  // The handles stand where they were dragged to, the curve shows what is heard.
  const { level, fadeIn, fadeOut } = envelopeOf(song, song);
  const style = {
    '--song': `var(--song-${index + 1})`,
    left: percent(song.startTime / end),
    width: percent(songUsedLength(song) / end),
  } as CSSProperties;
  // Whole, also at the clip's edges.
  const at = (place: number): CSSProperties => ({
    left: `clamp(9px, ${place}%, 100% - 9px)`,
    top: `${level}%`,
  });
  const press = (event: PointerEvent<HTMLElement>) => drags.dragSong(event, index, 'body');

  return (
    <div
      className="music-clip"
      data-song={index}
      data-chosen={isChosen}
      style={style}
      onPointerDown={press}
    >
      <MusicLaneWaveform key={trouble} song={song} />
      <Curve {...envelopeOf(song, songFades(song))} />
      <Handle
        index={index}
        part="volume"
        label={`Song ${index + 1} volume ${Math.round((song.volume ?? 1) * 100)} percent`}
        style={{ top: `${level}%` }}
      />
      <Handle index={index} part="start" label="Trim start" />
      <Handle index={index} part="end" label="Trim end" />
      <Handle index={index} part="fade-in" label="Fade in" style={at(fadeIn)} />
      <Handle index={index} part="fade-out" label="Fade out" style={at(100 - fadeOut)} />
    </div>
  );
};
