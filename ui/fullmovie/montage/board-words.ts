const NAMES =
  /davinci|resolve|premiere|final cut|studio|(?<=ready in )\w+|file(?= →)|import(?= timeline)/g;

const asName = (word: string): string =>
  word === 'davinci' ? 'DaVinci' : word.replace(/\b\w/g, (letter) => letter.toUpperCase());

/** The board speaks in capitals of its one film: the movie, in its own voice, says which chapter's. */
export const inMovieWords = (line: string, chapter: string): string =>
  line && `${chapter}: ${line.toLowerCase().replace(NAMES, asName)}`;
