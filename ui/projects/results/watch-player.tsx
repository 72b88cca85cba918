/*
 * Plays a film in a modal and moves over to its HD version, at the same second, once that file is
 * on this computer. The job's id leads to a path, the path to an address, and an effect hands that
 * address to swapFilm, which works on the video element directly. Keys come in through the modal
 * and go to the video or round the header's buttons. The header also shows how far the HD render
 * and the download are.
 */
import './watch-player.css';
import { X } from 'lucide-react';
import { useEffect, useReducer, useRef, useState } from 'react';
import { Button, IconButton, Progress, Spinner } from '../../kit/controls.tsx';
import { Modal } from '../../kit/modal.tsx';
import { fileManager } from '../../shared/file-manager.ts';
import { type DownloadPhase, IDLE } from './downloads.ts';
import { useFileUrl, useHdPath } from './film-source.ts';
import { useHdRender } from './hd-render.ts';
import type { Shown } from './reveal.ts';
import { SaveFilmButton } from './save-film-button.tsx';
import { startFilm, swapFilm } from './swap-film.ts';

interface Props {
  url: string;
  title?: string;
  /** The film's cloud job: its HD film takes over as soon as it is on this computer. */
  jobId?: string;
  onClose: () => void;
  /**
   * Without it the header has no save button.
   */
  onDownload?: () => void;
  downloadPhase?: DownloadPhase;
  onRevealSaved: (film?: Shown) => void;
}

/**
 * In seconds.
 */
const JUMP = 5;
/**
 * Volume runs from 0 to 1, so this is a tenth of it.
 */
const LOUDER = 0.1;

const between = (least: number, value: number, most: number): number =>
  Math.min(most, Math.max(least, value));

/**
 * Looked up by event.key; a key that is not here passes on untouched.
 */
const keys: Record<string, (video: HTMLVideoElement) => void> = {
  ' ': (video) => (video.paused ? startFilm(video) : video.pause()),
  ArrowRight: (video) => {
    // The duration is NaN until the metadata is there, and a currentTime of NaN throws; the 0
    // prevents that. Later it stops at the end: from 58 of 60 seconds it goes to 60, not 63.
    video.currentTime = Math.min(video.duration || 0, video.currentTime + JUMP);
  },
  ArrowLeft: (video) => {
    video.currentTime = Math.max(0, video.currentTime - JUMP);
  },
  ArrowUp: (video) => {
    // The element throws on a volume outside 0 to 1, so 0.95 goes to 1 and not to 1.05.
    video.volume = between(0, video.volume + LOUDER, 1);
  },
  ArrowDown: (video) => {
    video.volume = between(0, video.volume - LOUDER, 1);
  },
};

/** The film's own controls have their keys: Tab would stop at each of them, and nothing be seen there. */
const goRound = (event: KeyboardEvent, header: HTMLElement | null): void => {
  // Read anew at each press, because the header's buttons come, go and become disabled as
  // downloads and renders move on.
  const buttons = [...(header?.querySelectorAll<HTMLElement>('button:not(:disabled)') ?? [])];
  // It is -1 while the focus is outside the header.
  const at = buttons.indexOf(document.activeElement as HTMLElement);
  event.preventDefault();
  // With three buttons, Tab goes from 2 to 0, and from -1 to 0. Shift+Tab from 0, or from outside,
  // gives -1, which at() reads as the last. With no buttons nothing is focused.
  buttons.at(event.shiftKey ? Math.max(at, 0) - 1 : (at + 1) % buttons.length)?.focus();
};

const BADGE_MS = 2800;

/** Which version plays; the better one needs no mention for long. */
const QualityBadge = ({ isHd }: { isHd: boolean }) => {
  const [isOver, end] = useState(false);
  // The clock starts only when HD plays, so "Preview" stays as long as the preview does. The
  // cleanup stops the timer when the player closes first.
  useEffect(() => {
    if (!isHd) return;
    const timer = setTimeout(end, BADGE_MS, true);
    return () => clearTimeout(timer);
  }, [isHd]);
  return (
    !isOver && (
      <span className="watch-badge" data-hd={isHd}>
        {isHd ? 'HD' : 'Preview'}
      </span>
    )
  );
};

interface HdProps {
  jobId: string;
  path: string | null;
  onReveal: (film?: Shown) => void;
}

