const inWords = (options: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat('en-US', { ...options, timeZone: 'UTC' });
  return (day: string | null | undefined): string => {
    // A day alone is read as UTC's, and written as that.
    const time = /^\d{4}-\d{2}-\d{2}$/.test(day ?? '') ? Date.parse(day ?? '') : Number.NaN;
    return Number.isNaN(time) ? '' : format.format(time);
  };
};

/** Jun 7; empty for what is no day. */
export const formatShortDate = inWords({ month: 'short', day: 'numeric' });

/** June 7, 2025; empty for what is no day. */
export const formatLongDate = inWords({ month: 'long', day: 'numeric', year: 'numeric' });

const monthInWords = inWords({ month: 'long', year: 'numeric' });

/** June 2025, of a month YYYY-MM. */
export const formatMonth = (month: string): string => monthInWords(`${month}-01`);

const timeOfMonth = (month: string): number => Date.parse(`${month}-01`);

/** The month so many months later. */
export const monthAfter = (month: string, months: number): string => {
  const date = new Date(timeOfMonth(month));
  date.setUTCMonth(date.getUTCMonth() + months);
  return date.toISOString().slice(0, 7);
};

const DAY_MS = 24 * 60 * 60 * 1000;

/** The days of a month in whole weeks, with those of its neighbours at both ends. */
export const daysOfMonth = (month: string): string[] => {
  const first = timeOfMonth(month);
  const start = first - new Date(first).getUTCDay() * DAY_MS;
  const weeks = Math.ceil((timeOfMonth(monthAfter(month, 1)) - start) / (7 * DAY_MS));
  return Array.from({ length: weeks * 7 }, (_, day) =>
    new Date(start + day * DAY_MS).toISOString().slice(0, 10),
  );
};
