import './inline-name-editor.css';
import { CellField, useCellEditing } from '../../kit/cell-field.tsx';

interface Props {
  name: string;
  /** Not called for a name that stays as it is. */
  onRename: (name: string) => void;
}

/** A name that becomes a field on a double-click, or when a key presses it. */
export const InlineNameEditor = ({ name, onRename }: Props) => {
  const { isOpen, open, close, triggerRef } = useCellEditing();
  const shown = name || 'Untitled';
  if (isOpen)
    return (
      <CellField
        className="ui-input project-name"
        value={shown}
        aria-label="Name"
        onEnd={(typed, byKey) => {
          const given = typed === null ? shown : typed || 'Untitled';
          if (given !== shown) onRename(given);
          close(byKey);
        }}
      />
    );
  return (
    <h2>
      <button
        ref={triggerRef}
        type="button"
        className="name-button"
        title="Double-click to rename"
        onDoubleClick={open}
        // Pressed by a key; a single click does nothing.
        onClick={({ detail }) => detail === 0 && open()}
      >
        {shown}
      </button>
    </h2>
  );
};
