import { existsSync } from 'node:fs';
import { localSourcePath, type MulticamSources } from './multicam-sources.ts';
import type { MulticamCut } from './read-cut.ts';

export interface CutFiles {
  /** The local file of a source's name; null where there is none. */
  fileOf: (name: string | undefined) => string | null;
  /** Whether it has a recorder, or cameras that are heard in place of one. */
  isHeard: boolean;
}

const AWAY = 'Connect the drive with the original files.';

/** Finds all that a cut shows and lets hear; throws where a part of that is away. */
export const findCutFiles = ({ edl, sync }: MulticamCut, sources: MulticamSources): CutFiles => {
  const pathOf = (name: string | undefined) => localSourcePath(name, sources);
  /** Looked for once: a sound whose drive goes away during hours of work is missed, not left out. */
  const found = new Map<string, boolean>();
  const fileOf = (name: string | undefined) => {
    const file = pathOf(name);
    if (file === null) return null;
    const isThere = found.get(file) ?? existsSync(file);
    found.set(file, isThere);
    return isThere ? file : null;
  };
  const seen = edl.flatMap(({ black, src }) => (black ? [] : src));
  if (edl.length === seen.length && !seen.some(pathOf))
    throw new Error('No local source files were found for this cut');
  if (!seen.every(fileOf)) throw new Error(AWAY);

  const { recorder, cameraAudio = [], ambience = [] } = sync;
  const hearsCameras = edl.some(({ recIn }) => recIn !== undefined) && cameraAudio.length > 0;
  const isHeard = hearsCameras || fileOf(recorder) !== null;
  if (recorder && !isHeard)
    throw new Error('The recorder audio file was not found on this computer');
  // Sounds that were never here are left out; one whose drive is away would be missed.
  const isAway = (name: string) => pathOf(name) !== null && !fileOf(name);
  if ([...cameraAudio, ...ambience].some(isAway)) throw new Error(AWAY);
  return { fileOf, isHeard };
};
