import './sound-bar.css';
import { useStore } from 'zustand';
import type { SoundType } from '../../../common/films/documentary.ts';
import { Button } from '../../kit/controls.tsx';
import { documentarySoundTypes, toggleSoundType } from '../model/sound-types.ts';
import { chooseTypes, type ScriptStore } from '../stored-script.ts';
import { DocumentaryUploadFields } from './documentary-upload-fields.tsx';

interface Props {
  script: ScriptStore;
  /** False while the service makes no such films. */
  enabled?: boolean;
  availableTypes?: readonly SoundType[];
  /** Whether the service has told what it offers; 'unreached' while it cannot be asked. */
  answer?: 'asked' | 'unreached' | 'known';
}

/** Whether the film opens with speech, and which sound it takes for that. */
export const DocumentaryTogglePreview = ({
  script,
  enabled = true,
  availableTypes = ['Interviews'],
  answer = 'known',
}: Props) => {
  const selected = useStore(script.state, ({ types }) => types);
  // What was chosen before may still be read: a press asks for what its user sees then.
  const press = (type: SoundType) =>
    script.change(chooseTypes(toggleSoundType(selected, type, availableTypes)));
  return (
    <section className="sound-bar" aria-labelledby="sound-bar-title">
      <h2 id="sound-bar-title">Add sound to highlights</h2>
      {answer === 'unreached' && <p role="status">Waiting for a connection…</p>}
      <div className="sound-types">
        {documentarySoundTypes.map((type) => {
          const isOffered = enabled && availableTypes.includes(type);
          return (
            <Button
              key={type}
              size="small"
              disabled={!isOffered}
              aria-pressed={selected.includes(type)}
              onClick={() => press(type)}
            >
              {type}
              {!isOffered && answer === 'known' && <small>Soon</small>}
            </Button>
          );
        })}
      </div>
      <DocumentaryUploadFields script={script} />
    </section>
  );
};
