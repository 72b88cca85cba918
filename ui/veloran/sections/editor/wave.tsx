/*
 * Draws the song with the section colours behind it, the trim handles, the loading status and the
 * playhead, and turns presses into seeks. `SongCanvas` measures itself and writes its width into
 * the shared state, where the view derives seconds per pixel from it. Canvas, playhead and
 * scrubbing all go by the same timeline, so a pressed spot and the playhead agree.
 */
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { sectionColor } from '../../../film/model/sections.ts';
import { softenColor } from '../../../kit/soften-color.ts';
import { clearCanvas } from '../../../kit/wave.ts';
import { useEditor, useGiven, useSections, useStretch, useView } from './context.ts';
import { CutHandles } from './cut-view.tsx';
import { paintSong } from './paint-song.ts';
import { songOnScreen } from './state.ts';
import { placeOf, timeAt, trimmedSong } from './timeline.ts';

/**
 * One shared array: a new one from the selector each time would count as a change and paint the
 * song again.
 */
const NONE: number[] = [];

const SongCanvas = () => {
  const { view } = useEditor();
  const canvas = useRef<HTMLCanvasElement>(null);
  // Text, so that an equal size is no change and does not render. It stays empty until the first
  // measurement, and nothing is painted before that.
  const [size, setSize] = useState('');
  const song = useView(({ state }) => songOnScreen(state.getState()));
  const isTrimmed = useGiven((given) => trimmedSong(given) !== null);
  const waveform = useView(({ state }) => state.getState().waveform);
  const timeline = useView((view) => view.timeline());
  const transitions = useView((view) => view.transitions());
  const downbeats = useGiven(({ analysis }) => analysis?.downbeats ?? NONE);
  const embedded = useGiven((given) => given.embedded === true);

  useEffect(() => {
    const element = canvas.current;
    if (!element) return;
    const measure = () => {
      const { clientWidth, clientHeight } = element;
      view.state.setState({ width: clientWidth });
      setSize(`${clientWidth} ${clientHeight}`);
    };
    // A page that opens is drawn first, then its canvas gets memory, then the song: at once they
    // would hold it up.
    let first: ReturnType<typeof setTimeout> | undefined;
    // `first` is used for both timers in turn, so the cleanup cancels whichever is still waiting.
    const open = () => {
      clearCanvas(element);
      first = setTimeout(measure);
    };
    // `observe` brings a first report by itself, and that one starts the slow opening. `first` is
    // never reset, so later reports measure at once.
    const observer = new ResizeObserver(() => {
      if (first) measure();
      else first = setTimeout(open);
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      clearTimeout(first);
    };
  }, [view]);

  useEffect(() => {
    if (!canvas.current || !size) return;
    // Where the song is trimmed the ruler covers its whole duration, so the song is painted
    // without its trims, and the timeline still tells where the used part begins.
    const shown = song && isTrimmed ? { ...song, startTime: 0, trimStart: 0, trimEnd: 0 } : song;
    paintSong(canvas.current, {
      song: shown,
      waveform,
      timeline,
      transitions,
      downbeats,
      embedded,
    });
  }, [size, song, isTrimmed, waveform, timeline, transitions, downbeats, embedded]);

  return <canvas ref={canvas} />;
};

const Playhead = () => {
  const { player } = useEditor();
  const timeline = useView((view) => view.timeline());
  // With a span of 240, an offset of 30 and the playhead at 30 this is 60 / 240, so 25%.
  // `translateX` takes percentages of the element's own width, so the element has to be as wide as
  // the ruler.
  const place = useStore(player.state, ({ playhead }) => placeOf(timeline, playhead));
  return (
    <div className="sections-playhead" style={{ transform: `translateX(${place * 100}%)` }}>
      <div className="playhead" />
    </div>
  );
};

/** Each section's colour rises from the rail into the song. */
const Tint = () => {
  const sections = useSections();
  const stretch = useStretch();
  return (
    <div className="sections-tint">
      {sections.map(({ id, color, start = 0, end = 0 }, index) => {
        const tint = softenColor(color || sectionColor(id, index));
        return (
          <i key={id} style={{ '--section': tint, ...stretch(start, end) } as CSSProperties} />
        );
      })}
    </div>
  );
};

const Status = () => {
  const isLoading = useView(({ state }) => state.getState().waveform === null);
  const path = useGiven(({ songs }) => songs[0]?.path);
  // Without a song, or with a path left undefined, nothing is said; an empty path means that the
  // song is unavailable.
  if (!isLoading || path === undefined) return null;
  return (
    <p className="sections-status" role="status">
      {path ? 'Loading the song' : 'Song unavailable'}
    </p>
  );
};

/** The song, where a press moves the playhead. */
export const Wave = () => {
  const editor = useEditor();
  const isCut = useView(({ state }) => state.getState().drag?.kind === 'cut');

  const scrub = (press: PointerEvent<HTMLElement>) => {
    const { view, player } = editor;
    if (press.button !== 0 || view.state.getState().given.disabled) return;
    const { left, width } = press.currentTarget.getBoundingClientRect();
    let { clientX } = press;
    // The wave's box is measured once at the press, the timeline anew at each seek. At 200 of 800
    // pixels, with a span of 240 and an offset of 30, the time is 0.25 × 240 − 30 = 30. A pointer
    // outside the music is held between 0 and its length.
    const seek = () => player.seek(timeAt(view.timeline(), (clientX - left) / width));
    seek();
    editor.drag(press, {
      move: (event) => {
        // Moves only note the pointer; the seeking is left to `preview` and `drop`, which read the
        // latest place.
        clientX = event.clientX;
      },
      preview: () => {
        seek();
        // A scrub changes no sections, so there is no drag to show.
        return null;
      },
      drop: seek,
    });
  };

  return (
    <div className="sections-wave" data-edited={isCut} onPointerDown={scrub}>
      <Tint />
      <SongCanvas />
      <CutHandles />
      <Status />
      <Playhead />
    </div>
  );
};
