import { createStore } from 'zustand/vanilla';
import { missingFiles } from './missing-files.ts';
import { watchOfflineFiles } from './offline-files.ts';
import { relinked } from './relinked.ts';

/** What is said of something that cannot be done. */
interface Told {
  /** What it needs. */
  files: string[];
  isTold: () => boolean;
  takeBack: () => void;
}

const asked = new Set<Told>();

/** All files that the page asks for at the moment. */
export const awaited = createStore<{ files: string[] }>(() => ({ files: [] }));

const noteAsked = () =>
  awaited.setState({ files: [...new Set([...asked].flatMap(({ files }) => files))] });

/** Whoever has connected a drive is not asked for it any more: that is taken back once all files are there. */
export const whileAway = (told: Told): void => {
  const { isTold, takeBack } = told;
  let { files } = told;
  asked.add(told);
  noteAsked();
  // What lies elsewhere by now never comes back to where it was.
  const stopFollowing = relinked.subscribe(({ moved }) => {
    files = files.filter((path) => !moved.has(path));
  });
  const stop = watchOfflineFiles(
    () => (isTold() ? files : []),
    ({ size }) => {
      if (size > 0) return;
      stop();
      stopFollowing();
      asked.delete(told);
      noteAsked();
      if (isTold()) takeBack();
    },
    new Set(files),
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
  const files = isAsked ? told.files : await missingFiles(told.files);
  if (files.length > 0) whileAway({ ...told, files });
};
