import { type LucideIcon, Mic, Music, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../kit/controls.tsx';
import { baseName } from '../../shared/base-name.ts';
import { createSoundFiles } from './sound-files.ts';

interface FileProps {
  path: string;
  icon: LucideIcon;
  removeLabel: string;
  onRemove(): void;
}

const ChosenFile = ({ path, icon: Icon, removeLabel, onRemove }: FileProps) => (
  <li title={path}>
    <Icon aria-hidden="true" />
    <span>{baseName(path)}</span>
    <IconButton label={removeLabel} size="small" onClick={onRemove}>
      <X aria-hidden="true" />
    </IconButton>
  </li>
);

interface Props {
  storageKey: string;
  /** The same for as long as the project is open. */
  onRecordersChange?: (paths: string[]) => void;
}

const Fields = ({ storageKey, onRecordersChange }: Props) => {
  const [files] = useState(() => createSoundFiles(storageKey, { onRecorders: onRecordersChange }));
  const { music, recorders } = useStore(files.state);
  return (
    <>
      <Button kind="quiet" size="small" onClick={files.addRecorders}>
        <Plus aria-hidden="true" />
        Recorder audio
      </Button>
      <Button kind="quiet" size="small" onClick={files.chooseMusic}>
        <Plus aria-hidden="true" />
        Background music
      </Button>
      {(recorders.length > 0 || music) && (
        <ul className="sound-files">
          {recorders.map((path) => (
            <ChosenFile
              key={path}
              path={path}
              icon={Mic}
              removeLabel="Remove recording"
              onRemove={() => files.removeRecorder(path)}
            />
          ))}
          {music && (
            <ChosenFile
              path={music}
              icon={Music}
              removeLabel="Remove music"
              onRemove={files.removeMusic}
            />
          )}
        </ul>
      )}
    </>
  );
};

/** Made anew for each project: what is shown is always its own. */
export const DocumentaryUploadFields = (props: Props) => (
  <Fields key={props.storageKey} {...props} />
);
