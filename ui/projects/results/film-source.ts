import { useEffect, useState } from 'react';
import { fileAddress } from '../../media/file-address.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';
import { hdOutputFor, useHdRender } from './hd-render.ts';

/** The HD film of a job: one that is there already, or that is finished while somebody watches. */
export const useHdPath = (jobId: string | undefined): string | null => {
  const [found, setFound] = useState<string | null>(null);
  useEffect(() => {
    let isWanted = true;
    setFound(null);
    const job = useProjectsAndJobs.getState().jobs.find((listed) => listed.jobId === jobId);
    if (jobId)
      hdOutputFor(jobId, job ?? {}).then((place) => {
        if (isWanted && place?.exists) setFound(place.outPath);
      });
    return () => {
      isWanted = false;
    };
  }, [jobId]);
  const rendered = useHdRender((hd) =>
    hd.phase === 'done' && hd.jobId === jobId ? hd.outPath : null,
  );
  return found ?? rendered;
};

/** Where the player finds a file of this computer; null until that is known. */
export const useFileUrl = (path: string | null): string | null => {
  const [known, setKnown] = useState<{ path: string; url: string } | null>(null);
  useEffect(() => {
    let isWanted = true;
    if (path) void fileAddress(path).then((url) => isWanted && url && setKnown({ path, url }));
    return () => {
      isWanted = false;
    };
  }, [path]);
  return known?.path === path ? known.url : null;
};
