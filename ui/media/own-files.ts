import { useEffect, useState } from 'react';
import type { SourceFile } from '../../common/media/source.ts';
import { LONGEST_FIRST_LOOK_MS, watchFiles } from './offline-files.ts';

/**
 * Tells whether recordings can be shown, until the returned function is called: another wedding's may lie
 * in their places, also since their addresses were asked for. All drives are looked at in one go, and the
 * pictures of every project would wait for the one that sleeps.
 */
export const watchOwnFiles = (
  files: SourceFile[],
  tell: (areOwn: boolean) => void,
): (() => void) => {
  const unanswered = setTimeout(tell, LONGEST_FIRST_LOOK_MS, true);
  const { stop } = watchFiles(
    () => files,
    (_asked, found) => {
      clearTimeout(unanswered);
      tell(!found.some(({ isOther }) => isOther));
    },
  );
  return () => {
    clearTimeout(unanswered);
    stop();
  };
};

interface Looked {
  files: SourceFile[];
  areOwn: boolean;
}

/** The same for a component; null while nobody has looked. The list has to stay the same for as long as its files do. */
export const useOwnFiles = (files: SourceFile[]): boolean | null => {
  const [looked, setLooked] = useState<Looked | null>(null);
  useEffect(() => {
    if (files.length === 0) return;
    return watchOwnFiles(files, (areOwn) => {
      const isSame = (known: Looked | null) => known?.files === files && known.areOwn === areOwn;
      setLooked((known) => (isSame(known) ? known : { files, areOwn }));
    });
  }, [files]);
  if (files.length === 0) return true;
  return looked?.files === files ? looked.areOwn : null;
};
