/*
 * Shows the reel made last: its film, a line of its cuts, the time, and buttons that hand its path
 * on. One player serves the component for as long as it is mounted, and its playback store tells
 * whether it plays. useTime turns that into a time fine enough for short cuts, and cutAt finds the
 * cut that the line and the text then mark.
 */
import './last-reel.css';
import { Play, Send } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { PlayButton } from '../../kit/play-button.tsx';
import { createFilmPlayer, type FilmPlayer } from '../../media/playing/film-player.ts';
import { FilmVideo } from '../../media/playing/film-video.tsx';
import { useFileUrl } from '../../projects/results/film-source.ts';
import { sendFilm } from '../../projects/results/finished-film.ts';
import { playFile } from '../../projects/results/reveal.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import type { ReelFilm } from './local-reels.ts';

const FRAME_MS = 40;

/** The player tells its time less often than cuts follow each other. */
const useTime = (player: FilmPlayer): number => {
  const { playing, current } = useStore(player.playback);
  const [time, setTime] = useState(0);
  useEffect(() => {
    // The timer runs only during playback; pausing or leaving clears it.
    if (!playing) return;
    const timer = setInterval(() => setTime(player.time()), FRAME_MS);
    return () => clearInterval(timer);
  }, [player, playing]);
  // While paused the store's time counts, because the last tick's value stays where it was even if
  // the film is moved.
  return playing ? time : current;
};

/** Which of the cuts a time lies in. */
const cutAt = (cuts: number[], time: number): number => {
  // Adds up the ends on the way: cuts of 1.5 and 2 seconds end at 1.5 and 3.5, so 1.4 lies in the
  // first and 1.5 in the second.
  let end = 0;
  const index = cuts.findIndex((seconds) => {
    end += seconds;
    // The last millisecond of a cut already counts as the next, so a small rounding error in the
    // sum does not hold the mark back.
    return time < end - 0.001;
  });
  // A time past the end stays in the last cut. Without cuts this is -1, and neither the line nor
  // the number is shown.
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
  // Without a url no film is mounted and the play button is off. It is the video's key too, so
  // another url mounts a new one.
  const url = useFileUrl(path);
  // Passed without being called, so that later renders do not make further players.
  const [player] = useState(createFilmPlayer);
  const { playing, duration } = useStore(player.playback);
  const time = useTime(player);
  // Without cuts the sum is 0, and the player's own duration takes over.
  const length = cuts.reduce((sum, seconds) => sum + seconds, 0) || duration;
  const current = cutAt(cuts, time);
  return (
    <aside className="last-reel" aria-label="Your reel">
      <header>
        <h2>Your reel</h2>
        <small>{length > 0 && `${Math.round(length)}s · `}9:16</small>
      </header>
      <div className="last-reel-picture">
        {url && (
          <FilmVideo
            key={url}
            player={player}
            files={[{ url }]}
            length={length}
            controls={false}
            onClick={player.toggle}
          />
        )}
      </div>
      {cuts.length > 0 && <CutLine cuts={cuts} current={current} />}
      <div className="last-reel-transport">
        <PlayButton playing={playing} disabled={!url} onClick={player.toggle} />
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
