import './film-video.css';
import { type ComponentProps, useLayoutEffect, useState } from 'react';
import { createFilmFiles, type FilmFile } from './film-files.ts';
import type { FilmPlayer } from './film-player.ts';

interface Props extends Omit<ComponentProps<'video'>, 'ref' | 'src'> {
  player: FilmPlayer;
  /** A film, or several files that are played as one. */
  files: FilmFile[];
  /** Seconds, as far as they are known before a file is open. */
  length: number;
}

/** The picture of a film, with the browser's controls. Whatever a video takes goes onto it. */
export const FilmVideo = ({ player, files, length, className = '', ...rest }: Props) => {
  const [film] = useState(() => createFilmFiles(player));
  useLayoutEffect(() => film.take(files, length));
  return (
    <video
      ref={film.attach}
      className={`film-video ${className}`}
      controls
      controlsList="nodownload noplaybackrate"
      disablePictureInPicture
      playsInline
      // The browser's controls have the focus one by one, and the page hears of none.
      onKeyUp={({ key, currentTarget }) => {
        if (key === 'Tab') currentTarget.dataset.keys = '';
      }}
      onBlur={({ currentTarget }) => delete currentTarget.dataset.keys}
      {...rest}
    />
  );
};
