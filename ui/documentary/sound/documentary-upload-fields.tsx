import { Plus, X } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../kit/controls.tsx';
import { baseName } from '../../shared/base-name.ts';
import { createSoundFiles } from './sound-files.ts';

interface FileProps {
  path: string;
  removeLabel: string;
  onRemove(): void;
}

const ChosenFile = ({ path, removeLabel, onRemove }: FileProps) => (
  <li title={path}>
    <span>{baseName(path)}</span>
    <IconButton label={removeLabel} size="small" onClick={onRemove}>
      <X aria-hidden="true" />
    </IconButton>
  </li>
);

interface Props {
  storageKey: string;
  onRecordersChange?: (paths: string[]) => void;
}

const Fields = ({ storageKey, onRecordersChange }: Props) => {
  const [files] = useState(() => createSoundFiles(storageKey));
  const tell = useEffectEvent((recorders: string[]) => onRecordersChange?.(recorders));
  useEffect(
    () =>
      files.state.subscribe(({ recorders }, before) => {
        if (recorders !== before.recorders) tell(recorders);
      }),
    [files],
  );
  const { music, recorders } = useStore(files.state);
  return (
    <>
      <div className="sound-field">
        <Button kind="quiet" size="small" onClick={files.addRecorders}>
          <Plus aria-hidden="true" />
          Recorder audio
        </Button>
        {recorders.length > 0 && (
          <ul aria-label="Recorder audio">
            {recorders.map((path) => (
              <ChosenFile
                key={path}
                path={path}
                removeLabel="Remove recording"
                onRemove={() => files.removeRecorder(path)}
              />
            ))}
          </ul>
        )}
      </div>
      <div className="sound-field">
        <Button kind="quiet" size="small" onClick={files.chooseMusic}>
          <Plus aria-hidden="true" />
          Background music
        </Button>
        {music && (
          <ul aria-label="Background music">
            <ChosenFile path={music} removeLabel="Remove music" onRemove={files.removeMusic} />
          </ul>
        )}
      </div>
    </>
  );
};

/** Made anew for each project: what is shown is always its own. */
export const DocumentaryUploadFields = (props: Props) => (
  <Fields key={props.storageKey} {...props} />
);