/** Shows the HD film's file, or how far this computer is with it. */
const HdFilm = ({ jobId, path, onReveal }: HdProps) => {
  // Rounding within the selector means a new drawing only when the whole percent changes. Another
  // job's render gives null, and so no progress here.
  const pct = useHdRender((hd) =>
    hd.phase === 'rendering' && hd.jobId === jobId ? Math.round(hd.pct) : null,
  );
  // A file that is there goes before any progress.
  if (path)
    return (
      <Button
        size="small"
        title={`Show the HD file in ${fileManager()}`}
        onClick={() => onReveal({ path, madeFor: [jobId] })}
      >
        Export HD
      </Button>
    );
  if (pct === null) return null;
  return (
    <div className="watch-rendering" title="Rendering HD from your original footage">
      Exporting… {pct}%
      <Progress label="Exporting" value={Math.max(2, pct) / 100} />
    </div>
  );
};

const OpenPlayer = (props: Props) => {
  // A caller that passes no phase gets the idle one, so the save button has a phase to read.
  const { url, title, jobId, onClose, onDownload, downloadPhase = IDLE, onRevealSaved } = props;
  const video = useRef<HTMLVideoElement>(null);
  const still = useRef<HTMLCanvasElement>(null);
  const header = useRef<HTMLElement>(null);
  // Until then the system's controls would lay a sign of their own over the player's.
  const [hasBegun, begin] = useReducer(() => true, false);
  // True from the start: the spinner shows until the video can play, and again when it runs dry.
  const [isWaiting, wait] = useState(true);
  // Holds whether the service's own address failed; an error on the HD address sets it to false.
  const [hasFailed, fail] = useState(false);
  const [isHd, setHd] = useState(false);
  const hdPath = useHdPath(jobId);
  const hdUrl = useFileUrl(hdPath);
  // Once HD plays, an earlier failure of the service's film no longer matters.
  const isBroken = hasFailed && !isHd;

  useEffect(() => {
    if (video.current) startFilm(video.current);
  }, []);

  // swapFilm changes the element's src behind React's back. React does not write the old one back
  // while url stays the same, and another url brings a new player through its key.
  useEffect(() => {
    const [film, picture] = [video.current, still.current];
    // The attribute holds the address as it was set, so it can be compared with hdUrl; an equal
    // one needs no swap. If the swap is rejected, isHd stays false and the badge keeps saying
    // "Preview".
    if (hdUrl && film && picture && film.getAttribute('src') !== hdUrl)
      swapFilm(film, picture, hdUrl).then(
        () => setHd(true),
        () => {},
      );
  }, [hdUrl]);

  // Escape and Tab are dealt with before the table, as they concern the window and its header and
  // not the video.
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      return onClose();
    }
    if (event.key === 'Tab') return goRound(event, header.current);
    const act = keys[event.key];
    // Leaves before preventDefault, so keys without an action keep their usual effect.
    if (!act || !video.current) return;
    // Neither the page nor the focused control hears it too.
    event.preventDefault();
    event.stopImmediatePropagation();
    act(video.current);
  };

  return (
    <Modal label="Watch highlight" onKey={press} onPressOutside={onClose}>
      <div className="watch-film">
        {/* biome-ignore lint/a11y/useMediaCaption: a wedding film has none */}
        <video
          ref={video}
          src={url}
          controls={hasBegun && !isBroken}
          controlsList="nodownload noplaybackrate"
          disablePictureInPicture
          // A control that keeps the focus would keep the keys from the window.
          onFocus={({ currentTarget }) => setTimeout(() => currentTarget.blur())}
          playsInline
          preload="auto"
          onLoadedMetadata={begin}
          onWaiting={() => wait(true)}
          onCanPlay={() => wait(false)}
          onPlaying={() => wait(false)}
          onError={({ currentTarget }) => fail(currentTarget.getAttribute('src') === url)}
        />
        <canvas ref={still} hidden />
        {isBroken && (
          <p role="alert">This film cannot be played now. Check your connection and try again.</p>
        )}
        {isWaiting && !hasFailed && <Spinner label="Loading the film" />}
        <header ref={header}>
          <h2>{title || 'Highlight'}</h2>
          {jobId && <QualityBadge isHd={isHd} />}
          {jobId && <HdFilm jobId={jobId} path={hdPath} onReveal={onRevealSaved} />}
          {onDownload && (
            <SaveFilmButton
              label="Download to computer"
              download={downloadPhase}
              onSave={onDownload}
              onReveal={onRevealSaved}
            />
          )}
          <IconButton label="Close" title="Close (Esc)" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
      </div>
    </Modal>
  );
};

/** Plays a film of the service over the whole window; another film begins anew. */
export const WatchPlayerModal = (props: Props) => (
  <OpenPlayer key={`${props.jobId} ${props.url}`} {...props} />
);
