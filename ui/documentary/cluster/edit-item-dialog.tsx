/*
 * Renders the modal in which one documentary item is edited, with separate fields for a speech and
 * for a cover shot. Each change goes to the owner as a function on the whole edit, and the changed
 * item comes back through the props, so the fields keep no copy of the clip or shot. The only
 * state here is the message of a refused trim.
 */
import './edit-item-dialog.css';
import { ChevronRight, RotateCcw, X } from 'lucide-react';
import { useState } from 'react';
import { errorMessage } from '../../../common/coded-error.ts';
import type {
  CoverShot,
  DocumentaryEdit,
  DocumentaryItem,
  SpeechClip,
  TranscriptWord,
} from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { Button, IconButton } from '../../kit/controls.tsx';
import { NumberField } from '../../kit/fields.tsx';
import { Modal } from '../../kit/modal.tsx';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { documentaryClipSignature } from '../model/clips.ts';
import { shotSpan } from '../model/edit.ts';
import { changeSpeech, trimBrollShot } from '../model/edit-items.ts';
import { ClipTextEditor } from '../words/clip-text-editor.tsx';
import { sourceWords, toggleWord, wordsOfClip } from '../words/clip-words.ts';

type Change = (edit: DocumentaryEdit) => DocumentaryEdit;
type SpeechItem = Extract<DocumentaryItem, { kind: 'speech' }>;
type CoverItem = Extract<DocumentaryItem, { kind: 'broll' }>;

interface SpeechProps {
  item: SpeechItem;
  /**
   * Looked up from the item's original clip, not from the current one. When empty, the word list
   * is left out and the text editor and Restore remain.
   */
  words: TranscriptWord[];
  onChange: (change: Change) => void;
}

const SpeechFields = ({ item: { id, clip, original }, words, onChange }: SpeechProps) => {
  // Holds the word objects themselves, so the lookup per button works only as long as wordsOfClip
  // hands back elements of this array and not copies.
  const played = new Set(wordsOfClip(clip, words));
  // Text edits, word toggles and Restore all pass through here. Only the item's clip is replaced;
  // its original stays, or Restore would have nothing to go back to.
  const put = (next: SpeechClip) => onChange(changeSpeech(id, next));
  return (
    <>
      <ClipTextEditor clip={clip} words={words} onChange={put} />
      <div className="doc-tools">
        <Button
          size="small"
          disabled={documentaryClipSignature(clip) === documentaryClipSignature(original)}
          onClick={() => put(original)}
        >
          <RotateCcw aria-hidden="true" />
          Restore
        </Button>
      </div>
      {words.length > 0 && (
        <details className="doc-words">
          <summary>
            <ChevronRight aria-hidden="true" size={16} />
            Source words
          </summary>
          <div dir="auto">
            {words.map((word) => (
              <button
                key={word.start}
                type="button"
                aria-pressed={played.has(word)}
                onClick={() => put(toggleWord(clip, words, word))}
              >
                {word.text}
              </button>
            ))}
          </div>
        </details>
      )}
    </>
  );
};

/** One frame of the film. */
const STEP = 0.04;

/**
 * To thousandths of a second, as sums of fractions leave remainders: 0.1 + 0.2 would otherwise
 * show as 0.30000000000000004.
 */
const rounded = (seconds: number): number => Math.round(seconds * 1000) / 1000;

/**
 * The rounded time goes into both the position and the clip id, so the two name the same still.
 */
const Frame = ({ shot: { file, rotation, color }, at }: { shot: CoverShot; at: number }) => (
  <div className="doc-frame">
    <PosterTile
      path={file}
      at={rounded(at)}
      rotation={rotation}
      grade={color}
      clipId={`${file}@${rounded(at)}`}
    />
  </div>
);

interface CoverProps {
  item: CoverItem;
  onChange: (change: Change) => void;
  /**
   * Gets the shot as it stands now, with its trim.
   */
  onChoose: (shot: CoverShot) => void;
}

const CoverFields = ({ item: { id, shot }, onChange, onChoose }: CoverProps) => {
  const [error, setError] = useState('');
  // Seconds of the source, not of the film: a shot from 10 with a duration of 3 at speed 2 spans
  // 10 to 16. Its second still is taken one step before that end, at 15.96.
  const { start, end } = shotSpan(shot);
  // Each field sends the other bound along unrounded, so changing one does not shift the other by
  // a rounding.
  const trim = (span: { start: number; end: number }) => {
    // The range check throws inside the function given to onChange, so a refusal is caught here
    // only if the owner runs that function before onChange returns.
    try {
      onChange((edit) => trimBrollShot(edit, id, span));
      setError('');
    } catch (refusal) {
      setError(errorMessage(refusal));
    }
  };
  return (
    <>
      <div className="doc-times">
        <Frame shot={shot} at={start} />
        <Frame shot={shot} at={end - STEP} />
        <NumberField
          label="Start"
          step={STEP}
          value={rounded(start)}
          onChange={(value) => trim({ start: value, end })}
        />
        <NumberField
          label="End"
          step={STEP}
          value={rounded(end)}
          onChange={(value) => trim({ start, end: value })}
        />
      </div>
      {error && (
        <p className="ui-error" role="alert">
          {error}
        </p>
      )}
      <div className="doc-tools">
        <Button size="small" onClick={() => onChoose(shot)}>
          Replace
        </Button>
      </div>
    </>
  );
};

interface Props {
  item: DocumentaryItem;
  /** For clips of earlier versions, which keep no words of their own. */
  sourceMap: SpokenMap | null;
  onChange: (change: Change) => void;
  /** Another shot is wanted in its place. */
  onChoose: (shot: CoverShot) => void;
  onClose: () => void;
}

/** Shortens a speech by its words, or a shot by its times. */
export const EditItemDialog = ({ item, sourceMap, onChange, onChoose, onClose }: Props) => (
  <Modal label="Edit clip" onPressOutside={onClose}>
    <div className="ui-dialog doc-dialog">
      <header>
        <h2>{item.kind === 'speech' ? 'Interview' : 'B-roll'}</h2>
        <IconButton label="Close" autoFocus onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      {item.kind === 'speech' ? (
        <SpeechFields
          item={item}
          words={sourceWords(item.original, sourceMap)}
          onChange={onChange}
        />
      ) : (
        <CoverFields {...{ item, onChange, onChoose }} />
      )}
    </div>
  </Modal>
);
