/*
 * Draws one song as a block on its track, with waveform, fades, name, length and handles.
 * Positions and widths are shares of the timeline's span, written as percentages, so the block
 * follows the zoom through the width of its container. Pixel widths serve only to decide what
 * there is room for. Every press, on the block or on a handle, goes to dragSong with the part that
 * was taken hold of.
 */
import { type CSSProperties, memo, type PointerEvent } from 'react';
import { baseName } from '../../shared/base-name.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { placeholderPeaks, pointsFor, waveOutline } from '../model/clip-wave.ts';
import { type ClipPart, type SongTimelineClip, timelineClipLength } from '../model/song-clip.ts';
import { formatTimelineClockTenths } from '../model/timeline-scale.ts';
import type { Track } from '../songs.ts';
import { useDesk, useScale, useView } from './desk.ts';
import { dragSong } from './drags.ts';

/** Of what is seen of the timeline; narrower clips have no room for their words. */
const NAMED_SHARE = 0.08;
/**
 * Higher than the share for the name, so a clip that gets narrower loses its length first: at 0.1
 * of the view it shows only the name.
 */
const TIMED_SHARE = 0.14;

const percent = (share: number): string => `${share * 100}%`;

/**
 * Both props are numbers, so memo skips the drawing while a clip is merely moved. The shape comes
 * from the length and the number of points alone, not from the sound. The box is one less than the
 * points wide, as that is the number of gaps between them, and it is stretched to fill the clip.
 */
const SongClipWaveform = memo(({ length, points }: { length: number; points: number }) => (
  <svg viewBox={`0 0 ${points - 1} 100`} preserveAspectRatio="none" aria-hidden="true">
    <path d={waveOutline(placeholderPeaks(points, length))} />
  </svg>
));

interface HandleProps {
  track: Track;
  part: ClipPart;
  label: string;
  style?: CSSProperties;
  isUnused?: boolean;
}

const Handle = ({ track, part, label, style, isUnused }: HandleProps) => {
  const desk = useDesk();
  return (
    <i
      className="song-handle"
      data-part={part}
      data-unused={isUnused}
      title={label}
      style={style}
      onPointerDown={(press) => dragSong(desk, press, { track, part })}
    />
  );
};

/** A narrower clip would be all handles, and could not be moved. */
const ROOMY_PX = 48;

interface KnobProps {
  track: Track;
  part: 'fade-in' | 'fade-out';
  /** Of the clip's length. */
  share: number;
}

const FadeKnob = ({ track, part, share }: KnobProps) => {
  // The side is used as the style's key, so a fade-in is measured from the left edge and a
  // fade-out from the right. A fade of zero puts its knob 12px inside the edge.
  const [label, side] = part === 'fade-in' ? ['Fade in', 'left'] : ['Fade out', 'right'];
  return (
    <Handle
      track={track}
      part={part}
      label={label}
      isUnused={share === 0}
      style={{ [side]: share > 0 ? percent(share) : '12px' }}
    />
  );
};

/** A song on its track: dragged as a whole, or by the handle of one of its parts. */
export const SongClipBlock = ({ clip, track }: { clip: SongTimelineClip; track: Track }) => {
  const desk = useDesk();
  const { span, width } = useScale();
  const seen = useView((view) => view.width);
  const isSelected = useView(({ selected }) => selected.has(track));
  const length = timelineClipLength(clip);
  const share = length / span;
  // How much of the visible part the clip would fill: 30 s of a 120 s span is a share of 0.25, and
  // on content 1600 px wide seen through 800 px that makes 0.5.
  const shareSeen = (share * width) / seen;
  // SongTrackRow draws only clips longer than zero, which keeps these divisions sound.
  const [fadeIn, fadeOut] = [clip.fadeIn / length, clip.fadeOut / length];
  // The second time is the clip's length, not its end.
  const times = [clip.startTime, length].map(formatTimelineClockTenths).join(' • ');
  const press = (event: PointerEvent<HTMLElement>) =>
    dragSong(desk, event, { track, part: 'body' });
  return (
    <div
      className="song-clip"
      data-track={track}
      data-selected={isSelected}
      title={`${times} — Click seek, drag move`}
      style={{ left: percent(clip.startTime / span), width: percent(share) }}
      onPointerDown={press}
    >
      <SongClipWaveform length={length} points={pointsFor(share * width)} />
      <span className="song-fade" style={{ width: percent(fadeIn) }} />
      <span className="song-fade is-out" style={{ width: percent(fadeOut) }} />
      {shareSeen > NAMED_SHARE && <b>{baseName(clip.path).replace(/\.[^.]+$/, '')}</b>}
      {shareSeen > TIMED_SHARE && <small>{formatMinutesSeconds(length)}</small>}
      <Handle track={track} part="trim-start" label="Trim start" />
      <Handle track={track} part="trim-end" label="Trim end" />
      {share * width > ROOMY_PX && (
        <>
          <FadeKnob track={track} part="fade-in" share={fadeIn} />
          <FadeKnob track={track} part="fade-out" share={fadeOut} />
        </>
      )}
    </div>
  );
};
