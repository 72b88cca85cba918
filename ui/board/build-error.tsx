import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../kit/controls.tsx';
import { useBoard } from './context.ts';

/** Why the last film could not be built, and what to do about it. */
export const BuildErrorBox = ({ onAdjustSections }: { onAdjustSections: () => void }) => {
  const { build } = useBoard();
  const error = useStore(build.state, (state) => state.error);
  if (!error) return null;
  const adjust = () => {
    build.dismissError();
    onAdjustSections();
  };
  return (
    <div className="vel-builderror" role="alert">
      <div>
        <p>{error.message}</p>
        {error.detail && <small>{error.detail}</small>}
      </div>
      {error.recoverable && (
        <>
          <Button size="small" onClick={adjust}>
            Adjust section
          </Button>
          <Button size="small" onClick={build.keepCurrentEdit}>
            Keep current edit
          </Button>
        </>
      )}
      <IconButton label="Dismiss error" size="small" onClick={build.dismissError}>
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
};
