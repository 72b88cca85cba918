import { type KeyboardEvent, useState } from 'react';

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
  /** While it is edited. */
  const [before, setBefore] = useState(autoEdit ? value : null);
  const open = () => setBefore(value);
  if (before === null)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a button could not be dragged
      <span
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
  const commit = (text: string): void => {
    setBefore(null);
    const name = text.trim();
    if (name && name !== before) onChange(name);
    else onType(before);
  };
  const press = (event: KeyboardEvent<HTMLInputElement>): void => {
    event.stopPropagation();
    if (event.key === 'Enter') event.currentTarget.blur();
    if (event.key !== 'Escape') return;
    event.currentTarget.value = before;
    event.currentTarget.blur();
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here.
      autoFocus
      className={`${className} hm-name-input`}
      aria-label="Name"
      defaultValue={before}
      onInput={({ currentTarget }) => onType(currentTarget.value.trim() || before)}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={({ currentTarget }) => commit(currentTarget.value)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={press}
    />
  );
};
