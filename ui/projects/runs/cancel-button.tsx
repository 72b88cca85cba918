import { type MouseEvent, useState } from 'react';
import { Button } from '../../kit/controls.tsx';
import { keepFromBelow } from '../../kit/keep-from-below.ts';

interface Props {
  title?: string;
  /** A promise settles once the run is ended, or goes on. */
  onCancel: (click: MouseEvent) => unknown;
}

export const CancelButton = ({ title, onCancel }: Props) => {
  const [isEnding, setEnding] = useState(false);
  const cancel = async (click: MouseEvent) => {
    setEnding(true);
    await onCancel(click);
    setEnding(false);
    // "Try again" may stand there now, of this film or the next.
    keepFromBelow();
  };
  return (
    <Button size="small" title={title} disabled={isEnding} onClick={cancel}>
      {isEnding ? 'Cancelling…' : 'Cancel'}
    </Button>
  );
};
