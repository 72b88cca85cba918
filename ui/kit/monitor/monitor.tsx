import './monitor.css';
import { GripVertical } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { PlayButton } from '../play-button.tsx';
import { type FrameProps, MonitorFrame } from './monitor-frame.tsx';

interface Props extends FrameProps {
  title: string;
  /** What fills the picture's place. */
  children: ReactNode;
  /** `PlayedShare` and `MonitorFoot`: they hear of the time by themselves, and nothing else is drawn. */
  played: ReactNode;
  foot: ReactNode;
  /** Buttons side by side. */
  actions?: ReactNode;
}

/** Plays a film above the page's work. */
export const Monitor = ({ title, children, played, foot, actions, ...frame }: Props) => (
  <MonitorFrame {...frame}>
    <div className="vel-viewerhead caps">
      <GripVertical aria-hidden="true" />
      <span>{title}</span>
    </div>
    <div className="vel-boardviewerbody">{children}</div>
    <div className="vel-viewerprogress">{played}</div>
    <div className="vel-viewerfoot">{foot}</div>
    <div className="vel-openrow">{actions}</div>
  </MonitorFrame>
);

interface Times {
  /** Seconds. */
  current: number;
  duration: number;
}

export const PlayedShare = ({ current, duration }: Times) => (
  <span style={{ scale: `${duration > 0 ? current / duration : 0} 1` }} />
);

interface FootProps extends Times {
  playing: boolean;
  disabled?: boolean;
  onToggle(): void;
  /** The name of what plays. */
  children: ReactNode;
}

export const MonitorFoot = ({ playing, disabled, onToggle, children, ...times }: FootProps) => (
  <>
    <PlayButton playing={playing} disabled={disabled} onClick={onToggle} />
    {children}
    <time>
      {formatMinutesSeconds(times.current)} / {formatMinutesSeconds(times.duration)}
    </time>
  </>
);
