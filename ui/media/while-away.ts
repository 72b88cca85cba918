import { createStore } from 'zustand/vanilla';
import type { AskedFile, SourceFile } from '../../common/media/source.ts';
import { missingSources } from './missing-files.ts';
import { watchOfflineFiles } from './offline-files.ts';
import { movedFor, relinked } from './relinked.ts';

/** What is said of something that cannot be done. */
interface Told {
  /** By what its screen knows the film: the id of its project, or the store that holds it. */
  of: unknown;
  /** What it needs. */
  files: readonly AskedFile[];
  isTold: () => boolean;
  takeBack: () => void;
}

interface Asked {
  of: unknown;
  files: readonly SourceFile[];
}

/** The files that the page asks for at the moment. */
export const awaited = createStore<{ asked: readonly Asked[] }>(() => ({ asked: [] }));

const asSource = (file: AskedFile): SourceFile =>
  typeof file === 'string' ? { path: file } : file;

/** Whoever has connected a drive is not asked for it any more: that is taken back once all files are there. */
export const whileAway = ({ of, files, isTold, takeBack }: Told): void => {
  let own: Asked = { of, files: files.map(asSource) };
  const put = (...now: Asked[]): void =>
    awaited.setState(({ asked }) => ({ asked: [...asked.filter((one) => one !== own), ...now] }));
  put(own);
  // What lies elsewhere by now never comes back to where it was.
  const stopFollowing = relinked.subscribe((news) => {
    const moved = movedFor(own.files, news);
    const left = { of, files: own.files.filter(({ path }) => !moved.has(path)) };
    put(left);
    own = left;
  });
  const stop = watchOfflineFiles(
    () => (isTold() ? own.files : []),
    ({ size }) => {
      if (size > 0) return;
      stop();
      stopFollowing();
      put();
      if (isTold()) takeBack();
    },
    new Set(own.files.map(({ path }) => path)),
  );
};

/** Whatever missed a drive asks for it, and that may be back before anybody looks. */
const ASKS_FOR_DRIVE = /connect the |not found on this computer/i;

/** The same for what may have failed for want of a file, or for another reason. */
export const whileAnyAway = async ({
  error = '',
  ...told
}: Told & { error?: string }): Promise<void> => {
  const isAsked = ASKS_FOR_DRIVE.test(error);
  const files = isAsked ? told.files : await missingSources(told.files);
  if (files.length > 0) whileAway({ ...told, files });
};
