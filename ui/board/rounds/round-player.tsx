/*
 * Plays a round's film in the board's monitor and has it made again when its file is gone.
 * RoundPlayer turns the round's path into an address for the video. A playback error leads to a
 * later reload under a changed address or, if the file is missing, to LostFilm. LostFilm asks the
 * board to prepare the movie and, on success, calls back into the same reload.
 */
import { type SyntheticEvent, useEffect, useEffectEvent, useState } from 'react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { desktopBridge } from '../../bridge.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { Button } from '../../kit/controls.tsx';
import { fileAddress } from '../../media/file-address.ts';
import { FilmVideo } from '../../media/playing/film-video.tsx';
import { RelinkButton } from '../../media/relink-button.tsx';
import { whileAnyAway } from '../../media/while-away.ts';
import { useBoard } from '../context.ts';
import type { BuildOutcome } from './build.ts';
import { isMadeOfOthers } from './made-of-others.ts';
import { filesOfRound } from './prepare-movie.ts';
import { reportText } from './render-draft.ts';

/**
 * A film that keeps failing comes back to recover after each reload, so this wait keeps the two
 * from chasing each other without a pause.
 */
const RELOAD_AFTER_MS = 700;

/** Makes the film of a round again, whose file is gone. */
const LostFilm = ({ round, onFound }: { round: DraftRound; onFound: () => void }) => {
  const board = useBoard();
  const { prepareMovie } = board;
  const [error, setError] = useState('');
  const [status, setStatus] = useState('Preparing the film…');
  // RoundPlayer passes a new reload on each render. As an effect event this calls the latest one,
  // without the effect below running again and starting another build.
  const tell = useEffectEvent((outcome: BuildOutcome) =>
    outcome.ok ? onFound() : setError(outcome.error),
  );
  // Builds on mount, and again whenever the error is cleared; setting an error runs it too, but
  // starts nothing.
  useEffect(() => {
    if (!error)
      void prepareMovie((report) => setStatus(reportText(report))).then((outcome) => tell(outcome));
  }, [error, prepareMovie]);
  const waitForSources = useEffectEvent((isTold: () => boolean) => {
    const files = filmSources(board.film.getState(), filesOfRound(round));
    void whileAnyAway({ of: board, files, isTold, takeBack: () => setError('') });
  });
  useEffect(() => {
    // The wait reads this variable through its closure, so clearing it in the cleanup tells it
    // that its error is no longer the one on show.
    let isTold = error !== '';
    if (isTold) waitForSources(() => isTold);
    return () => {
      isTold = false;
    };
  }, [error]);
  if (!error) return status;
  return (
    <>
      <span>
        {error} <RelinkButton of={board} />
      </span>
      <Button size="small" onClick={() => setError('')}>
        Try again
      </Button>
    </>
  );
};

/** The film of a round. One that could not be played is loaded again. */
export const RoundPlayer = ({ round }: { round: DraftRound }) => {
  const { film, monitor, track } = useBoard();
  const { moviePath, picks, total, mediaOnly, round: number } = round;
  const [url, setUrl] = useState('');
  const [isLost, setLost] = useState(false);

  useEffect(() => {
    // A slow load for an earlier round must not overwrite the address of the one shown now.
    let current = true;
    const load = async () => {
      const isOthers = await isMadeOfOthers({ picks }, film.getState());
      const address = await fileAddress(moviePath);
      if (!current) return;
      setLost(isOthers);
      if (address) setUrl(address);
    };
    load().catch(() => {});
    return () => {
      current = false;
    };
  }, [film, moviePath, picks]);

  const play = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) =>
    track('round_play', { atSeconds: currentTarget.currentTime }, number);
  const pause = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) => {
    const { ended, currentTime } = currentTarget;
    // At the end of a film the browser sends a pause too, with ended already true; end reports
    // that one.
    if (!ended) track('round_pause', { atSeconds: currentTime }, number);
  };
  const end = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) =>
    track('round_complete_view', { durationSeconds: currentTarget.duration }, number);

  const reload = () => {
    setLost(false);
    // The old query is cut off first, so film.mp4?r=1 becomes film.mp4?r=2 and does not grow. The
    // address is also the key of the video, so a new one mounts it afresh.
    setUrl((address) => `${address.split('?')[0]}?r=${Date.now()}`);
  };

  const recover = async () => {
    const exists = await desktopBridge()
      ?.checkFilesExist([moviePath])
      .catch(() => null);
    // Only a plain false counts as gone. Without the bridge, or after a failed check, the answer
    // is unknown and the film is loaded again, as is a mediaOnly round, which is not rebuilt here.
    if (exists?.[0] === false && !mediaOnly) return setLost(true);
    setTimeout(reload, RELOAD_AFTER_MS);
  };

  return (
    <div className="vel-dockplayer">
      {isLost && <LostFilm round={round} onFound={reload} />}
      {!isLost && !url && 'Loading…'}
      {!isLost && url && (
        <FilmVideo
          key={url}
          player={monitor}
          files={[{ url }]}
          length={total}
          preload="auto"
          onPlay={play}
          onPause={pause}
          onEnded={end}
          onError={recover}
        />
      )}
    </div>
  );
};
