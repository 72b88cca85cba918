/** Things with their number: "1 clip", "2 clips". */
export const counted = (count: number, thing: string): string =>
  `${count} ${thing}${count === 1 ? '' : 's'}`;

const KIB = 1024;
const MIB = KIB * 1024;
const GIB = MIB * 1024;

export const formatBytes = (bytes: number): string => {
  const size = Math.max(bytes || 0, 0);
  if (size < MIB) return `${Math.round(size / KIB)} KB`;
  if (size < GIB) return `${(size / MIB).toFixed(1)} MB`;
  return `${(size / GIB).toFixed(1)} GB`;
};

/** Of a film: the empty text when nobody knows its size. */
export const formatMegabytes = (bytes: number | null | undefined): string =>
  bytes ? `${(bytes / MIB).toFixed(1)} MB` : '';

/** As a length is told: to the nearest second. */
export const formatClockRounded = (seconds: unknown): string =>
  formatMinutesSeconds(Math.round(Number(seconds)));

export const formatMinutesSeconds = (seconds: number | null | undefined): string => {
  const whole = seconds && seconds > 0 ? Math.trunc(seconds) : 0;
  return `${Math.trunc(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
};
