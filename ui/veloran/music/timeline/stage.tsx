/*
 * Draws the part of the timeline that scrolls: the ruler, the lanes, the marks laid over them and
 * the playhead. The stage writes its visible width and scroll position to the view store, and the
 * width of the content follows from that width and the zoom. Ruler, overlap and guide are placed
 * in percent of the view's end and so stretch with the content, while the playhead is moved in
 * pixels as the player reports the time. Presses on ruler, lanes and playhead go to the desk's
 * drags.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef } from 'react';
import type { Song } from '../../../../common/films/songs.ts';
import { songsOverlap } from '../../../film/model/song-list.ts';
import { Progress } from '../../../kit/controls.tsx';
import { musicLength } from '../../../media/playing/model/song-lengths.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { useDesk, useIsBeingRead, usePlayer, useShownSongs, useView } from '../song-desk.ts';
import { Clip } from './clip.tsx';
import { contentWidth, xOf, zoomTo } from './view.ts';

const STEPS = [5, 10, 15, 30, 60, 120, 300, 600];
/** Ticks are no nearer to each other. */
const TICK_PIXELS = 72;
const LABEL_PIXELS = 32;

const Ruler = () => {
  const { drags } = useDesk();
  const end = useView((view) => view.end);
  const step = useView((view) => {
    // The seconds that the smallest distance between ticks covers: an end of 180 s on 900 pixels
    // gives 14.4, so the step becomes 15 s and the ticks are 75 pixels apart.
    const least = (view.end * TICK_PIXELS) / contentWidth(view);
    return STEPS.find((seconds) => seconds >= least) ?? 600;
  });
  // The hundredth of a second keeps the last tick when the end falls a hair short of it: with a
  // step of 15, an end of 179.995 still gives 180 instead of 165.
  const lastTick = Math.floor((end + 0.01) / step) * step;
  // True when fewer than 16 pixels, half a label, remain between the last tick and the right end.
  const isLastAtEdge = useView((view) => xOf(view, end - lastTick) < LABEL_PIXELS / 2);
  // Both ends count: a last tick of 180 with a step of 15 makes 13 ticks, from 0 to 180.
  const ticks = Array.from({ length: lastTick / step + 1 }, (_, at) => at * step);
  return (
    <div className="music-ruler" onPointerDown={drags.scrub}>
      {ticks.map((seconds) => (
        <span
          key={seconds}
          data-at-edge={seconds === lastTick && isLastAtEdge}
          style={{ left: `${(seconds / end) * 100}%` }}
        >
          {formatMinutesSeconds(seconds)}
        </span>
      ))}
    </div>
  );
};

const SongLane = ({ song, index }: { song: Song; index: number }) => {
  const { drags } = useDesk();
  const isSelected = useView((view) => view.selected === index);
  const isBeingRead = useIsBeingRead(song);
  return (
    <div
      className="music-lane"
      data-selected={isSelected}
      onPointerDown={(press) => drags.pressLane(press, index)}
    >
      {isBeingRead ? (
        <Progress label="Reading the song" value={null} />
      ) : (
        <Clip song={song} index={index} />
      )}
    </div>
  );
};

/** The place of a second song: closed until it is wanted. */
const SecondLane = () => {
  const { view, browse } = useDesk();
  const isOpen = useView((state) => state.isSecondOpen);
  // An open lane browses for index 1, the second song; a closed one is only opened by its click,
  // so browsing takes another.
  if (isOpen)
    return (
      <button type="button" className="music-lane music-empty" onClick={() => void browse(1)}>
        <b>Drop your song here</b>
        <span>or click to browse</span>
      </button>
    );
  return (
    <button
      type="button"
      className="music-lane music-empty"
      aria-label="Open the second lane"
      onClick={() => view.setState({ isSecondOpen: true })}
    />
  );
};

/** Where both songs sound. */
const Overlap = () => {
  const songs = useShownSongs();
  const end = useView((view) => view.end);
  const overlap = songsOverlap(songs);
  if (overlap === 0) return null;
  // The overlap begins where the later song starts. Starts of 0 and 90 with an overlap of 10 on an
  // end of 200 give a left of 45% and a width of 5%.
  const from = Math.max(...songs.map(({ startTime }) => startTime));
  const style = { left: `${(from / end) * 100}%`, width: `${(overlap / end) * 100}%` };
  return <div className="music-overlap" style={style} />;
};

