import { type ComponentProps, type KeyboardEvent, useRef, useState } from 'react';

const focus = (trigger: HTMLElement | null) => trigger?.focus();

/** A cell that becomes a field. The focus returns to it from a key, not from a click elsewhere. */
export const useCellEditing = (isOpen = false) => {
  const [state, setState] = useState<'closed' | 'open' | 'left'>(isOpen ? 'open' : 'closed');
  return {
    isOpen: state === 'open',
    open: () => setState('open'),
    close: (byKey: boolean) => setState(byKey ? 'left' : 'closed'),
    /** For the button that opens it. */
    triggerRef: state === 'left' ? focus : undefined,
  };
};

type Props = Omit<ComponentProps<'input'>, 'value' | 'onBlur' | 'onKeyDown'> & {
  value: string;
  /** What was typed; null when Escape gave it up. */
  onEnd: (typed: string | null, byKey: boolean) => void;
};

const selectAll = (field: HTMLInputElement | null) => field?.select();

/** Enter and leaving it save what was typed, Escape does not. */
export const CellField = ({ value, onEnd, ...rest }: Props) => {
  const key = useRef('');
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // The page's shortcuts are letters here.
    event.stopPropagation();
    if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    // The key would press the button that the focus returns to.
    event.preventDefault();
    key.current = event.key;
    event.currentTarget.blur();
  };
  return (
    <input
      ref={selectAll}
      type="text"
      className="ui-input crm-field"
      defaultValue={value}
      onKeyDown={press}
      onBlur={({ currentTarget }) =>
        onEnd(key.current === 'Escape' ? null : currentTarget.value.trim(), key.current !== '')
      }
      {...rest}
    />
  );
};
