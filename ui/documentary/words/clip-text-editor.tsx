/*
 * Shows a clip's text in a textarea that accepts deletions and undo or redo only. An edit is
 * compared with the clip's present text, turned into the words that are left, and handed to the
 * parent as a new clip. The textarea shows the text of the clip it is given, so a refused edit
 * vanishes and leaves a notice. Since its value is replaced from outside, the caret has to be put
 * back after each change.
 */
import './clip-text-editor.css';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { errorMessage } from '../../../common/coded-error.ts';
import type { SpeechClip, TranscriptWord } from '../../../common/films/documentary.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import { clipFromWordSelection } from '../model/words.ts';
import { wordsOfClip } from './clip-words.ts';
import { sharedStart, wordsAfterTextDeletion } from './text-deletion.ts';

interface Props<Clip> {
  clip: Clip;
  /** Those that the clip was cut from. */
  words: TranscriptWord[];
  onChange: (clip: Clip) => void;
}

/** A clip's words as a text: what is deleted from it is no longer played. */
export const ClipTextEditor = <Clip extends SpeechClip>({ clip, words, onChange }: Props<Clip>) => {
  const [history] = useState(() => createUndoHistory<Clip>());
  const [notice, setNotice] = useState('');
  // An object, so that asking for the same place twice still runs the effect below.
  const [caret, setCaret] = useState<{ place: number } | null>(null);
  const text = useRef<HTMLTextAreaElement>(null);

  useLayoutEffect(() => {
    if (caret) text.current?.setSelectionRange(caret.place, caret.place);
  }, [caret]);

  /** The caret stands where the text has changed, not at its end. */
  const show = (next: Clip, typedAt = Number.POSITIVE_INFINITY) => {
    onChange(next);
    setNotice('');
    // With "yes yes no", deleting the first "yes " gives a shared start of 4, but the caret was at
    // 0: the smaller one counts.
    setCaret({ place: Math.min(sharedStart(clip.text, next.text), typedAt) });
  };

  const change = ({ value, selectionStart: place }: HTMLTextAreaElement) => {
    const shorter = clip.text.length - value.length;
    try {
      // The caret stands where the deletion began: "she was a child" without "was " has it at 4
      // and is 4 shorter, so 4 to 8 is gone.
      const deleted = { start: place, end: place + shorter };
      const left = wordsAfterTextDeletion(wordsOfClip(clip, words), value, deleted);
      const next = left && clipFromWordSelection(clip, words, left);
      if (!next) throw new Error('Select words to remove.');
      show({ ...next, textUnits: undefined }, place);
      // Comes after all that can throw, so a refused edit leaves no step; this is still the clip
      // from before.
      history.record(clip);
    } catch (error) {
      setNotice(sanitizeErrorMessage(errorMessage(error)));
      // Typing a character makes this difference -1, which puts the caret back before it.
      setCaret({ place: Math.min(place, place + shorter) });
    }
  };

  const press = (event: KeyboardEvent) => {
    event.stopPropagation();
    const shortcut = undoRedoShortcut(event, { inText: true });
    if (!shortcut) return;
    event.preventDefault();
    const step = history[shortcut](clip);
    if (step) show(step);
  };

  return (
    <div className="doc-texteditor">
      <textarea
        ref={text}
        className="ui-input doc-text"
        aria-label="Words of the clip"
        dir="auto"
        spellCheck={false}
        readOnly={words.length === 0}
        value={clip.text}
        onChange={(event) => change(event.target)}
        onKeyDown={press}
        // Dragged words would be deleted first and refused at their new place.
        onDragStart={(event) => event.preventDefault()}
      />
      {notice && (
        <p className="doc-notice" role="status">
          {notice}
        </p>
      )}
    </div>
  );
};
