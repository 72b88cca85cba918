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
