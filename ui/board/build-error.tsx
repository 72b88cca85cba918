/*
 * Shows the error held by the build's store, with buttons that clear it or act on it.
 */
import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import { Button, IconButton } from '../kit/controls.tsx';
import { RelinkButton } from '../media/relink-button.tsx';
import { useBoard } from './context.ts';
import { useSources } from './lost-files.ts';

/** Why the last film could not be built, and what to do about it. */
export const BuildErrorBox = ({ onAdjustSections }: { onAdjustSections: () => void }) => {
  const { build, offline } = useBoard();
  const error = useStore(build.state, (state) => state.error);
  const away = useStore(offline);
  // When the message says that sources are away, the files come from the offline store, so the
  // list changes as footage goes and returns. Any other error names its own files, or none.
  const lost = useSources(error?.message === SOURCES_AWAY ? away : (error?.files ?? []));
  // Stands after the hooks, which React needs in the same order at each render.
  if (!error) return null;
  // Clears the error before the caller is told, so this box is on its way out when the sections
  // open.
  const adjust = () => {
    build.dismissError();
    onAdjustSections();
  };
  return (
    <div className="vel-builderror" role="alert">
      <div>
        <p>
          {error.message} <RelinkButton files={lost} />
        </p>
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
