import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { desktopBridge } from '../../bridge.ts';
import { useBoard } from '../use-board.ts';

/** The pictures follow the song; smaller differences are not worth a jump. */
const MOST_APART = 0.14;
const AT_END = 0.04;

/** Plays what would be rendered: the song is the clock, and the pictures keep up with it. */
export const StoryPlayer = () => {
  const { story, monitor } = useBoard();
  const { status, url } = useStore(story.state);
  const video = useRef<HTMLVideoElement>(null);
  const [songUrl, setSongUrl] = useState('');
  const { song, length } = story.film();
  const path = song?.path;
  const trimStart = song?.trimStart ?? 0;

  useEffect(() => story.follow(), [story]);
  useEffect(() => {
    let current = true;
    if (path)
      desktopBridge()
        ?.pathToFileUrl(path)
        .then((address) => current && setSongUrl(address))
        .catch(() => {});
    return () => {
      current = false;
    };
  }, [path]);

  const keepUp = ({ currentTarget: audio }: SyntheticEvent<HTMLAudioElement>) => {
    const clock = audio.currentTime - trimStart;
    const isOver = length > 0 && clock >= length;
    if (isOver) audio.pause();
    const playing = !audio.paused && !audio.ended && !isOver;
    monitor.report({ current: Math.min(clock, length), duration: length, playing });
    const { current: pictures } = video;
    if (!pictures?.src) return;
    if (Math.abs(pictures.currentTime - clock) > MOST_APART) pictures.currentTime = clock;
    if (playing) pictures.play().catch(() => {});
    else pictures.pause();
  };

  /** From the beginning again, when it was heard to its end. */
  const begin = (event: SyntheticEvent<HTMLAudioElement>) => {
    const audio = event.currentTarget;
    const clock = audio.currentTime - trimStart;
    if (clock < 0 || clock >= length - AT_END) audio.currentTime = trimStart;
    keepUp(event);
  };

  return (
    <div className="vel-dockplayer">
      {status === 'building' && !url && 'Preparing the preview…'}
      {status === 'error' && 'The preview could not be created.'}
      {url && <video ref={video} className="vel-draftmaster" src={url} muted playsInline />}
      {songUrl && (
        // biome-ignore lint/a11y/useMediaCaption: it is music
        <audio
          ref={monitor.attach}
          src={songUrl}
          preload="metadata"
          onPlay={begin}
          onPause={keepUp}
          onEnded={keepUp}
          onTimeUpdate={keepUp}
          onSeeked={keepUp}
        />
      )}
    </div>
  );
};
