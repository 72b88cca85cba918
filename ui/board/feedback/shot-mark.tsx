import './shot-mark.css';
import { ThumbsDown } from 'lucide-react';

/** On a shot's tile: the service learns from what is marked. */
export const ShotMark = ({ marked }: { marked: boolean }) => {
  const label = marked ? 'Remove feedback' : 'Mark as not good';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button holds no other one
    <span
      role="button"
      tabIndex={-1}
      className={`vel-shotfeedback ${marked ? 'is-marked' : ''}`}
      aria-pressed={marked}
      aria-label={label}
      title={label}
    >
      <ThumbsDown aria-hidden="true" />
    </span>
  );
};

export const isOnShotMark = (target: EventTarget): boolean =>
  (target as Element).closest('.vel-shotfeedback') !== null;
