import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { SourceFile } from '../../../common/media/source.ts';
import { findReplaced } from '../../media/offline-files.ts';
import { replacedFiles } from '../../media/replaced-files.ts';

/**
 * Whether recordings can be shown: another wedding's may lie in their places, also since their addresses
 * were asked for. Null while nobody has looked.
 */
export const useOwnFiles = (files: SourceFile[]): boolean | null => {
  const [looked, setLooked] = useState<SourceFile[] | null>(null);
  const areOthers = useStore(replacedFiles, ({ paths }) =>
    files.some(({ path }) => paths.has(path)),
  );
  useEffect(() => {
    let current = true;
    void findReplaced(files).then(() => current && setLooked(files));
    return () => {
      current = false;
    };
  }, [files]);
  if (areOthers) return false;
  return files.length === 0 || looked === files ? true : null;
};
