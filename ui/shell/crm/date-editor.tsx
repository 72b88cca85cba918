import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { useCellEditing } from './cell-field.tsx';

interface Props {
  /** YYYY-MM-DD. */
  date: string | null | undefined;
  onChange: (date: string | null) => void;
  /** How the date is shown. */
  children: ReactNode;
}

interface FieldProps extends Omit<Props, 'children'> {
  /** Begins with the system's calendar. */
  showsPicker: boolean;
  onEnd: (byKey: boolean) => void;
}

const DateField = ({ date, onChange, showsPicker, onEnd }: FieldProps) => {
  const field = useRef<HTMLInputElement>(null);
  const isTyped = useRef(false);

  const save = () => {
    const { value = '', validity } = field.current ?? {};
    if (validity?.valid && value !== (date ?? '')) onChange(value || null);
  };

  const pick = useEffectEvent(() => {
    // Every figure of a year that is typed makes another date.
    if (isTyped.current) return;
    save();
    onEnd(true);
  });

  const begin = useEffectEvent(() => {
    field.current?.focus();
    try {
      if (showsPicker) field.current?.showPicker();
    } catch {
      // The date can be typed.
    }
  });

  useEffect(() => {
    const input = field.current;
    const listener = () => pick();
    // React's own event also tells the days that the arrow keys pass in the calendar.
    input?.addEventListener('change', listener);
    begin();
    return () => input?.removeEventListener('change', listener);
  }, []);

  const press = (event: KeyboardEvent) => {
    event.stopPropagation();
    isTyped.current = event.key !== 'Enter' && event.key !== 'Escape';
    if (isTyped.current) return;
    // The key would press the button that the focus returns to.
    event.preventDefault();
    if (event.key === 'Enter') save();
    onEnd(true);
  };

  return (
    <input
      ref={field}
      type="date"
      className="ui-input crm-field"
      aria-label="Wedding date"
      min="1900-01-01"
      max="2100-12-31"
      defaultValue={date ?? ''}
      onKeyDown={press}
      onBlur={() => {
        if (isTyped.current) save();
        onEnd(false);
      }}
    />
  );
};

/** A day that is picked is saved at once, one that is typed when its field is left. */
export const DateEditor = ({ date, onChange, children }: Props) => {
  const { isOpen, open, close, triggerRef } = useCellEditing();
  const [showsPicker, setShowsPicker] = useState(false);
  if (isOpen)
    return <DateField date={date} onChange={onChange} showsPicker={showsPicker} onEnd={close} />;
  return (
    <button
      ref={triggerRef}
      type="button"
      className={`crm-cell ${date ? '' : 'crm-missing'}`}
      title="Set wedding date"
      onClick={({ detail }) => {
        // A key brings no click of the mouse: its user goes on typing.
        setShowsPicker(detail > 0);
        open();
      }}
    >
      {children}
    </button>
  );
};
