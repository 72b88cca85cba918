/*
 * Shows a note as a button that turns into a text field when it is clicked. The note itself stays
 * with the caller; useCellEditing tells which of the two is shown.
 */
import { Pencil } from 'lucide-react';
import { CellField, useCellEditing } from '../../kit/cell-field.tsx';

const LONGEST = 90;

interface Props {
  note: string;
  /** Stands there while there is none. */
  fallback: string;
  onChange: (note: string) => void;
}

export const NoteEditor = ({ note, fallback, onChange }: Props) => {
  const { isOpen, open, close, triggerRef } = useCellEditing();
  if (isOpen)
    return (
      <CellField
        value={note}
        aria-label="Note"
        placeholder="Add a note about this couple…"
        maxLength={LONGEST}
        onEnd={(typed, byKey) => {
          // Null leaves the note as it is, while an empty text is passed on and empties it.
          if (typed !== null) onChange(typed);
          close(byKey);
        }}
      />
    );
  return (
    <button
      ref={triggerRef}
      type="button"
      className="crm-cell crm-note"
      title={note ? 'Click to edit note' : 'Click to add a note'}
      data-empty={!note}
      onClick={open}
    >
      <span>{note || fallback}</span>
      <Pencil aria-hidden="true" />
    </button>
  );
};
