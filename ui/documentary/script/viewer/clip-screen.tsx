import '../../../media/playing/film-video.css';
import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { Screen } from './beside-sound.ts';
import { type ClipPlayer, openAtStart } from './clip-player.ts';
import type { ViewerClip, ViewerReport } from './model/viewer-clip.ts';

interface Props {
  clip: ViewerClip;
  /** Null while the clip only waits to be played: unseen, unheard, and open where it begins. */
  player: ClipPlayer | null;
  onError(): void;
  onPlaybackChange(report: ViewerReport): void;
}

const elementsOf = (
  video: RefObject<HTMLVideoElement | null>,
  sound: RefObject<HTMLAudioElement | null>,
) => ({ video: video.current, sound: sound.current }) as Screen;

/** What is removed from the page would otherwise keep its file and its decoder for a while. */
const release = ({ video, sound }: Screen) => {
  for (const element of [video, sound]) {
    element.removeAttribute('src');
    element.load();
  }
};

/** A clip's picture, with the recorder that is heard beside it. */
export const ClipScreen = ({ clip, player, onError, onPlaybackChange }: Props) => {
  const video = useRef<HTMLVideoElement>(null);
  const sound = useRef<HTMLAudioElement>(null);
  const tell = useEffectEvent(onPlaybackChange);
  useLayoutEffect(() => {
    const screen = elementsOf(video, sound);
    return () => release(screen);
  }, []);
  useLayoutEffect(
    () => player?.attach(elementsOf(video, sound), (report) => tell(report)),
    [player],
  );
  useLayoutEffect(() => {
    if (player) player.load(clip);
    else openAtStart(elementsOf(video, sound), clip);
  }, [player, clip]);
  return (
    <>
      {/* biome-ignore lint/a11y/useMediaCaption: what is said is in the transcript */}
      <video
        ref={video}
        className="film-video"
        src={clip.url}
        hidden={player === null}
        preload="metadata"
        controls
        controlsList="nodownload noplaybackrate"
        disablePictureInPicture
        playsInline
        onError={onError}
        // Of a picture that it cannot show the browser plays the sound alone.
        onLoadedMetadata={({ currentTarget }) => currentTarget.videoWidth === 0 && onError()}
      />
      {/* biome-ignore lint/a11y/useMediaCaption: what is said is in the transcript */}
      <audio
        ref={sound}
        src={clip.audioUrl ?? undefined}
        preload="auto"
        onError={() => clip.audioUrl && onError()}
      />
    </>
  );
};
