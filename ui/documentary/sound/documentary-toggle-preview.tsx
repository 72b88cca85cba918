import './sound-bar.css';
import type { SoundType } from '../../../common/films/documentary.ts';
import { Button } from '../../kit/controls.tsx';
import { documentarySoundTypes, toggleSoundType } from '../model/sound-types.ts';
import { DocumentaryUploadFields } from './documentary-upload-fields.tsx';

interface Props {
  /** One at most. */
  selected?: SoundType[];
  onChange: (types: SoundType[]) => void;
  /** False while the service makes no such films. */
  enabled?: boolean;
  availableTypes?: readonly SoundType[];
  /** Of the project's documentary. */
  storageKey: string;
  onRecordersChange?: (paths: string[]) => void;
}

/** Whether the film opens with speech, and which sound it takes for that. */
export const DocumentaryTogglePreview = ({
  selected = [],
  onChange,
  enabled = true,
  availableTypes = ['Interviews'],
  storageKey,
  onRecordersChange,
}: Props) => (
  <section className="sound-bar" aria-labelledby="sound-bar-title">
    <h2 id="sound-bar-title">Add sound to highlights</h2>
    <div className="sound-types">
      {documentarySoundTypes.map((type) => {
        const isOffered = enabled && availableTypes.includes(type);
        return (
          <Button
            key={type}
            size="small"
            disabled={!isOffered}
            aria-pressed={selected.includes(type)}
            onClick={() => onChange(toggleSoundType(selected, type, availableTypes))}
          >
            {type}
            {!isOffered && <small>Soon</small>}
          </Button>
        );
      })}
    </div>
    <DocumentaryUploadFields storageKey={storageKey} onRecordersChange={onRecordersChange} />
  </section>
);
