const NOT_FOR_USERS =
  /traceback|api[_ -]?key|contact[_ -]?sheets?|model[_ -]?id|provider|internal error|stack trace|uncaught exception|[\u0590-\u05ff]/i;

/** What every message of the service or the back-end passes before a user sees it. */
export const sanitizeErrorMessage = <T>(
  text: T,
  fallback = 'Something went wrong. Please try again.',
): T | string => {
  if (typeof text !== 'string') return text;
  if (text.includes('חופה מחייבת קובץ מקליט')) return '';
  return NOT_FOR_USERS.test(text) ? fallback : text;
};
