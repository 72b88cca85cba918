import { useState } from 'react';
import { CellField, useCellEditing } from '../../kit/cell-field.tsx';

interface Props {
  value: string;
  className: string;
  /** Opens for editing at once. */
  autoEdit?: boolean;
  /** Each text on the way, and the old name again when it is given up: nothing typed is lost. */
  onType: (name: string) => void;
  onChange: (name: string) => void;
}

/** A name that a double-click, or Enter, opens for editing. */
export const InlineRenameField = (props: Props) => {
  const { value, className, autoEdit = false, onType, onChange } = props;
  const editing = useCellEditing(autoEdit);
  /** The name before it was edited. */
  const [before, setBefore] = useState(value);
  const open = () => {
    setBefore(value);
    editing.open();
  };
  if (!editing.isOpen)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a button could not be dragged
      <span
        ref={editing.triggerRef}
        role="button"
        tabIndex={0}
        className={className}
        title="Double-click to rename"
        onDoubleClick={open}
        onKeyDown={(event) => event.key === 'Enter' && open()}
      >
        {value}
      </span>
    );
  return (
    <CellField
      className={`ui-input hm-name-input ${className}`}
      aria-label="Name"
      value={before}
      onInput={({ currentTarget }) => onType(currentTarget.value.trim() || before)}
      onClick={(event) => event.stopPropagation()}
      onEnd={(name, byKey) => {
        if (name && name !== before) onChange(name);
        else onType(before);
        editing.close(byKey);
      }}
    />
  );
};
