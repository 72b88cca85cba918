import './clip-viewer.css';
import { type Ref, useImperativeHandle, useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Monitor, MonitorFoot, PlayedShare } from '../../../kit/monitor/monitor.tsx';
import { createMonitorPlace } from '../../../kit/monitor/monitor-place.ts';
import { clipSpeechDuration } from '../../model/clips.ts';
import { type ClipPlayer, createClipPlayer } from './clip-player.ts';
import { ClipScreen } from './clip-screen.tsx';
import { playedOf, type ViewerClip, type ViewerReport } from './model/viewer-clip.ts';

interface Props {
  clip: ViewerClip | null;
  /** What may be played next: each is opened before it is asked for. */
  ready: ViewerClip[];
  /** The preview could not be played. */
  onError(): void;
  onReadyError(clip: ViewerClip): void;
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

/** Another place of the same file is opened beside the first. */
const screenKey = ({ url, audioUrl, start }: ViewerClip) => JSON.stringify([url, audioUrl, start]);

/** Plays one clip of the script above the page's work. */
export const DocumentaryClipViewer = ({ clip, ready, controlRef, ...events }: Props) => {
  const [player] = useState(createClipPlayer);
  const [place] = useState(createMonitorPlace);
  const isDocked = useStore(place.state, ({ docked }) => docked);
  const { onError, onReadyError, onPlaybackChange } = events;
  useImperativeHandle(controlRef, () => ({ toggle: player.toggle }), [player]);
  useLayoutEffect(() => {
    if (!clip) player.load(null);
  }, [player, clip]);
  // What waits under a key is shown under it, and has nothing left to open.
  const held = new Map([...ready, ...(clip ? [clip] : [])].map((one) => [screenKey(one), one]));
  // In the same order at any time: the picture that plays would be taken out of the page and put back.
  const screens = [...held].sort(([one], [other]) => (one < other ? -1 : 1));
  return (
    <div className="doc-viewer">
      <Monitor
        place={place}
        title={isDocked ? 'MONITOR · PREVIEW' : 'VIEWER · DRAG TO MOVE'}
        played={<Played player={player} clip={clip} />}
        foot={<Foot player={player} clip={clip} />}
      >
        {screens.map(([key, shown]) => (
          <ClipScreen
            key={key}
            clip={shown}
            player={shown === clip ? player : null}
            onError={shown === clip ? onError : () => onReadyError(shown)}
            onPlaybackChange={onPlaybackChange}
          />
        ))}
      </Monitor>
    </div>
  );
};
