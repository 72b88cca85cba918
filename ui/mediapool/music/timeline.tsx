/*
 * Puts the music timeline together: transport, ruler, two tracks, playhead and minimap.
 * MusicTimeline makes one desk and hands it down by context; the parts read zoom, scroll,
 * selection and drop target from its view and the play state from its player. Presses, wheel turns
 * and keys go to helpers that take the desk, and the parts redraw from what they change. Scrolling
 * runs both ways: the element reports its position to the view, and a change of content width puts
 * the view's position back on the element.
 */
import './timeline.css';
import { Pause, Play } from 'lucide-react';
import {
  type CSSProperties,
  type DragEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { Button, Spinner } from '../../kit/controls.tsx';
import { droppedFilePath } from '../../media/dropped-files.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { chooseSong } from '../editing.ts';
import { playbackEnd, timelineClipLength } from '../model/song-clip.ts';
import { rulerBaseStep, rulerOf } from '../model/timeline-scale.ts';
import { TRACKS, type Track } from '../songs.ts';
import {
  createMusicDesk,
  DeskContext,
  filesOf,
  useDesk,
  usePlaying,
  useScale,
  useSongClips,
  useView,
} from './desk.ts';
import { pressTrack, resizeTracks, scrub } from './drags.ts';
import { followMusicKeys } from './keys.ts';
import { SongTimelineMinimap } from './minimap.tsx';
import { SongTimelinePlayhead } from './playhead.tsx';
import { SectionShareBar } from './section-shares.tsx';
import { SongClipBlock } from './song-clip.tsx';
import { zoomByWheel } from './zoom.ts';

const SongTimelineTransport = () => {
  const { player } = useDesk();
  const playing = usePlaying((state) => state.playing);
  const waiting = usePlaying((state) => state.waiting);
  // Whole seconds keep this part from being redrawn at every small step of the playing time.
  const time = usePlaying((state) => Math.floor(state.time));
  const trouble = usePlaying((state) => state.trouble);
  const clips = useSongClips();
  const hasSongs = clips.some(Boolean);
  const Icon = playing ? Pause : Play;
  return (
    <div className="song-transport">
      <Button title="Space to toggle" disabled={!hasSongs} onClick={player.toggle}>
        {waiting ? <Spinner label="Reading the songs" /> : <Icon aria-hidden="true" />}
        {playing ? 'Pause' : 'Play'}
      </Button>
      <output>
        <b>{formatMinutesSeconds(time)}</b> / {formatMinutesSeconds(playbackEnd(clips))}
      </output>
      {trouble ? (
        <p role="alert">{trouble}</p>
      ) : (
        <p>Cmd+wheel zoom · Space play · Drag empty area to select · Click seek</p>
      )}
    </div>
  );
};

/**
 * The least distance between two labels at which both the second label and one pulled in at the
 * right edge have room.
 */
const ROOMY_LABEL_PX = 56;
/** Of the longest label, as 10:00. */
const HALF_LABEL_PX = 16;

/**
 * Draws labels and minor ticks by their share of the span. Scrolling does not work the steps out
 * again; it only moves the visible edge, and with it the choice of labels that would be cut.
 */
const SongTimelineRuler = () => {
  const desk = useDesk();
  const { span, width } = useScale();
  const { labels, minor } = useMemo(() => rulerOf(span, width), [span, width]);
  // Content narrower than the view ends before the view does, so the nearer of the two edges
  // counts.
  const edge = useView((view) => Math.min(width, view.scrollLeft + view.width));
  /** Pixels to the right edge of what is seen; a label that reaches over it would be cut. */
  const beforeEdge = (seconds: number) => Math.round(edge - (seconds / span) * width);
  // True within 16 px on either side of the edge. With the edge at 800, a label at 790 is cut but
  // stays if there is room, marked as last; one at 810 is dropped.
  const isCut = (seconds: number) => Math.abs(beforeEdge(seconds)) < HALF_LABEL_PX;
  // At the right edge a label stands before its time, where the one before it may be.
  const isRoomy = ((labels[1] ?? span) / span) * width > ROOMY_LABEL_PX;
  const at = (seconds: number) => ({ left: `${(seconds / span) * 100}%` });
  return (
    <div
      className="song-ruler"
      title="Click to seek and play"
      onPointerDown={(press) => scrub(desk, press)}
    >
      {labels
        // The first one stands beside the playhead, where the second may be.
        .filter((_, index) => index !== 1 || isRoomy)
        .filter((seconds) => !isCut(seconds) || (isRoomy && beforeEdge(seconds) >= 0))
        .map((seconds) => (
          <span key={seconds} data-last={isCut(seconds)} style={at(seconds)}>
            {formatMinutesSeconds(seconds)}
          </span>
        ))}
      {minor.map((seconds) => (
        <i key={seconds} style={at(seconds)} />
      ))}
    </div>
  );
};

/**
 * Tracks count from 1, while the lists of clips and heights count from 0. A clip trimmed to no
 * length is not drawn, which also spares SongClipBlock a division by zero.
 */
const SongTrackRow = ({ track }: { track: Track }) => {
  const desk = useDesk();
  const clip = useSongClips()[track - 1];
  const height = useView(({ heights }) => heights[track - 1]);
  const isTarget = useView(({ dropTrack }) => dropTrack === track);
  return (
    <div
      className="song-track"
      data-track={track}
      title="Click to seek"
      style={{ height }}
      onPointerDown={(press) => pressTrack(desk, press)}
    >
      {clip && timelineClipLength(clip) > 0 && <SongClipBlock clip={clip} track={track} />}
      {isTarget && <div className="song-drop">Drop song here</div>}
    </div>
  );
};

const SelectionBand = () => {
  const band = useView((view) => view.band);
  return band && <div className="song-band" style={band} />;
};

/**
 * Goes by length, like the rows, so the hint also shows when there are clips but none of them has
 * any length.
 */
const Empty = () => {
  const isEmpty = useSongClips().every((clip) => timelineClipLength(clip) === 0);
  if (!isEmpty) return null;
  return (
    <p className="song-empty">
      <span>Drop audio files onto the tracks, or select songs above</span>
    </p>
  );
};

/** The tracks under their ruler; they scroll sideways when they are zoomed in. */
const Tracks = () => {
  // Holds the scrolling area and ties it to the desk's view: its size, scroll position, wheel and
  // file drops.
  const desk = useDesk();
  const { view } = desk;
  const area = useRef<HTMLDivElement>(null);
  const { span, width } = useScale();
  const files = filesOf(useSongClips());

  // Other songs are seen whole, even while one is dragged beyond what there was.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new span, and each other song, begins so
  useLayoutEffect(desk.fit, [desk, span, files]);

  useEffect(() => {
    const element = area.current;
    if (!element) return;
    // The observer also reports once when it begins, which gives the view its first width without
    // a resize.
    const observer = new ResizeObserver(() => view.setState({ width: element.clientWidth }));
    observer.observe(element);
    const turn = (event: WheelEvent) => zoomByWheel(desk, event);
    // Added by hand because zoomByWheel calls preventDefault, which has no effect in a passive
    // listener, and React's own wheel listeners are passive.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener('wheel', turn);
    };
  }, [desk, view]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what zooming keeps in place is known once it is laid out
  useLayoutEffect(() => {
    // Must wait for the new width to be laid out. When 800 px of content in an 800 px view grows
    // to 1600, a scroll to 400 set any earlier would be cut back to 0.
    if (area.current) area.current.scrollLeft = view.getState().scrollLeft;
  }, [view, width]);

  // Takes only drags that carry files; without preventDefault the browser would refuse the drop.
  const over = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    const second = area.current?.querySelector('.song-track[data-track="2"]');
    const border = second?.getBoundingClientRect().top ?? 0;
    // The border belongs to the upper track until 3 px above the second one: with that at 300, a
    // pointer at 296 means track 1 and at 297 track 2.
    view.setState({ dropTrack: event.clientY < border - 3 ? 1 : 2 });
  };
  const drop = (event: DragEvent) => {
    event.preventDefault();
    // Read before it is cleared, since the song goes to the track that was last highlighted. Of
    // several files only the first is used.
    const { dropTrack } = view.getState();
    view.setState({ dropTrack: null });
    const [file] = event.dataTransfer.files;
    const path = file && droppedFilePath(file);
    if (path && dropTrack) void chooseSong(dropTrack, path);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: songs are dropped onto it
    <div
      ref={area}
      className="song-scroll"
      onScroll={({ currentTarget }) => view.setState({ scrollLeft: currentTarget.scrollLeft })}
      onDragOver={over}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // This event also fires when the pointer passes onto a child, where the highlight has to
        // stay.
        if (!currentTarget.contains(relatedTarget as Node | null))
          view.setState({ dropTrack: null });
      }}
      onDrop={drop}
    >
      <div
        className="song-content"
        style={{ width, '--step': `${(rulerBaseStep(span) / span) * 100}%` } as CSSProperties}
      >
        <SectionShareBar />
        <SongTimelineRuler />
        <SongTrackRow track={1} />
        <div
          className="song-divider"
          title="Drag to resize • H = reset"
          onPointerDown={(press) => resizeTracks(desk, press)}
        />
        <SongTrackRow track={2} />
        <SongTimelinePlayhead />
        <SelectionBand />
      </div>
      <Empty />
    </div>
  );
};

const Labels = () => {
  // The same heights as the rows use, so the labels stay level with their tracks during a resize.
  const heights = useView((view) => view.heights);
  return (
    <div className="song-labels">
      {TRACKS.map((track) => (
        <span key={track} style={{ height: heights[track - 1] }}>
          Song {track}
        </span>
      ))}
    </div>
  );
};

/** Two songs on one timeline: heard together, moved, trimmed and faded, with the film's sections above. */
export const MusicTimeline = () => {
  // Passed as a function, so that React calls it for the first state only and the desk lasts as
  // long as the component.
  const [desk] = useState(createMusicDesk);
  const timeline = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Effects of children run before this one, so the size observer and wheel listener of the
    // tracks are in place when the desk opens. The ref is filled by then as well, which the cast
    // relies on.
    const stops = [desk.open(), followMusicKeys(desk, timeline.current as HTMLElement)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [desk]);
  return (
    <DeskContext value={desk}>
      <div ref={timeline} className="song-timeline" title="Option+wheel to zoom">
        <SongTimelineTransport />
        <div className="song-rows">
          <Labels />
          <Tracks />
        </div>
        <SongTimelineMinimap />
      </div>
    </DeskContext>
  );
};
