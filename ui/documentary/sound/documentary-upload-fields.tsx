/*
 * Offers buttons that add recordings and music to the script, and lists what has been chosen with
 * a button to remove it. Nothing is kept here: the buttons change the script store, and the list
 * follows from its state.
 */
import { type LucideIcon, Mic, Music, Plus, X } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../kit/controls.tsx';
import { baseName } from '../../shared/base-name.ts';
import type { ScriptStore } from '../stored-script.ts';
import { chooseMusic, chooseRecorders, removeMusic, removeRecorder } from './sound-files.ts';

/**
 * One row of the list, for a recording or for the song alike.
 */
interface FileProps {
  path: string;
  icon: LucideIcon;
  removeLabel: string;
  onRemove(): void;
}

/**
 * The icon is renamed with a capital because JSX would take a lowercase tag for an HTML element.
 * The row shows the base name, and the full path is in its tooltip.
 */
const ChosenFile = ({ path, icon: Icon, removeLabel, onRemove }: FileProps) => (
  <li title={path}>
    <Icon aria-hidden="true" />
    <span>{baseName(path)}</span>
    <IconButton label={removeLabel} size="small" onClick={onRemove}>
      <X aria-hidden="true" />
    </IconButton>
  </li>
);

/** Besides the footage: recordings, and the music under the speech. */
export const DocumentaryUploadFields = ({ script }: { script: ScriptStore }) => {
  // An empty text means that no music is chosen. The paths of recorders serve as React keys below,
  // so they have to be distinct.
  const { music, recorders } = useStore(script.state);
  return (
    <>
      <Button kind="quiet" size="small" onClick={() => chooseRecorders(script)}>
        <Plus aria-hidden="true" />
        Recorder audio
      </Button>
      <Button kind="quiet" size="small" onClick={() => chooseMusic(script)}>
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
              onRemove={() => removeRecorder(script, path)}
            />
          ))}
          {music && (
            <ChosenFile
              path={music}
              icon={Music}
              removeLabel="Remove music"
              onRemove={() => removeMusic(script)}
            />
          )}
        </ul>
      )}
    </>
  );
};
