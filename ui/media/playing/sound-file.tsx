/*
 * Draws a row for one recorded file, with its name, its waveform and a button to remove it. The
 * waveform comes from coarse peaks and stretches to the room it gets; while the peaks are
 * undefined or null, only its middle line shows.
 */
import './sound-file.css';
import { GripVertical, X } from 'lucide-react';
import { type ComponentProps, useMemo } from 'react';
import { IconButton } from '../../kit/controls.tsx';
import { wavePath } from '../../kit/wave.ts';
import { baseName } from '../../shared/base-name.ts';
import { COARSE_PEAKS } from './song-peaks.ts';
import { useSongPeaks } from './use-song-peaks.ts';

/**
 * A width in the drawing's own units, not in pixels: the viewBox, the wave and the middle line
 * have to share it.
 */
const COLUMNS = 160;

const Wave = ({ path }: { path: string }) => {
  const peaks = useSongPeaks({ path }, COARSE_PEAKS);
  const wave = useMemo(
    () =>
      peaks
        ? wavePath(peaks, { from: 0, to: peaks.length / 2, width: COLUMNS, reach: 0.9 })
        : undefined,
    [peaks],
  );
  return (
    <svg viewBox={`0 -1 ${COLUMNS} 2`} preserveAspectRatio="none" aria-hidden="true">
      <path d={wave} />
      <line x2={COLUMNS} />
    </svg>
  );
};

interface Props extends ComponentProps<'li'> {
  path: string;
  /** From 1, in a list that can be put in order. */
  place?: number;
  onRemove(): void;
}

/** A sound recorder's file in a list of them. Whatever an item takes goes onto it. */
export const SoundFile = ({ path, place, onRemove, className = '', ...rest }: Props) => {
  const name = baseName(path);
  // The item's other props come after the title, so they can replace it, but before the class, so
  // that sound-file stays on the element.
  return (
    <li title={path} {...rest} className={`sound-file ${className}`}>
      {place !== undefined && (
        <>
          <GripVertical aria-hidden="true" />
          <small>{String(place).padStart(2, '0')}</small>
        </>
      )}
      <span>{name}</span>
      <Wave path={path} />
      <IconButton label={`Remove ${name}`} size="small" onClick={onRemove}>
        <X aria-hidden="true" />
      </IconButton>
    </li>
  );
};
