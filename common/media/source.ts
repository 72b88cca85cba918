import type { Song } from '../films/songs.ts';

/**
 * What a recording or a song is known by, wherever it lies. Its name and place tell nothing: cameras
 * count their files from one again, and folders of weddings are called alike.
 */
export interface SourceMark {
  /** Its size when it came into the project; older records learn it. */
  bytes?: number;
  /** Seconds, to the frame. */
  duration?: number;
}

export interface SourceFile extends SourceMark {
  path: string;
  /** A song may be exported anew to its own file: what lies there is taken, whatever its size and length. */
  isSong?: boolean;
}

/** For records that name files by their paths alone. */
export type SourceNotes = Record<string, SourceMark>;

/** Whoever knows no more than its path asks only whether some file is there. */
export type AskedFile = string | SourceFile;

/** The longest that pictures stand. */
const FRAME_SECONDS = 0.05;

/** Null: nobody knows both lengths. */
export const haveSameLength = (length = 0, other = 0): boolean | null =>
  length > 0 && other > 0 ? Math.abs(length - other) < FRAME_SECONDS : null;

/** Whether a file is the source that was noted; null: what is known of them does not tell. */
export const isSource = (noted: SourceMark, found: SourceMark): boolean | null =>
  noted.bytes && found.bytes
    ? noted.bytes === found.bytes
    : haveSameLength(noted.duration, found.duration);

/** Those that are among the others, where another card may have lain in their places. */
export const sharedSources = (
  files: readonly SourceFile[],
  others: readonly SourceFile[],
): SourceFile[] => {
  const known = new Map(others.map((file) => [file.path, file]));
  return files.filter((file) => {
    const other = known.get(file.path);
    return other !== undefined && isSource(file, other) !== false;
  });
};

export const pathOfAsked = (file: AskedFile): string =>
  typeof file === 'string' ? file : file.path;

/** The length is looked at only where no size was noted. */
const markOf = (file: AskedFile): SourceMark | null => {
  if (typeof file === 'string' || file.isSong) return null;
  const { bytes, duration } = file;
  return bytes ? { bytes } : { duration };
};

/** As the back-end is asked for them. */
export const askFor = (
  files: readonly AskedFile[],
): [paths: string[], marks?: (SourceMark | null)[]] => {
  const marks = files.map(markOf);
  const paths = files.map(pathOfAsked);
  return marks.some(Boolean) ? [paths, marks] : [paths];
};

export const songSource = ({ path = '', duration, file }: Partial<Song>): SourceFile => ({
  ...{ path, duration, isSong: true },
  ...(file && { bytes: file.size }),
});

export const notedFiles = (notes: SourceNotes = {}): SourceFile[] =>
  Object.entries(notes).map(([path, mark]) => ({ path, ...mark }));

/** Files that are called by their paths, with what is noted of them. */
export const withNotes = (
  paths: readonly string[],
  ...known: readonly (readonly SourceFile[])[]
): SourceFile[] => {
  const notes = new Map(paths.map((path): [string, SourceFile] => [path, { path }]));
  // A movie knows thousands of files, and is asked for a few.
  for (const files of known)
    for (const { path, bytes, duration, isSong } of files) {
      const before = notes.get(path);
      if (!before) continue;
      notes.set(path, {
        path,
        bytes: bytes || before.bytes,
        duration: duration || before.duration,
        ...((isSong || before.isSong) && { isSong: true }),
      });
    }
  return paths.map((path) => notes.get(path) ?? { path });
};
