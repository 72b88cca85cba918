import './last-reel.css';
import { Play, Send } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../kit/controls.tsx';
import { PlayButton } from '../../kit/play-button.tsx';
import { useFileUrl } from '../../projects/results/film-source.ts';
import { sendFilm } from '../../projects/results/finished-film.ts';
import { playFile } from '../../projects/results/reveal.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import type { ReelFilm } from './local-reels.ts';

/** The place in the reel, told with each of its frames. */
const usePlace = (isPlaying: boolean) => {
  const video = useRef<HTMLVideoElement>(null);
  const [time, setTime] = useState(0);
  useEffect(() => {
    const film = video.current;
    if (!film || !isPlaying) return;
    let frame = 0;
    const tell = () => {
      setTime(film.currentTime);
      frame = film.requestVideoFrameCallback(tell);
    };
    tell();
    return () => film.cancelVideoFrameCallback(frame);
  }, [isPlaying]);
  return { video, time };
};

/** Which of the cuts a time lies in. */
const cutAt = (cuts: number[], time: number): number => {
  let end = 0;
  const index = cuts.findIndex((seconds) => {
    end += seconds;
    return time < end - 0.001;
  });
  return index < 0 ? cuts.length - 1 : index;
};

const CutLine = ({ cuts, current }: { cuts: number[]; current: number }) => (
  <div className="reel-cuts" aria-hidden="true">
    {cuts.map((seconds, index) => (
      <i
        // biome-ignore lint/suspicious/noArrayIndexKey: cuts never change their places
        key={index}
        data-time={index < current ? 'past' : index === current ? 'now' : 'later'}
        style={{ flexGrow: seconds }}
      />
    ))}
  </div>
);

/** Beside the picks: the reel that was made of them last. */
export const LastReel = ({ film: { path, cuts } }: { film: ReelFilm }) => {
  const url = useFileUrl(path);
  const [isPlaying, setPlaying] = useState(false);
  const { video, time } = usePlace(isPlaying);
  const length = cuts.reduce((sum, seconds) => sum + seconds, 0);
  const current = cutAt(cuts, time);
  const toggle = () => {
    if (isPlaying) video.current?.pause();
    else void video.current?.play().catch(() => {});
  };
  return (
    <aside className="last-reel" aria-label="Your reel">
      <header>
        <h2>Your reel</h2>
        <small>{length > 0 && `${Math.round(length)}s · `}9:16</small>
      </header>
      {/* biome-ignore lint/a11y/useMediaCaption: a wedding film has none */}
      <video
        ref={video}
        src={url ?? undefined}
        playsInline
        preload="auto"
        onClick={toggle}
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
      />
      {cuts.length > 0 && <CutLine cuts={cuts} current={current} />}
      <div className="last-reel-transport">
        <PlayButton playing={isPlaying} disabled={!url} onClick={toggle} />
        <output>
          <b>{formatMinutesSeconds(time)}</b>
          {length > 0 && ` / ${formatMinutesSeconds(Math.round(length))}`}
        </output>
        {cuts.length > 0 && `Cut ${current + 1} of ${cuts.length}`}
      </div>
      <footer>
        <Button onClick={() => playFile(path)}>
          <Play aria-hidden="true" />
          Watch
        </Button>
        <Button title="Open an email with the film ready to send" onClick={() => sendFilm(path)}>
          <Send aria-hidden="true" />
          Send
        </Button>
      </footer>
    </aside>
  );
};
