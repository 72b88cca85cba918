/*
 * Puts the timeline of the song page together and connects it to the keyboard and to dropped
 * files. Without songs it offers only the place for a first one; with songs it shows transport,
 * heads, stage and join, which share the desk. The root element can hold the focus, and takes it
 * when the pointer enters or is released, so that key presses start from inside the timeline.
 */
import './music-timeline.css';
import { useEffect, useRef } from 'react';
import { musicLength } from '../../../media/playing/model/song-lengths.ts';
import { useFilm, useFlow } from '../../flow/context.ts';
import { FirstSong } from '../first-song.tsx';
import { useDesk, usePlayer, useView } from '../song-desk.ts';
import { followSongDrops } from './drops.ts';
import { Heads } from './heads.tsx';
import { Join } from './join.tsx';
import { followSongKeys } from './keys.ts';
import { Stage } from './stage.tsx';
import { Transport } from './transport.tsx';

const Trouble = () => {
  const trouble = usePlayer((player) => player.trouble);
  return (
    <p className="music-trouble" role="alert" hidden={!trouble}>
      {trouble}
    </p>
  );
};

/** Two songs on one timeline: heard at once, trimmed, faded, moved and joined. */
export const MusicTimeline = () => {
  const desk = useDesk();
  const { film } = useFlow();
  const editor = useRef<HTMLDivElement>(null);
  const count = useFilm(({ songs }) => songs.length);
  // A film that already has two songs shows the second place even if nobody opened it.
  const isSecondOpen = useView((view) => view.isSecondOpen) || count > 1;

  useEffect(() => {
    if (!editor.current) return;
    // Length and count are passed as functions that read the film when a key or a drop arrives, so
    // edits to the songs don't require new listeners.
    const stopKeys = followSongKeys(desk, editor.current, () => musicLength(film.getState().songs));
    const stopDrops = followSongDrops(desk, editor.current, () => film.getState().songs.length);
    return () => {
      stopKeys();
      stopDrops();
    };
  }, [desk, film]);

  /** So that its keys work without a click. */
  const focus = () => editor.current?.focus({ preventScroll: true });
  const enter = () => {
    // A focus that is already inside, on a slider for example, is left where it is.
    if (!editor.current?.contains(document.activeElement)) focus();
  };

  return (
    <div
      ref={editor}
      className="music-timeline"
      data-empty={count === 0}
      data-second={isSecondOpen}
      tabIndex={-1}
      onPointerEnter={enter}
      onPointerUp={() => requestAnimationFrame(focus)}
    >
      <Trouble />
      {count === 0 ? (
        <FirstSong />
      ) : (
        <>
          <Transport />
          <Heads />
          <Stage />
          <Join />
        </>
      )}
    </div>
  );
};
