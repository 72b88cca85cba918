/*
 * Shows the still picture of a template and, while it plays, lets the frames handed over by the
 * player take its place; when playing ends the still returns.
 */
import { useEffect, useState } from 'react';
import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import { pictureAddress, playTemplate } from './play-template.ts';

interface Props {
  template: ReelTemplate;
  playing: boolean;
}

/** A template's still picture, and while it plays its reference pictures with their music. */
export const ReelTemplatePreview = ({ template, playing }: Props) => {
  const { reference_board: still } = template;
  // The address is kept with the path it was found for, so after a change of template the former
  // picture is not shown under the new one.
  const [found, setFound] = useState<{ path?: string; url: string | null }>({ url: null });
  const [frame, setFrame] = useState<string | null>(null);

  useEffect(() => {
    // Lookups may end out of order; a late one for an earlier path is dropped.
    let isWanted = true;
    void pictureAddress(still).then((url) => isWanted && setFound({ path: still, url }));
    return () => {
      isWanted = false;
    };
  }, [still]);

  useEffect(() => {
    if (!playing) return;
    const stop = playTemplate(template, setFrame);
    return () => {
      stop();
      setFrame(null);
    };
  }, [template, playing]);

  const picture = frame ?? (found.path === still ? found.url : null);
  return (
    <div className="template-preview" data-playing={frame !== null}>
      {picture && <img src={picture} alt="" />}
    </div>
  );
};
