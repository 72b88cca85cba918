import '../../../media/playing/film-video.css';
import './clip-viewer.css';
import {
  type Ref,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { Monitor, MonitorFoot, PlayedShare } from '../../../kit/monitor/monitor.tsx';
import { createMonitorPlace } from '../../../kit/monitor/monitor-place.ts';
import { clipSpeechDuration } from '../../model/clips.ts';
import { type ClipPlayer, createClipPlayer } from './clip-player.ts';
import { playedOf, type ViewerClip, type ViewerReport } from './model/viewer-clip.ts';

interface Props {
  clip: ViewerClip | null;
  /** The preview could not be played. */
  onError(): void;
  controlRef?: Ref<ViewerControl>;
  onPlaybackChange(report: ViewerReport): void;
}

export interface ViewerControl {
  /** Plays or pauses the clip. */
  toggle(): void;
}

interface PlayedProps {
  player: ClipPlayer;
  clip: ViewerClip | null;
}

const useTimes = ({ player, clip }: PlayedProps) => {
  const { playing, position } = useStore(player.playback);
  return {
    playing,
    current: clip ? playedOf(clip, position) : 0,
    duration: clip ? clipSpeechDuration(clip) : 0,
  };
};

const Foot = (props: PlayedProps) => (
  <MonitorFoot disabled={!props.clip} onToggle={props.player.toggle} {...useTimes(props)}>
    <span className="vel-viewername">{props.clip?.name ?? 'Hover a shot to preview'}</span>
  </MonitorFoot>
);

const Played = (props: PlayedProps) => <PlayedShare {...useTimes(props)} />;

/** Plays one clip of the script above the page's work. */
export const DocumentaryClipViewer = ({ clip, onError, controlRef, onPlaybackChange }: Props) => {
  const [player] = useState(createClipPlayer);
  const [place] = useState(createMonitorPlace);
  const isDocked = useStore(place.state, ({ docked }) => docked);
  const video = useRef<HTMLVideoElement>(null);
  const sound = useRef<HTMLAudioElement>(null);
  const tell = useEffectEvent(onPlaybackChange);
  useImperativeHandle(controlRef, () => ({ toggle: player.toggle }), [player]);
  useLayoutEffect(() => {
    const screen = {
      video: video.current as HTMLVideoElement,
      sound: sound.current as HTMLAudioElement,
    };
    return player.attach(screen, (report) => tell(report));
  }, [player]);
  useLayoutEffect(() => player.load(clip), [player, clip]);
  return (
    <div className="doc-viewer">
      <Monitor
        place={place}
        title={isDocked ? 'MONITOR · PREVIEW' : 'VIEWER · DRAG TO MOVE'}
        played={<Played player={player} clip={clip} />}
        foot={<Foot player={player} clip={clip} />}
      >
        {/* biome-ignore lint/a11y/useMediaCaption: what is said is in the transcript */}
        <video
          ref={video}
          className="film-video"
          src={clip?.url}
          hidden={clip === null}
          preload="metadata"
          controls
          controlsList="nodownload noplaybackrate"
          disablePictureInPicture
          playsInline
          onError={() => clip && onError()}
          // Of a picture that it cannot show the browser plays the sound alone.
          onLoadedMetadata={({ currentTarget }) => currentTarget.videoWidth === 0 && onError()}
        />
        {/* biome-ignore lint/a11y/useMediaCaption: what is said is in the transcript */}
        <audio
          ref={sound}
          src={clip?.audioUrl ?? undefined}
          preload="auto"
          onError={() => clip?.audioUrl && onError()}
        />
      </Monitor>
    </div>
  );
};
