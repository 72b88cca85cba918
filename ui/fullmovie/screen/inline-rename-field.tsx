import { type KeyboardEvent, useState } from 'react';

interface Props {
  value: string;
  className: string;
  /** Opens for editing at once. */
  autoEdit?: boolean;
  onChange: (name: string) => void;
}

/** A name that a double-click, or Enter, opens for editing. */
export const InlineRenameField = ({ value, className, autoEdit = false, onChange }: Props) => {
  const [isOpen, setOpen] = useState(autoEdit);
  if (!isOpen)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a button could not be dragged
      <span
        role="button"
        tabIndex={0}
        className={className}
        title="Double-click to rename"
        onDoubleClick={() => setOpen(true)}
        onKeyDown={(event) => event.key === 'Enter' && setOpen(true)}
      >
        {value}
      </span>
    );
  const commit = (text: string): void => {
    setOpen(false);
    const name = text.trim();
    if (name && name !== value) onChange(name);
  };
  const press = (event: KeyboardEvent<HTMLInputElement>): void => {
    event.stopPropagation();
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key !== 'Escape') return;
    event.currentTarget.value = value;
    setOpen(false);
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here.
      autoFocus
      className={`${className} hm-name-input`}
      aria-label="Name"
      defaultValue={value}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={({ currentTarget }) => commit(currentTarget.value)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={press}
    />
  );
};
