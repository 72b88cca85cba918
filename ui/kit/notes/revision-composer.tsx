/*
 * Edits a text and its pictures, which the owner holds: `value` comes in, and each edit goes out
 * through `onChange` as only the part that changed. Typing, attaching and removing go through
 * `change`, which records the state before it, so that undo covers words and pictures alike. Files
 * dropped, pasted or chosen all pass through `attach`, which reads them one by one and shows why
 * it stopped. While `sending` is true a short message takes the place of the fields.
 */
import './revision-composer.css';
import { Paperclip, X } from 'lucide-react';
import { type ClipboardEvent, type KeyboardEvent, useRef, useState } from 'react';
import { desktopBridge } from '../../bridge.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import { passFocusOn } from '../pass-focus-on.ts';
import { useFileDrop } from '../use-file-drop.ts';
import { type NotePicture, type RevisionNotes, reportHeading } from './model/notes.ts';
import { KNOWN_PICTURES, readPictures } from './read-pictures.ts';
import { RevisionReport } from './revision-report.tsx';

const LONGEST_WISHES = 20_000;

export type Written = Pick<RevisionNotes, 'text' | 'images'>;

interface Props {
  value: RevisionNotes;
  /** Tells what is new alone: a picture may come once other words are written elsewhere. */
  onChange: (change: Partial<Written>) => void;
  /** The service has the notes and works on them. */
  sending?: boolean;
  /** Wishes for a film that is still to be made. */
  embedded?: boolean;
}

/** What is written can be taken back by the usual keys, its pictures included. */
const useWriting = (value: RevisionNotes, onChange: Props['onChange']) => {
  // Made once by the initializer and kept for as long as the composer is mounted, also while
  // `sending` hides the fields.
  const [history] = useState(() => createUndoHistory<Written>());
  /** Changes may follow each other before the page is drawn again. */
  const latest = useRef(value);
  // With each drawing the owner's value wins over what was put together here.
  latest.current = value;

  const put = (change: Partial<Written>) => {
    // Set before the owner hears of it, so a second change in the same moment builds on the first
    // instead of on an old `value`.
    latest.current = { ...latest.current, ...change };
    onChange(change);
  };
  const now = (): Written => ({ text: latest.current.text, images: latest.current.images });

  return {
    now,
    change: (change: Partial<Written>) => {
      // Has to come before `put`, after which `now` would already answer the new state.
      history.record(now());
      put(change);
    },
    press: (event: KeyboardEvent) => {
      // The text box knows nothing of the pictures.
      const shortcut = undoRedoShortcut(event, { inText: true });
      // The shortcut's name picks the method of the history. Without a shortcut or a step, the key
      // goes on to the text box untouched.
      const step = shortcut && history[shortcut](now());
      if (!step) return;
      event.preventDefault();
      event.stopPropagation();
      // Not through `change`, which would record the step back as a new edit.
      put(step);
    },
  };
};

const Picture = ({
  picture: { name, data },
  onRemove,
  onError,
}: {
  picture: NotePicture;
  onRemove: () => void;
  onError: (message: string) => void;
}) => {
  const open = async () => {
    try {
      // Where there is no desktop bridge, nothing opens and no error is shown.
      await desktopBridge()?.openCorrectionImage({ data });
    } catch {
      onError('Could not open image.');
    }
  };
  return (
    <li>
      <button type="button" className="vel-notepicture" aria-label={`Open ${name}`} onClick={open}>
        <img src={data} alt="" />
        <span>{name}</span>
      </button>
      <button
        ref={passFocusOn}
        type="button"
        className="vel-noteremove"
        aria-label={`Remove ${name}`}
        onClick={onRemove}
      >
        <X aria-hidden="true" />
      </button>
    </li>
  );
};

/** Wishes for a film in words and pictures, and what became of the last ones. */
export const RevisionComposer = ({ value, onChange, sending, embedded = false }: Props) => {
  const { now, change, press } = useWriting(value, onChange);
  const [error, setError] = useState('');
  const chooser = useRef<HTMLInputElement>(null);

  const attach = async (files: Iterable<File>) => {
    setError('');
    // The files are copied before anything is awaited, because the browser may empty a paste's or
    // drop's list once its event is over. An empty answer means nothing was refused; pictures
    // added before a refusal stay.
    setError(
      await readPictures([...files], {
        // Asked anew for each file, as pictures may be added or removed while one is being read.
        // Counting `value.images` would keep the number from when reading began.
        count: () => now().images.length,
        isStrict: embedded,
        // Each picture is a change of its own: three files attached at once take three undo steps.
        add: (picture) => change({ images: [...now().images, picture] }),
      }),
    );
  };
  const { isOver, zone } = useFileDrop({ onDrop: ({ files }) => void attach(files) });
  const paste = (event: ClipboardEvent) => {
    // Plain text is left to the browser. Once files are there, the default is stopped, and text
    // that came with them isn't inserted.
    if (event.clipboardData.files.length === 0) return;
    event.preventDefault();
    void attach(event.clipboardData.files);
  };

  // Must stay below the hooks, which React needs in the same order at every drawing.
  if (sending)
    return (
      <p className="vel-notes" role="status">
        Changes sent.
      </p>
    );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its keys belong to the fields inside
    <div className="vel-notes" onKeyDown={press} data-over={isOver} {...zone}>
      <textarea
        className="ui-input"
        aria-label={embedded ? 'Preferences' : 'Requested changes'}
        placeholder="Add text or screenshots…"
        dir="auto"
        maxLength={LONGEST_WISHES}
        value={value.text}
        onChange={({ target }) => change({ text: target.value })}
        onPaste={paste}
      />
      {error && (
        <p className="ui-error" role="alert">
          {error}
        </p>
      )}
      <ul>
        {value.images.map((picture, index) => (
          <Picture
            // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be there twice
            key={`${index} ${picture.name}`}
            picture={picture}
            onError={setError}
            onRemove={() => change({ images: now().images.filter((other) => other !== picture) })}
          />
        ))}
        <li>
          <button
            type="button"
            className="vel-noteattach"
            title="Attach files"
            aria-label="Attach files"
            onClick={() => chooser.current?.click()}
          >
            <Paperclip aria-hidden="true" />
          </button>
          <input
            ref={chooser}
            type="file"
            hidden
            multiple
            accept={embedded ? KNOWN_PICTURES.join() : 'image/*'}
            onChange={({ target }) => {
              // Copied first, since emptying the input on the next line also empties its list of
              // files.
              void attach([...(target.files ?? [])]);
              // Otherwise choosing the same file again, say after removing its picture, would
              // raise no change event.
              target.value = '';
            }}
          />
        </li>
      </ul>
      <RevisionReport
        heading={embedded ? 'Preferences not fully met:' : reportHeading(value)}
        results={value.results ?? []}
      />
    </div>
  );
};
