import { missingFiles } from './missing-files.ts';
import { watchOfflineFiles } from './offline-files.ts';

/** What is said of something that cannot be done. */
interface Told {
  /** What it needs. */
  files: string[];
  isTold: () => boolean;
  takeBack: () => void;
}

/** Whoever has connected a drive is not asked for it any more: that is taken back once all files are there. */
export const whileAway = ({ files, isTold, takeBack }: Told): void => {
  const stop = watchOfflineFiles(
    () => (isTold() ? files : []),
    ({ size }) => {
      if (size > 0) return;
      stop();
      if (isTold()) takeBack();
    },
    new Set(files),
  );
};

/** The same for what may have failed for want of a file, or for another reason. */
export const whileAnyAway = async (told: Told): Promise<void> => {
  const files = await missingFiles(told.files);
  if (files.length > 0) whileAway({ ...told, files });
};
