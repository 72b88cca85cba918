import { createStore } from 'zustand/vanilla';
import { isSource, type SourceFile, type SourceMark } from '../../common/media/source.ts';

/** Files that were looked for and found elsewhere: all that is open follows, in all windows. */
export interface Relinked {
  /** Where they lie, by where they were. */
  moved: ReadonlyMap<string, string>;
  /** What they are known by, by where they were. */
  marks: ReadonlyMap<string, SourceMark>;
}

const NOTHING: Relinked = { moved: new Map(), marks: new Map() };

export const relinked = createStore<Relinked>(() => NOTHING);

/** This window's end of the line to the others. By a second one it would hear itself. */
let line: BroadcastChannel | null = null;

export const tellRelinked = (
  moved: ReadonlyMap<string, string>,
  files: readonly SourceFile[] = [],
): void => {
  if (moved.size === 0) return;
  const marks = new Map(
    files
      .filter(({ path }) => moved.has(path))
      .map(({ path, bytes, duration }) => [path, { bytes, duration }]),
  );
  const news: Relinked = { moved, marks };
  line?.postMessage(news);
  relinked.setState(news);
};

/** The Studio has a window of its own: both hear each other until the returned function is called. */
export const joinOtherWindows = (): (() => void) => {
  const own = new BroadcastChannel('tovix.relinked');
  own.onmessage = ({ data }: MessageEvent<Relinked>) => relinked.setState(data);
  line = own;
  return () => {
    own.close();
    line = null;
  };
};

/** What of it a film follows: by the same path it may know another source, which lies there. */
export const movedFor = (
  files: readonly SourceFile[],
  { moved, marks }: Relinked,
): ReadonlyMap<string, string> => {
  const others = files.filter((file) => isSource(file, marks.get(file.path) ?? {}) === false);
  if (others.length === 0) return moved;
  const own = new Map(moved);
  for (const { path } of others) own.delete(path);
  return own;
};
