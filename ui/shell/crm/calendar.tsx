import './calendar.css';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { IconButton } from '../../kit/controls.tsx';
import { calendarDay } from '../../shared/calendar-day.ts';
import { daysOfMonth, formatLongDate, formatMonth, monthAfter } from './model/calendar.ts';

interface Props {
  /** YYYY-MM-DD; empty for none. */
  day: string;
  /** The name that its field has as an anchor. */
  anchor: string;
  onPick: (day: string) => void;
}

const WEEKDAYS = ['Su', 'Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa'];

const show = (panel: HTMLElement | null): void => panel?.showPopover();

/**
 * A month to pick a day from, for the pointer. The system's own takes the keys away from the field that
 * it belongs to: whoever types a date would pick today.
 */
export const Calendar = ({ day, anchor, onPick }: Props) => {
  const today = calendarDay(new Date());
  const [month, setMonth] = useState((day || today).slice(0, 7));
  const turn = (label: string, months: number, Icon: typeof ChevronLeft) => (
    <IconButton
      label={label}
      size="small"
      tabIndex={-1}
      onClick={() => setMonth(monthAfter(month, months))}
    >
      <Icon aria-hidden="true" />
    </IconButton>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the focus stays in the field
    <div
      ref={show}
      popover="manual"
      className="ui-menu crm-calendar"
      style={{ positionAnchor: anchor } as CSSProperties}
      onMouseDown={(event) => event.preventDefault()}
    >
      <header>
        {turn('Month before', -1, ChevronLeft)}
        <strong>{formatMonth(month)}</strong>
        {turn('Next month', 1, ChevronRight)}
      </header>
      <div>
        {WEEKDAYS.map((weekday) => (
          <span key={weekday} aria-hidden="true">
            {weekday}
          </span>
        ))}
        {daysOfMonth(month).map((own) => (
          <button
            key={own}
            type="button"
            tabIndex={-1}
            aria-label={formatLongDate(own)}
            aria-pressed={own === day}
            data-other={!own.startsWith(month)}
            data-today={own === today}
            onClick={() => onPick(own)}
          >
            {Number(own.slice(8))}
          </button>
        ))}
      </div>
    </div>
  );
};
