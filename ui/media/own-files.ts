import { useEffect, useState } from 'react';
import type { SourceFile } from '../../common/media/source.ts';
import { watchFiles } from './offline-files.ts';

interface Looked {
  files: SourceFile[];
  areOwn: boolean;
}

/**
 * Whether recordings can be shown: another wedding's may lie in their places, also since their addresses
 * were asked for. Null while nobody has looked. The list has to stay the same for as long as its files do.
 */
export const useOwnFiles = (files: SourceFile[]): boolean | null => {
  const [looked, setLooked] = useState<Looked | null>(null);
  useEffect(() => {
    if (files.length === 0) return;
    const { stop } = watchFiles(
      () => files,
      (_asked, found) => {
        const areOwn = !found.some(({ isOther }) => isOther);
        const isSame = (known: Looked | null) => known?.files === files && known.areOwn === areOwn;
        setLooked((known) => (isSame(known) ? known : { files, areOwn }));
      },
    );
    return stop;
  }, [files]);
  if (files.length === 0) return true;
  return looked?.files === files ? looked.areOwn : null;
};
