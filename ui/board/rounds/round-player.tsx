import { type SyntheticEvent, useEffect, useState } from 'react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { desktopBridge } from '../../bridge.ts';
import { useBoard } from '../use-board.ts';

const RELOAD_AFTER_MS = 700;

/** The film of a round. One that cannot be played is loaded again. */
export const RoundPlayer = ({ round }: { round: DraftRound }) => {
  const { monitor } = useBoard();
  const { moviePath, total } = round;
  const [url, setUrl] = useState('');

  useEffect(() => {
    let current = true;
    desktopBridge()
      ?.pathToFileUrl(moviePath)
      .then((address) => current && setUrl(address))
      .catch(() => {});
    return () => {
      current = false;
    };
  }, [moviePath]);

  const report = ({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) =>
    monitor.report({
      current: video.currentTime,
      duration: Number.isFinite(video.duration) ? video.duration : total,
      playing: !video.paused && !video.ended,
    });

  const reload = () => {
    setTimeout(
      () => setUrl((address) => `${address.split('?')[0]}?r=${Date.now()}`),
      RELOAD_AFTER_MS,
    );
  };

  if (!url) return <p className="vel-dockplayer">Loading…</p>;
  return (
    <div className="vel-dockplayer">
      {/* biome-ignore lint/a11y/useMediaCaption: a film of music and pictures */}
      <video
        key={url}
        ref={monitor.attach}
        className="vel-draftmaster"
        src={url}
        controls
        controlsList="nodownload noplaybackrate"
        disablePictureInPicture
        playsInline
        preload="auto"
        onLoadedMetadata={report}
        onLoadedData={report}
        onPlay={report}
        onPause={report}
        onEnded={report}
        onTimeUpdate={report}
        onError={reload}
      />
    </div>
  );
};
