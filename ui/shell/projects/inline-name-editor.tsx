import { type KeyboardEvent, useRef, useState } from 'react';

interface Props {
  name: string;
  /** Not called for a name that stays as it is. */
  onRename: (name: string) => void;
}

const focusAll = (field: HTMLInputElement | null) => field?.select();

const NameField = ({ name, onRename, onEnd }: Props & { onEnd: () => void }) => {
  const isGivenUp = useRef(false);
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    isGivenUp.current = event.key === 'Escape';
    event.currentTarget.blur();
  };
  return (
    <input
      ref={focusAll}
      className="ui-input project-name"
      aria-label="Name"
      defaultValue={name}
      onKeyDown={press}
      onBlur={({ currentTarget }) => {
        const typed = currentTarget.value.trim() || 'Untitled';
        if (!isGivenUp.current && typed !== name) onRename(typed);
        onEnd();
      }}
    />
  );
};

/** A name that becomes a field on a double-click; leaving the field saves it, Escape does not. */
export const InlineNameEditor = ({ name, onRename }: Props) => {
  const [isEditing, edit] = useState(false);
  const shown = name || 'Untitled';
  if (isEditing) return <NameField name={shown} onRename={onRename} onEnd={() => edit(false)} />;
  return (
    <h2 title="Double-click to rename" onDoubleClick={() => edit(true)}>
      {shown}
    </h2>
  );
};
