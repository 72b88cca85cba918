/*
 * Lays out the ruler, clips, songs and playhead in one scrolling element, placed by seconds times
 * zoom. Tracks attaches that element to the sight, which tells its scroll place and width through
 * `seen`. Ruler, clips and songs draw just what lies between `drawnFrom` and `drawnTo`, which move
 * in strides, so a short scroll may render nothing. After a new zoom the content gets its width
 * first, and then the sight settles the scroll.
 */
import { Film, Music, Music2 } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { StudioSong } from '../../common/projects/studio-edit.ts';
import { useStudio, useStudioState } from '../context.ts';
import { clipSpans, type StudioEdit } from '../model/edit.ts';
import { formatTimecode } from '../model/labels.ts';
import { songSpan } from '../model/songs.ts';
import { LABEL_WIDTH, rulerStep } from '../model/timeline.ts';
import { ClipBlock } from './clip-block.tsx';
import { MusicWave } from './music-wave.tsx';
import { contentWidth, drawnFrom, drawnTo, laidLength } from './sight.ts';
import type { Timeline } from './timeline.ts';

interface Props {
  timeline: Timeline;
  edit: StudioEdit;
}

/**
 * Pixels; a very short clip can still be seen and grasped, though it may then lie over the next.
 */
const LEAST_WIDTH = 10;
/** Between two clips. */
const GAP = 2;

const Ruler = ({ timeline, edit }: Props) => {
  const zoom = useStudioState((state) => state.zoom);
  // With strides of 256, a scroll of 600 gives 256, and so does each place from 512 up to 767.
  const from = useStore(timeline.sight.seen, drawnFrom);
  const to = useStore(timeline.sight.seen, drawnTo);
  const step = rulerStep(zoom);
  const first = Math.max(0, Math.floor(from / zoom / step));
  // One step beyond the film at most. With a step of 5 seconds, zoom 20, a film of 60 seconds and
  // 512 to 2048 drawn, the marks run from 5 to 13, that is from 25 to 65 seconds.
  const last = Math.floor(Math.min(to / zoom, laidLength(edit) + step) / step);
  // Scrolled far into the tail, `last` may lie before `first`; then there are no marks.
  const marks = Array.from({ length: Math.max(0, last - first + 1) }, (_, mark) => first + mark);
  return (
    <div className="studio-ruler">
      {marks.map((mark) => (
        <span key={mark} style={{ left: mark * step * zoom }}>
          {formatTimecode(mark * step).slice(0, 5)}
        </span>
      ))}
    </div>
  );
};

const Clips = ({ timeline, edit }: Props) => {
  const zoom = useStudioState((state) => state.zoom);
  const selectedId = useStudioState((state) => state.selectedId);
  const offline = useStudioState((state) => state.offline);
  const from = useStore(timeline.sight.seen, drawnFrom);
  const to = useStore(timeline.sight.seen, drawnTo);
  const moved = useStore(timeline.moved, ({ clip }) => clip);
  const spans = clipSpans(edit);
  // A gap behind the last clip has no span, so the film's end is taken. Null means that nothing is
  // carried; 0 is a real place, hence the check against null below.
  const dropX = moved && (spans[moved.gap]?.start ?? spans.at(-1)?.end ?? 0) * zoom;
  return (
    <div className="studio-track">
      {spans.map(({ clip, start }) => {
        const { id, file, dur } = clip;
        const left = start * zoom;
        const width = Math.max(LEAST_WIDTH, dur * zoom - GAP);
        const isSeen = left < to && left + width > from;
        // The carried clip stays even when its own place is scrolled out of the drawn part, or it
        // would vanish from under the pointer.
        return isSeen || moved?.id === id ? (
          <ClipBlock
            key={id}
            timeline={timeline}
            clip={clip}
            left={left}
            width={width}
            selected={id === selectedId}
            offline={offline.has(file)}
            carried={moved?.id === id ? moved.by : null}
          />
        ) : null;
      })}
      {dropX !== null && <div className="studio-drop" style={{ left: dropX }} />}
    </div>
  );
};

const Song = ({ timeline, edit, song }: Props & { song: StudioSong }) => {
  const { payload } = useStudio();
  const zoom = useStudioState((state) => state.zoom);
  const isAway = useStudioState((state) => state.offline.has(song.file));
  const from = useStore(timeline.sight.seen, drawnFrom);
  const to = useStore(timeline.sight.seen, drawnTo);
  const { start, end } = songSpan(song, laidLength(edit));
  const [left, width] = [start * zoom, (end - start) * zoom];
  // Counted from the song's left edge. A song at 100 that is 3000 wide, with 512 to 2048 drawn,
  // gets a canvas at 412 that is 1536 wide; its wave begins 412 pixels' worth of seconds later.
  const drawnLeft = Math.max(0, from - left);
  const drawnWidth = Math.min(width, to - left) - drawnLeft;
  // Comes after the hooks, which must run in the same order at each render.
  if (width <= 0) return null;
  return (
    <div
      className="studio-song"
      style={{ left, width }}
      onPointerDown={(press) => press.stopPropagation()}
    >
      {drawnWidth > 0 && !payload.debug?.noWave && (
        <MusicWave
          // Read anew when its drive is back.
          key={`${isAway}`}
          file={song.file}
          from={(song.inSec ?? 0) + drawnLeft / zoom}
          zoom={zoom}
          left={drawnLeft}
          width={drawnWidth}
        />
      )}
      <span>
        <Music2 aria-hidden="true" />
        {song.name}
      </span>
    </div>
  );
};

/**
 * Moved by writing its style from the stores, so that playing does not render the tracks at each
 * new time.
 */
const Playhead = () => {
  const { player, state } = useStudio();
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const place = () => {
      const x = player.state.getState().time * state.getState().zoom + LABEL_WIDTH;
      if (line.current) line.current.style.transform = `translateX(${x}px)`;
    };
    // Subscriptions tell only of changes, so the first place is set by hand.
    place();
    const stops = [player.state.subscribe(place), state.subscribe(place)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [player, state]);
  return <div ref={line} className="studio-playhead" />;
};

export const Tracks = ({ timeline, edit }: Props) => {
  const scroller = useRef<HTMLDivElement>(null);
  const { sight } = timeline;
  // Read here so that the content's new width is on the page when `settle` sets the scroll, which
  // the browser limits to that width.
  const zoom = useStudioState((state) => state.zoom);
  // What `attach` answers is the clean-up: it stops listening and leaves the sight without a
  // scroller.
  useEffect(() => (scroller.current ? sight.attach(scroller.current) : undefined), [sight]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each new zoom is laid out
  useLayoutEffect(sight.settle, [sight, zoom]);
  return (
    <div className="studio-lanes">
      <div ref={scroller} className="studio-scroll" onPointerDown={timeline.pressGround}>
        <div className="studio-content" style={{ width: contentWidth(edit, zoom) }}>
          <Ruler timeline={timeline} edit={edit} />
          <Clips timeline={timeline} edit={edit} />
          <div className="studio-track">
            {edit.audio.map((song) => (
              <Song key={song.id} timeline={timeline} edit={edit} song={song} />
            ))}
          </div>
          <Playhead />
        </div>
      </div>
      <div className="studio-labels" aria-hidden="true">
        <Film />
        <Music />
      </div>
    </div>
  );
};
