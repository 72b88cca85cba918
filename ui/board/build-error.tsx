import { X } from 'lucide-react';
import { useStore } from 'zustand';
import { SOURCES_AWAY } from '../../common/bridge/renders.ts';
import { filmSources } from '../film/model/film-sources.ts';
import { Button, IconButton } from '../kit/controls.tsx';
import { RelinkButton } from '../media/relink-button.tsx';
import { useBoard, useFilm } from './context.ts';
import { useLostFiles } from './lost-files.ts';

/** Why the last film could not be built, and what to do about it. */
export const BuildErrorBox = ({ onAdjustSections }: { onAdjustSections: () => void }) => {
  const { build } = useBoard();
  const error = useStore(build.state, (state) => state.error);
  const lost = useLostFiles();
  const film = useFilm((state) => state);
  if (!error) return null;
  const adjust = () => {
    build.dismissError();
    onAdjustSections();
  };
  return (
    <div className="vel-builderror" role="alert">
      <div>
        <p>
          {error.message}{' '}
          <RelinkButton
            files={error.message === SOURCES_AWAY ? lost : filmSources(film, error.files ?? [])}
          />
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
