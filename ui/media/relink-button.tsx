import './relink-button.css';
import { useState } from 'react';
import { useStore } from 'zustand';
import { type LostFile, relinkFiles } from './relink.ts';
import { awaited } from './while-away.ts';

interface Props {
  files?: readonly LostFile[];
  /** Without `files` it is for all that this film asks for at the moment. */
  of?: unknown;
}

/** Beside whatever calls files offline or asks for their drive: they may lie elsewhere by now. */
export const RelinkButton = ({ files, of }: Props) => {
  const asked = useStore(awaited).asked.flatMap((one) => (one.of === of ? one.files : []));
  const [isLooking, setIsLooking] = useState(false);
  const lost = files ?? asked;
  if (lost.length === 0) return null;
  return (
    <button
      type="button"
      className="relink"
      disabled={isLooking}
      onClick={(event) => {
        // It may stand on something that can be pressed itself.
        event.stopPropagation();
        setIsLooking(true);
        void relinkFiles(lost).finally(() => setIsLooking(false));
      }}
    >
      {isLooking ? 'Looking for them…' : 'Relink…'}
    </button>
  );
};
