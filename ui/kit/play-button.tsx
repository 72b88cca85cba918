/*
 * Draws one button that names and shows what a press would do, not what goes on now: Pause while
 * `playing`, Play otherwise.
 */
import './play-button.css';
import { Pause, Play } from 'lucide-react';
import type { ButtonHTMLAttributes } from 'react';
import { IconButton } from './controls.tsx';

type Props = ButtonHTMLAttributes<HTMLButtonElement> & {
  playing: boolean;
  /** It plays as soon as it can. */
  waiting?: boolean;
};

export const PlayButton = ({ playing, waiting, className = '', ...rest }: Props) => {
  // `waiting` does not change the icon; it only sets `aria-busy`.
  const Icon = playing ? Pause : Play;
  return (
    <IconButton
      label={playing ? 'Pause' : 'Play'}
      className={`ui-play-button ${className}`}
      aria-busy={waiting}
      {...rest}
    >
      <Icon aria-hidden="true" />
    </IconButton>
  );
};
