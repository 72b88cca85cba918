import { type SyntheticEvent, useEffect, useEffectEvent, useState } from 'react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { desktopBridge } from '../../bridge.ts';
import { Button } from '../../kit/controls.tsx';
import { useBoard } from '../context.ts';
import type { BuildOutcome } from './build.ts';

const RELOAD_AFTER_MS = 700;

/** Makes the film of a round again, whose file is gone. */
const LostFilm = ({ onFound }: { onFound: () => void }) => {
  const { prepareMovie } = useBoard();
  const [error, setError] = useState('');
  const tell = useEffectEvent((outcome: BuildOutcome) =>
    outcome.ok ? onFound() : setError(outcome.error),
  );
  useEffect(() => {
    if (!error) void prepareMovie().then((outcome) => tell(outcome));
  }, [error, prepareMovie]);
  if (!error) return 'Preparing the film…';
  return (
    <>
      {error}
      <Button size="small" onClick={() => setError('')}>
        Try again
      </Button>
    </>
  );
};

/** The film of a round. One that could not be played is loaded again. */
export const RoundPlayer = ({ round }: { round: DraftRound }) => {
  const { monitor, track } = useBoard();
  const { moviePath, total, mediaOnly, round: number } = round;
  const [url, setUrl] = useState('');
  const [isLost, setLost] = useState(false);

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

  const play = (event: SyntheticEvent<HTMLVideoElement>) => {
    report(event);
    track('round_play', { atSeconds: event.currentTarget.currentTime }, number);
  };
  const pause = (event: SyntheticEvent<HTMLVideoElement>) => {
    report(event);
    const { ended, currentTime } = event.currentTarget;
    if (!ended) track('round_pause', { atSeconds: currentTime }, number);
  };
  const end = (event: SyntheticEvent<HTMLVideoElement>) => {
    report(event);
    track('round_complete_view', { durationSeconds: event.currentTarget.duration }, number);
  };

  const reload = () => {
    setLost(false);
    setUrl((address) => `${address.split('?')[0]}?r=${Date.now()}`);
  };

  const recover = async () => {
    const exists = await desktopBridge()
      ?.checkFilesExist([moviePath])
      .catch(() => null);
    if (exists?.[0] === false && !mediaOnly) return setLost(true);
    setTimeout(reload, RELOAD_AFTER_MS);
  };

  return (
    <div className="vel-dockplayer">
      {isLost && <LostFilm onFound={reload} />}
      {!isLost && !url && 'Loading…'}
      {!isLost && url && (
        // biome-ignore lint/a11y/useMediaCaption: a film of music and pictures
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
          onPlay={play}
          onPause={pause}
          onEnded={end}
          onTimeUpdate={report}
          onError={recover}
        />
      )}
    </div>
  );
};
