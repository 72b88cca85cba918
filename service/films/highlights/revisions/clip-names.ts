/** What the application puts before a name that two cards have in common. */
const PLACE_IN_JOB = /^tovix-f\d{4}-(?:\d+-)?/;

const exactly = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** As one says it: "A001" for "A001.MP4", but "2.mp4" in full: a "2" alone is no clip. */
const patternOf = (file: string): RegExp => {
  const name = file.replace(PLACE_IN_JOB, '');
  const stem = name.replace(/\.\w+$/, '');
  const isNumbered = /\p{L}/u.test(stem) && /\d/.test(stem);
  const ending = `(?:${exactly(name.slice(stem.length))})${isNumbered ? '?' : ''}`;
  return new RegExp(`(?<![\\p{L}\\d_-])${exactly(stem)}${ending}(?![\\p{L}\\d_-])`, 'giu');
};

const FILE_NAME = /[\w-]+\.(?:mp4|mov|m4v|mkv|avi|mts|mxf|webm)\b/i;

export type ClipsNamed = {
  named: string[];
  /** The text without their names, whose numbers mean nothing. */
  rest: string;
  /** A file's name that is none of the given ones. */
  unknown: string | undefined;
};

export const readClipNames = (text: string, files: string[]): ClipsNamed => {
  const named = files.filter((file) => patternOf(file).test(text));
  const rest = named.reduce((left, file) => left.replace(patternOf(file), ' '), text);
  return { named, rest, unknown: FILE_NAME.exec(rest)?.[0] };
};
