/** YYYY-MM-DD, as the user's own calendar shows that time. */
export const calendarDay = (time: Date | number): string => {
  const date = new Date(time);
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
};