const Guide = () => {
  const time = useView((view) => view.dragged?.guide ?? null);
  const end = useView((view) => view.end);
  // Compared with null because a guide at time 0 must be drawn too.
  if (time === null) return null;
  return <div className="music-guide" style={{ left: `${(time / end) * 100}%` }} />;
};

const RubberBand = () => {
  const band = useView((view) => view.band);
  return band && <div className="music-band" style={band} />;
};

/** While it plays, the playhead stays so far from the right edge. */
const AHEAD = 90;

const Playhead = () => {
  const { player, view, drags } = useDesk();
  const head = useRef<HTMLDivElement>(null);
  // In whole seconds, as this value is only announced; the movement in between is written straight
  // to the element below, without a render.
  const time = usePlayer((state) => Math.floor(state.time));
  const length = musicLength(useShownSongs());
  // Pixels for each second. When it changes, the effect below drops its subscription to the player
  // and makes a new one.
  const scale = useView((state) => contentWidth(state) / state.end);

  // biome-ignore lint/correctness/useExhaustiveDependencies: at another scale it has another place
  useLayoutEffect(
    () =>
      player.follow((seconds) => {
        const element = head.current;
        // Read at each report rather than taken from the render, so that scrolling since then is
        // counted.
        const state = view.getState();
        const x = xOf(state, seconds);
        if (element) element.style.transform = `translateX(${x}px)`;
        const stage = element?.closest('.music-stage');
        const isAhead = x > state.scrollLeft + state.width - AHEAD;
        // At zoom 1 the content is no wider than the stage and there is nothing to scroll.
        // Otherwise, on a stage of 800 pixels, a playhead at 1000 sets the scroll to 290 and so
        // stands 710 from the left edge.
        if (stage && isAhead && state.zoom > 1 && player.state.getState().playing)
          stage.scrollLeft = x - state.width + AHEAD;
      }),
    [player, view, scale],
  );

  return (
    <div
      ref={head}
      className="playhead"
      role="slider"
      tabIndex={0}
      aria-label="Playhead"
      aria-valuemin={0}
      aria-valuemax={Math.floor(length)}
      aria-valuenow={time}
      aria-valuetext={formatMinutesSeconds(time)}
      onPointerDown={drags.scrub}
    />
  );
};

/** The lanes under their ruler; it scrolls sideways when it is zoomed in. */
export const Stage = () => {
  const { view, player } = useDesk();
  const stage = useRef<HTMLDivElement>(null);
  const songs = useShownSongs();
  const width = useView(contentWidth);

  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      // A width of 0, as for an element that isn't displayed, is passed over: the content's width
      // would become 0 too, and the ruler divides by it.
      if (element.clientWidth > 0) view.setState({ width: element.clientWidth });
    });
    observer.observe(element);
    const turn = (event: WheelEvent) => {
      // A wheel without Alt or Command is left to the browser, which scrolls as usual.
      if (!event.altKey && !event.metaKey) return;
      event.preventDefault();
      const { zoom } = view.getState();
      // The exponent makes equal turns multiply the zoom equally: a delta of 100 is about 1.28
      // times, and the same turn back undoes it within the zoom's limits.
      zoomTo(view, zoom * Math.exp(0.0025 * event.deltaY), player.state.getState().time);
    };
    // In a passive listener preventDefault has no effect, and the page would scroll or zoom along.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener('wheel', turn);
    };
  }, [view, player]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what zooming keeps in place is known once it is laid out
  useLayoutEffect(() => {
    // The scroll position is applied only once the content has its new width; before that the
    // browser would cut it to what the old width allows.
    if (stage.current) stage.current.scrollLeft = view.getState().scrollLeft;
  }, [view, width]);

  return (
    <div
      ref={stage}
      className="music-stage"
      onScroll={({ currentTarget }) => view.setState({ scrollLeft: currentTarget.scrollLeft })}
    >
      <div className="music-content" style={{ width } as CSSProperties}>
        <Ruler />
        {songs.map((song, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a lane keeps its place
          <SongLane key={index} song={song} index={index} />
        ))}
        {songs.length < 2 && <SecondLane />}
        <Overlap />
        <Guide />
        <RubberBand />
        <Playhead />
      </div>
    </div>
  );
};
