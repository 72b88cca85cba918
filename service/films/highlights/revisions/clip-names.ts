/** What the application puts before a name that two cards have in common. */
const PLACE_IN_JOB = /^tovix-f\d{4}-(?:\d+-)?/;

const exactly = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** As one says it: "A001" for "A001.MP4", but "2.mp4" in full: a "2" alone is no clip. */
export const clipPattern = (file: string, flags: string): RegExp => {
  const name = file.replace(PLACE_IN_JOB, '');
  const stem = name.replace(/\.\w+$/, '');
  const isNumbered = /\p{L}/u.test(stem) && /\d/.test(stem);
  const ending = `(?:${exactly(name.slice(stem.length))})${isNumbered ? '?' : ''}`;
  return new RegExp(`(?<![\\p{L}\\d_-])${exactly(stem)}${ending}(?![\\p{L}\\d_-])`, flags);
};

export const FILE_NAME = /[\w-]+\.(?:mp4|mov|m4v|mkv|avi|mts|mxf|webm)\b/i;
