import './relink-button.css';
import { useState } from 'react';
import { useStore } from 'zustand';
import { type LostFile, relinkFiles } from './relink.ts';
import { awaited } from './while-away.ts';

/** Those whose drive the page asks for at the moment. */
const useAwaited = (): LostFile[] => {
  const { files } = useStore(awaited);
  return files.map((path) => ({ path }));
};

/**
 * Beside whatever calls files offline or asks for their drive: they may lie elsewhere by now. Without
 * `files` it is for all that the page asks for.
 */
export const RelinkButton = ({ files }: { files?: readonly LostFile[] }) => {
  const asked = useAwaited();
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
