import { DISK_FULL } from '../../common/bridge/deliveries.ts';

const NOT_FOR_USERS =
  /traceback|api[_ -]?key|contact[_ -]?sheets?|model[_ -]?id|provider|internal error|stack trace|uncaught exception/i;

/** Names that a message quotes are its user's own. */
const QUOTED = /“[^”]*”/g;

const count = (text: string, letters: RegExp): number => text.match(letters)?.length ?? 0;

/** Not one that only names a file or a chapter so: its user would not hear which one it is. */
const isInHebrew = (text: string): boolean =>
  count(text, /[\u0590-\u05ff]/g) > count(text, /[a-z]/gi);

export const NO_CONNECTION = 'No connection to Tovix. Check your internet and try again.';

/** What a browser, the system and FFmpeg say of themselves, in the words of somebody who can do something about it. */
const PLAIN: [raw: RegExp, plain: string][] = [
  [/^(failed to fetch|load failed)$/i, NO_CONNECTION],
  [/\bENOSPC\b|No space left on device/i, DISK_FULL],
  [/^ffmpeg failed$/i, 'The film could not be rendered. Please try again.'],
];

/** What every message of the service or the back-end passes before a user sees it. */
export const sanitizeErrorMessage = <T>(
  text: T,
  fallback = 'Something went wrong. Please try again.',
): T | string => {
  if (typeof text !== 'string') return text;
  if (text.includes('חופה מחייבת קובץ מקליט')) return '';
  const plain = PLAIN.find(([raw]) => raw.test(text))?.[1];
  const own = text.replace(QUOTED, '');
  return plain ?? (NOT_FOR_USERS.test(own) || isInHebrew(own) ? fallback : text);
};
