/*
 * Lists the film's files by name with a button to take each out, and a way back to the drop zone's
 * usual view. The files are read from the film's store, removal goes through the step, and only
 * the choice between a short and a whole list is kept here.
 */
import { ArrowLeft, X } from 'lucide-react';
import { memo, useState } from 'react';
import { Button } from '../../../kit/controls.tsx';
import { passFocusOn } from '../../../kit/pass-focus-on.ts';
import { useFilm } from '../../flow/context.ts';
import type { FootageStep } from './footage-step.ts';

/**
 * With exactly 60 files all are shown and there is no button; from 61 on the rest waits for "See
 * more".
 */
const SHOWN_AT_FIRST = 60;

/**
 * Plain strings instead of the file object: `memo` compares prop by prop, so a file replaced by a
 * copy with the same path and name is not drawn again.
 */
interface FileChipProps {
  path: string;
  name: string;
  step: FootageStep;
}

/** Removing one among thousands draws no other anew. */
const FileChip = memo(({ path, name, step }: FileChipProps) => (
  <li title={path}>
    <span>{name}</span>
    <button
      ref={passFocusOn}
      type="button"
      title="Remove"
      aria-label={`Remove ${name}`}
      onClick={() => step.remove(path)}
    >
      <X aria-hidden="true" />
    </button>
  </li>
));

/** Every file of the footage by name, to take some out again. */
export const FileList = ({ step }: { step: FootageStep }) => {
  const files = useFilm((film) => film.files);
  const [isWhole, setIsWhole] = useState(false);
  return (
    <section className="vel-files" aria-label="Files">
      <Button kind="quiet" size="small" onClick={() => step.showList(false)}>
        <ArrowLeft aria-hidden="true" />
        Back
      </Button>
      <ul>
        {(isWhole ? files : files.slice(0, SHOWN_AT_FIRST)).map(({ path, name }) => (
          <FileChip key={path} {...{ path, name, step }} />
        ))}
        {files.length > SHOWN_AT_FIRST && (
          <li>
            <Button kind="quiet" size="small" onClick={() => setIsWhole(!isWhole)}>
              {isWhole ? 'See less' : 'See more'}
            </Button>
          </li>
        )}
      </ul>
    </section>
  );
};
