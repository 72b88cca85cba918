/*
 * Shows a date as a button that turns into a date field with a calendar when it is clicked. The
 * field keeps its own text, and a copy of it tells the calendar which day to show. Whatever ends
 * the editing, the caller hears of it only if the date has changed.
 */
import { type CSSProperties, type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { useCellEditing } from '../../kit/cell-field.tsx';
import { keepFromBelow } from '../../kit/keep-from-below.ts';
import { Calendar } from './calendar.tsx';

interface Props {
  /** YYYY-MM-DD. */
  date: string | null | undefined;
  /**
   * Gets null when the date was emptied.
   */
  onChange: (date: string | null) => void;
  /** How the date is shown. */
  children: ReactNode;
}

interface FieldProps extends Omit<Props, 'children'> {
  /**
   * True after Enter, Escape or a picked day, false when the field just lost the focus.
   */
  onEnd: (byKey: boolean) => void;
}

/**
 * Kept outside the component so that it stays the same function: React would call a new one after
 * each render and take the focus back.
 */
const focus = (field: HTMLInputElement | null) => field?.focus();

/** They would open the system's calendar, which takes the figures that are typed. */
const opensCalendar = ({ key, altKey }: KeyboardEvent): boolean =>
  key === 'F4' || key === ' ' || (altKey && key === 'ArrowDown');

const DateField = ({ date, onChange, onEnd }: FieldProps) => {
  const before = date ?? '';
  // Its first seven characters are the calendar's key. Going from 2026-06-07 to 2026-07-07 mounts
  // a new calendar, while another day in June only changes the day in it.
  const [typed, setTyped] = useState(before);
  const anchor = `--${useId()}`;

  const save = (field: HTMLInputElement) => {
    // A half-typed date has an empty value too, but is not valid, so it is not mistaken for an
    // emptied one. Years outside the field's limits are not saved either.
    if (field.validity.valid && field.value !== before) onChange(field.value || null);
  };

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // Keys typed here must not reach the handlers of the elements around the field.
    event.stopPropagation();
    if (opensCalendar(event)) event.preventDefault();
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // The key would press the button that the focus returns to.
    event.preventDefault();
    const field = event.currentTarget;
    // With the old value back, neither this save nor one on blur finds a change.
    if (event.key === 'Escape') field.value = before;
    save(field);
    onEnd(true);
  };

  return (
    <>
      <input
        ref={focus}
        type="date"
        className="ui-input crm-field"
        aria-label="Wedding date"
        min="1900-01-01"
        max="2100-12-31"
        defaultValue={before}
        style={{ anchorName: anchor } as CSSProperties}
        onInput={({ currentTarget }) => setTyped(currentTarget.value)}
        onKeyDown={press}
        onBlur={({ currentTarget }) => {
          save(currentTarget);
          onEnd(false);
        }}
      />
      <Calendar
        key={typed.slice(0, 7)}
        day={typed}
        anchor={anchor}
        onPick={(day) => {
          // Picking the day that is already set just closes the field.
          if (day !== before) onChange(day);
          onEnd(true);
          keepFromBelow();
        }}
      />
    </>
  );
};

/** A day that is picked is saved at once, one that is typed with Enter or when its field is left. */
export const DateEditor = ({ date, onChange, children }: Props) => {
  const { isOpen, open, close, triggerRef } = useCellEditing();
  if (isOpen) return <DateField date={date} onChange={onChange} onEnd={close} />;
  return (
    <button
      ref={triggerRef}
      type="button"
      className={`crm-cell ${date ? '' : 'crm-missing'}`}
      title="Set wedding date"
      onClick={open}
    >
      {children}
    </button>
  );
};
