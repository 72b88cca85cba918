import { OWN_SOURCE } from '../../common/bridge/deliveries.ts';

/** What the system and FFmpeg say behind the name of a file, in words that help. */
const CAUSES: [raw: RegExp, plain: string][] = [
  [/\bENOSPC\b|no space left/i, 'There is not enough free disk space.'],
  [
    /\b(EROFS|EACCES|EPERM)\b|read-only|permission denied/i,
    'Nothing can be written to that folder.',
  ],
  [/\bENOENT\b|no such file/i, 'A file of the film is not there. Is its drive connected?'],
  [/\bEIO\b|input\/output error/i, 'A drive stopped answering.'],
];

const isOwnSentence = (error: string): boolean => /^[A-Z][^/\\]*\.$/.test(error);

export const exportFailure = (error = ''): string => {
  // With the name of a file, which may be anything.
  if (error.endsWith(OWN_SOURCE)) return error;
  const cause = CAUSES.find(([raw]) => raw.test(error))?.[1];
  if (!cause && isOwnSentence(error)) return error;
  return `Export failed: ${cause ?? 'The film could not be made. Please try again.'}`;
};
