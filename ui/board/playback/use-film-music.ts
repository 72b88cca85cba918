import { type SyntheticEvent, useEffect, useState } from 'react';
import { filmSongs } from '../../film/music-bed.ts';
import { fileAddress } from '../../media/file-address.ts';
import { useBoard, useFilm } from '../context.ts';

const SILENCE = { url: '', trimStart: 0, time: 0, playing: false };

/** The song that the monitor plays. Its mix for the film may come while it is heard, and goes on there. */
export const useFilmMusic = () => {
  const { monitor } = useBoard();
  const song = useFilm((film) => filmSongs(film)[0]);
  /** With how far the film had played when it came. */
  const [music, setMusic] = useState(SILENCE);
  const path = song?.path;
  const start = song?.trimStart ?? 0;

  useEffect(() => {
    let current = true;
    if (path)
      void fileAddress(path).then((url) => {
        const { playing } = monitor.playback.getState();
        const heard = monitor.time();
        if (current && url)
          setMusic((last) => ({ url, trimStart: start, time: heard - last.trimStart, playing }));
      });
    return () => {
      current = false;
    };
  }, [path, start, monitor]);

  const { url, trimStart, time, playing } = music;
  const goOn = ({ currentTarget: audio }: SyntheticEvent<HTMLAudioElement>) => {
    // Who has sought meanwhile is where they wanted to be.
    if (audio.currentTime === 0) audio.currentTime = trimStart + Math.max(0, time);
    if (playing) audio.play().catch(() => {});
  };
  return { url, trimStart, goOn };
};
