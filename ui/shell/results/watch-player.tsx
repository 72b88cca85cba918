/*
 * Plays a film from a URL in a modal, with keys for pausing, seeking and volume, and a button that
 * follows the download. Playback begins once the metadata has loaded, and the video's own events
 * switch the spinner and the error message. Keys reach the modal first and are passed to the
 * `keys` table, which acts directly on the video element. The download itself is run by the
 * caller, who passes its phase in.
 */
import './watch-player.css';
import { Check, Download, RotateCw, X } from 'lucide-react';
import { type SyntheticEvent, useRef, useState } from 'react';
import { IconButton, Spinner } from '../../kit/controls.tsx';
import { Modal } from '../../kit/modal.tsx';
import { type DownloadPhase, IDLE } from '../projects/downloads.ts';

interface Props {
  url: string;
  title?: string;
  onClose: () => void;
  /**
   * Without it the header has no save button.
   */
  onDownload?: () => void;
  downloadPhase?: DownloadPhase;
  onRevealSaved: (path?: string) => void;
}

/**
 * In seconds, for one press of an arrow key.
 */
const JUMP = 5;
/**
 * On the element's volume scale, which runs from 0 to 1.
 */
const LOUDER = 0.1;

/**
 * Setting a volume outside 0 to 1 throws, so the keys clamp it: 0.95 + 0.1 becomes 1.
 */
const between = (least: number, value: number, most: number): number =>
  Math.min(most, Math.max(least, value));

/** Where the system refuses sound without a click on the film itself, it plays muted. */
const start = (video: HTMLVideoElement): void => {
  // `play()` returns a promise that rejects when playback is refused; a second refusal is
  // swallowed and the film stays paused.
  video.play().catch(() => {
    video.muted = true;
    video.play().catch(() => {});
  });
};

/**
 * Looked up by `KeyboardEvent.key`, so the space bar is a single blank.
 */
const keys: Record<string, (video: HTMLVideoElement) => void> = {
  ' ': (video) => (video.paused ? start(video) : video.pause()),
  ArrowRight: (video) => {
    // `duration` is NaN before the metadata is there; `|| 0` keeps NaN from being assigned to
    // `currentTime`, which would throw.
    video.currentTime = Math.min(video.duration || 0, video.currentTime + JUMP);
  },
  ArrowLeft: (video) => {
    video.currentTime = Math.max(0, video.currentTime - JUMP);
  },
  ArrowUp: (video) => {
    video.volume = between(0, video.volume + LOUDER, 1);
  },
  ArrowDown: (video) => {
    video.volume = between(0, video.volume - LOUDER, 1);
  },
};

/**
 * Any phase other than the three tested here ends at the plain download button. After an error,
 * the same `onSave` serves as the retry.
 */
const SaveButton = ({
  phase,
  path,
  error,
  onSave,
  onReveal,
}: DownloadPhase & {
  onSave: () => void;
  onReveal: (path?: string) => void;
}) => {
  // Disabled, so a second click cannot start another save meanwhile.
  if (phase === 'saving')
    return (
      <IconButton label="Saving…" disabled>
        <Spinner />
      </IconButton>
    );
  if (phase === 'saved')
    return (
      <IconButton label="Saved — click to show in Finder" onClick={() => onReveal(path)}>
        <Check aria-hidden="true" />
      </IconButton>
    );
  if (phase === 'error')
    return (
      <IconButton label={error || 'Retry download'} onClick={onSave}>
        <RotateCw aria-hidden="true" />
      </IconButton>
    );
  return (
    <IconButton label="Download to computer" onClick={onSave}>
      <Download aria-hidden="true" />
    </IconButton>
  );
};

/** Plays a film of the service over the whole window. */
export const WatchPlayerModal = (props: Props) => {
  const { url, title, onClose, onDownload, downloadPhase = IDLE, onRevealSaved } = props;
  const video = useRef<HTMLVideoElement>(null);
  // True from the start, so the spinner shows until the first `canplay` or `playing`.
  const [isWaiting, wait] = useState(true);
  const [hasFailed, fail] = useState(false);

  // Escape closes even before the video element exists. A key without an entry in `keys` returns
  // early and keeps its normal effect.
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      return onClose();
    }
    const act = keys[event.key];
    if (!act || !video.current) return;
    // Neither the page nor the focused control hears it too.
    event.preventDefault();
    event.stopImmediatePropagation();
    act(video.current);
  };

  // `key={url}` gives another film a new video element instead of reusing the old one with its
  // position and volume.
  return (
    <Modal label="Watch highlight" onKey={press} onPressOutside={onClose}>
      <div className="watch-film">
        {/* biome-ignore lint/a11y/useMediaCaption: a wedding film has none */}
        <video
          key={url}
          ref={video}
          src={url}
          controls
          playsInline
          preload="auto"
          onLoadedMetadata={({ currentTarget }: SyntheticEvent<HTMLVideoElement>) =>
            start(currentTarget)
          }
          onWaiting={() => wait(true)}
          onCanPlay={() => wait(false)}
          onPlaying={() => wait(false)}
          onError={() => fail(true)}
        />
        {hasFailed && (
          <p role="alert">This film cannot be played now. Check your connection and try again.</p>
        )}
        {isWaiting && !hasFailed && <Spinner label="Loading the film" />}
        <header>
          <h2>{title || 'Highlight'}</h2>
          {onDownload && (
            <SaveButton {...downloadPhase} onSave={onDownload} onReveal={onRevealSaved} />
          )}
          <IconButton label="Close" title="Close (Esc)" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
      </div>
    </Modal>
  );
};
