/** With or without its ending, as one says it: "A001" for "A001.MP4". */
const patternOf = (file: string): RegExp => {
  const stem = file.replace(/\.\w+$/, '');
  const exact = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const ending = exact(file.slice(stem.length));
  return new RegExp(`(?<![\\p{L}\\d_-])${exact(stem)}(?:${ending})?(?![\\p{L}\\d_-])`, 'giu');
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
  let rest = text;
  const named = files.filter((file) => {
    const without = rest.replace(patternOf(file), ' ');
    const isNamed = without !== rest;
    rest = without;
    return isNamed;
  });
  return { named, rest, unknown: FILE_NAME.exec(rest)?.[0] };
};
